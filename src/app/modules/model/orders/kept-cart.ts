import type { Place } from '../place';
import type { Product } from '../product';
import { presentChoice } from '../catalogue/product-links';
import type { ProductOption } from '../product-option';
import type { QrCode } from '../qr-code';
import type { ItemInfo, Ticket } from '../ticket';
import { isEdited } from './ticket-copy';
import { unitsOfCopy } from './ticket-edits';
import type { TicketProduct } from '../ticket-product';

interface KeptUnit extends ItemInfo {
    readonly product: string;
    readonly options: readonly string[];
    readonly comments: string | null;
}

/** What is needed to compose an order anew that was never sent. Objects are named by their references. */
export interface KeptCart {
    readonly uuid: string;
    readonly table: string | null;
    /** The order that is being changed. */
    readonly copyOf: string | null;
    readonly comments: string | null;
    readonly units: readonly KeptUnit[];
    /** The units that are to come off the order. */
    readonly removed: readonly string[];
}

/** Null when nothing would be lost with it. */
export function keepCart(cart: Ticket): KeptCart | null {
    const copied = cart.CopyOf as Ticket | null;
    // An order that went back to its guest is with the server.
    if (!isEdited(cart) || (!copied && !cart.ToInsert)) return null;
    const { added, removed } = copied
        ? unitsOfCopy(cart)
        : { added: cart.products.filter(({ IsValid }) => IsValid), removed: [] };
    return {
        uuid: cart._uuid,
        table: cart.qrcode?.objref ?? null,
        copyOf: copied?.objref ?? null,
        comments: cart.comments,
        units: added.flatMap(unit => (unit.product ? keepUnit(unit, unit.product) : [])),
        removed: removed.map(({ objref }) => objref),
    };
}

function keepUnit({ options, fixed, charge, market, weight, comments }: TicketProduct, product: Product): KeptUnit {
    const chosen = options.flatMap(({ option }) => option?.objref ?? []);
    return { product: product.objref, options: chosen, fixedp: fixed ? charge : null, market, weight, comments };
}

/**
 * Composes the order again, at the prices of now. Answers the names of what can't be had any longer, which is left out; an
 * order that was paid or cancelled meanwhile is not changed: what was to come onto it is a new one.
 */
export function refillCart(place: Place, kept: KeptCart): readonly string[] {
    const known = kept.copyOf ? place.tickets.find(({ objref }) => objref === kept.copyOf) : null;
    const isOpen = known?.IsValid && !known.IsPaid && known.status !== 'CC';
    const table = kept.table && (place.data.storage.GetByRef('QRCODE', kept.table) as QrCode | null);
    const cart = isOpen ? copyOf(known, place) : place.CreateTicket(table || null);
    const missing: string[] = [];
    const units = kept.units.flatMap(unit => {
        const found = find(place, unit);
        if (!found) missing.push(place.products.find(({ objref }) => objref === unit.product)?.name ?? '');
        return found ? cart.ToCart(found.product, found.options, unit, unit.comments) : [];
    });
    cart.isopen = true;
    if (units.length) cart.CartAdd(...units);
    const removed = cart.products.filter(({ CopyOf }) => kept.removed.includes((CopyOf as TicketProduct)?.objref));
    for (const unit of removed) cart.CartDel(unit);
    if (kept.comments) cart.comments = kept.comments;
    cart.isopen = false;
    if (!isEdited(cart)) place.DelCart(cart);
    return missing.filter(name => !!name);
}

function copyOf(ticket: Ticket, place: Place): Ticket {
    const copy = ticket.Copy();
    place.AddCart(copy);
    return copy;
}

/** The product may have been saved anew since, or have run out. */
function find(place: Place, unit: KeptUnit): { product: Product; options: readonly ProductOption[] } | null {
    const ordered = place.products.find(({ objref }) => objref === unit.product);
    if (!ordered) return null;
    const known = ordered.categories.flatMap(category => category.options);
    const options = unit.options.map(id => known.find(({ objref }) => objref === id) ?? null);
    const now = presentChoice(ordered, options);
    return now && [now.product, ...now.options].every(({ IsAvailable }) => IsAvailable) ? now : null;
}
