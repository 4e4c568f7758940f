import { CRC32 } from '@wire/crc32';
import { isCalledOff } from '@wire/statuses';
import { uuidv4 } from '@wire/uuid';
import { groupLike } from '../values/cart-rows';
import { kilograms } from '../values/kilograms';
import { dayAndTime } from '../values/local-time';
import { sharedTime } from '../values/shared-clock';
import { escapeText } from './printed-page';
import type { Product } from '../product';
import type { Ticket } from '../ticket';
import type { TicketProduct } from '../ticket-product';

/** No dish takes longer. */
const COOKED_MS = 60 * 60_000;

/** What changed in an order since those who prepare it last heard of it. */
export interface SlipChanges {
    readonly toInsert: readonly TicketProduct[];
    readonly toDelete: readonly TicketProduct[];
    /** The order has other notes, or another table. */
    readonly modified: boolean;
    /** Somebody has told them of the order before. */
    readonly isKnown?: boolean;
    /** The table that it had, when it has moved; null for the bar. */
    readonly left?: string | null;
    /** Nobody was to prepare the order before it was paid just now. */
    readonly isReleased?: boolean;
}

/** Where payment comes first, nobody prepares an order before it is paid, and all of it is told then. */
export const awaitsPayment = ({ place, printed, istold, IsPaid }: Ticket): boolean =>
    Boolean(place?.IsPrepay) && !IsPaid && !printed && !istold;

/**
 * Takes what was changed since the last slips, when those who prepare the order have to hear of it now. Where payment
 * comes first, whoever took it tells of all that was paid, except of what was `told` here on another order.
 */
export function takeChanges(
    ticket: Ticket,
    isPaidHere: boolean,
    told: Pick<WeakSet<TicketProduct>, 'has'> = new Set(),
): SlipChanges | null {
    const { place, products, status } = ticket;
    const isTold = ticket.printed || ticket.istold;
    const isGone = isCalledOff(status);
    // Guests sit for longer than a ticket is recent, and order all the time. What is cleared away later concerns no cook.
    if (!place || !(isGone ? ticket.IsRecent : ticket.IsValid)) return null;
    const isWaiting = awaitsPayment(ticket);
    if (isWaiting && !isGone) return null;
    const edits = ticket.TakeEdits();
    // Of an order that was never paid nobody has heard.
    if (isWaiting) return null;
    const isNew = place.IsPrepay && isPaidHere && !isTold && !isGone;
    // Whoever sends a dish tells its printer: that the slip has come out, other devices hear seconds later, or after a dead spot.
    const printers = place.printsvc?.ActivePrinters ?? [];
    const isSent = (item: TicketProduct) => item.objid !== null && !edits?.added.has(item);
    const isToldOf = (item: TicketProduct) => isSent(item) && printers.some(printer => prints(printer, item.product));
    const isKnown = isTold || (!isNew && products.some(isToldOf));
    // What came while the money was taken waits for its own payment.
    const isPaid = (item: TicketProduct) => item.HasEvent(ticket.paidon ? 'PD' : 'PP');
    const all = isNew ? products.filter(item => item.status === 'AC' && isPaid(item) && !told.has(item)) : [];
    const added = new Set([...all, ...(edits?.added ?? [])]);
    // What was taken off before anybody heard of the order must not cancel what is paid.
    const removed = isNew ? [] : [...(edits?.removed ?? [])];
    const left = isKnown ? edits?.left : undefined;
    const changes = {
        ...withoutPairs([...added], removed),
        modified: edits?.head ?? false,
        isKnown,
        left,
        isReleased: isNew,
    };
    return changes.modified || changes.toInsert.length || changes.toDelete.length ? changes : null;
}

/** What was taken off and ordered again just as it was changes nothing. */
function withoutPairs(toInsert: readonly TicketProduct[], toDelete: readonly TicketProduct[]) {
    const removed = [...toDelete];
    const added = toInsert.filter(item => {
        const at = removed.findIndex(other => likeness(other) === likeness(item));
        if (at >= 0) removed.splice(at, 1);
        return at < 0;
    });
    return { toInsert: added, toDelete: removed };
}

/** A cook goes by names: a dish that was typed, or saved anew, has another record with each price. */
export function likeness({ product, weight, comments, options }: TicketProduct): string {
    const { name, type, parent } = product ?? {};
    return JSON.stringify([
        name,
        type,
        parent?.objref,
        weight,
        comments,
        options.map(({ option }) => option?.name).sort(),
    ]);
}

/**
 * The name by which the print service knows a slip that comes again. Two devices may take the money for one order before
 * they hear of each other: what both then tell a printer in the same words is one slip.
 */
export function slipId(ticket: Ticket, printer: SlipPrinter, { toInsert, isReleased }: SlipChanges): string {
    if (!isReleased) return uuidv4();
    const units = toInsert.filter(item => prints(printer, item.product));
    const told = units.map(item => `${item.objref} ${likeness(item)}`).sort();
    const words = JSON.stringify([ticket.comments, ticket.qrcode?.objref, told]);
    return [ticket.objref, printer.objid ?? printer.type, CRC32(words)].join('-');
}

/** As much of a printer as tells what it prints. */
export interface SlipPrinter {
    /** One of the first generation has none. */
    readonly objid?: string | null;
    readonly type: string | null;
    readonly updates: boolean;
    Routes?(product: Product): boolean;
}

/** What every slip of an order says at its top. */
export interface SlipHead {
    readonly isnew: boolean;
    readonly toccl: boolean;
    readonly order: string;
    readonly table: string | null;
    readonly left?: string | null;
    readonly comments: string | null;
    readonly date: string;
    readonly time: string;
}

interface SlipLine {
    readonly product: string;
    readonly code: string | null;
    readonly options: readonly string[];
    readonly comments: string | null;
    readonly weight: number | null;
}

interface GroupedLine {
    readonly count: number;
    readonly value: SlipLine;
}

/** What one printer has to print. */
export interface SlipBlock {
    readonly toInsert: readonly GroupedLine[];
    readonly toDelete: readonly GroupedLine[];
    /** What is still to come, when the order has moved. A slip that an earlier version has left names none. */
    readonly moved?: readonly GroupedLine[];
}

/** The slips that a change of an order gives, by printer. Those who prepare nothing of the order get none. */
export function slipBlocks<P extends SlipPrinter>(
    ticket: Ticket,
    printers: readonly P[],
    { toInsert, toDelete, modified, left }: SlipChanges,
): Map<P, SlipBlock> {
    const blocks = new Map<P, SlipBlock>();
    // The number says not which dishes they are: they may have been ordered under another one, and parted off since.
    const isMoved = (item: TicketProduct) => item.status === 'AC' && isToCome(item) && !toInsert.includes(item);
    const moved = left === undefined ? [] : ticket.products.filter(isMoved);
    for (const printer of printers) {
        const isRouted = (item: TicketProduct) => prints(printer, item.product);
        if (!ticket.products.some(isRouted)) continue;
        const [added, removed] = [toInsert.filter(isRouted), toDelete.filter(isRouted)];
        if (!modified && !added.length && !removed.length) continue;
        blocks.set(printer, {
            toInsert: groupedLines(added),
            toDelete: groupedLines(removed),
            ...(moved.length ? { moved: groupedLines(moved.filter(isRouted)) } : {}),
        });
    }
    return blocks;
}

/** Where nobody marks what was served, guests who move late at night would take all that they have had along. */
function isToCome({ ticket, created, IsServed }: TicketProduct): boolean {
    const isOld = (created?.getTime() ?? 0) < sharedTime() - COOKED_MS;
    return !IsServed && !(ticket?.place?.IsDirect && isOld);
}

function prints(printer: SlipPrinter, product: Product | null): boolean {
    if (printer.type === 'BAR') return printer.updates;
    if (printer.type === 'KIT') return product?.type === 'KIT';
    return printer.type === 'SPC' && product !== null && (printer.Routes?.(product) ?? false);
}

export function slipHead(ticket: Ticket, at: Date): SlipHead {
    return {
        isnew: !ticket.printed,
        toccl: ticket.ToCancel || ticket.status === 'DE',
        order: ticket.orderno ?? '',
        table: ticket.qrcode?.number ?? null,
        comments: ticket.comments,
        ...dayAndTime(at, ticket.timezone),
    };
}

/** Equal units stand on one line. */
function groupedLines(items: readonly TicketProduct[]): GroupedLine[] {
    const groups = groupLike(items.map(slipLine), line => JSON.stringify(line));
    return groups.map(lines => ({ count: lines.length, value: lines[0] }));
}

/** A ready-made choice is called by its own name, unless the venue wants to read what goes into it. */
function slipLine(item: TicketProduct): SlipLine {
    const { product, comments, weight } = item;
    const readyMade = item.ticket?.place?.ExtendOrder ? null : product?.directs.find(direct => direct.IsChosen(item));
    const { name, code } = readyMade ?? product ?? { name: null, code: null };
    const options = readyMade ? [] : item.options.map(({ option }) => option?.name ?? '');
    return { product: name ?? '', code: code ?? null, options, comments, weight };
}

/** Who was told what, as the log of the device has it: it is read when a dish did not come. */
export function slipLog(
    { toccl, isnew, order }: SlipHead,
    source: string,
    slips: readonly { readonly printer: string; readonly block: SlipBlock }[],
): string {
    const known = isnew ? 'CREATED' : 'UPDATED';
    const listed = (sign: string, lines: readonly GroupedLine[]) =>
        lines.map(({ count, value }) => `${sign} ${count} x ${value.product}`);
    const lines = slips.flatMap(({ printer, block: { toInsert, toDelete } }) => {
        return [`DEVICE: [${printer}]`, ...listed('+', toInsert), ...listed('-', toDelete)];
    });
    const title = `[TICKET CHANGE] TICKET ${toccl ? 'CANCELATION' : known} (${order})`;
    return [title, `COMPONENT: [${source}]`, ...lines].join(`\n${' '.repeat(16)}`);
}

type Texts = (key: string) => string;

const row = (...cells: string[]) => `<tr>${cells.join('')}</tr>`;
const cell = (columns: number, style: string, markup: string) =>
    `<td colspan="${columns}" class="${style}">${markup}</td>`;
const table = (kind: string, rows: readonly string[]) => `<table class="${kind}">${rows.join('')}</table>`;

/** The slip of one printer, as it is printed. By its `id` the print service knows one that comes again. */
export function slipMarkup(id: string, head: SlipHead, { toInsert, toDelete, moved }: SlipBlock, tr: Texts): string {
    const placeOf = (number: string | null) =>
        number ? `${tr('@place_print_ticket_table')}: ${escapeText(number)}` : tr('@place_print_ticket_barticket');
    const known = head.isnew ? '@place_print_ticket_newticket' : '@place_print_ticket_udtticket';
    const items = (title: string, lines: readonly GroupedLine[], kind: 'new' | 'gone' | 'moved') =>
        row(cell(12, kind === 'gone' ? 'bold gone' : 'bold', tr(title))) +
        lines.map(line => itemRows(line, kind, tr)).join('');
    // People call out what comes after the day.
    const [, day, number] = /^(.*-)?(.*)$/s.exec(escapeText(head.order))!;
    const order = `<b>${day ? `<span class="day">${day}</span>` : ''}${number}</b>`;
    const way =
        head.left === undefined ? '' : `<span class="strike">${placeOf(head.left)}</span> &gt; ${placeOf(head.table)}`;
    const parts = [
        table(head.table ? 'head' : 'head bar', [
            row(cell(8, 'bold left', order), cell(4, 'bold right', placeOf(head.table))),
        ]),
        table('kind', [
            head.toccl
                ? row(cell(12, 'left gone', tr('@place_print_ticket_canceled')))
                : row(cell(12, 'left', tr(known))),
            way && row(cell(12, 'left gone', way)),
            row(cell(6, 'left', head.date), cell(6, 'right', head.time)),
        ]),
        head.comments && !head.toccl ? table('notes', [row(cell(12, 'italic', escapeText(head.comments)))]) : '',
        moved?.length ? table('items', [items('@place_print_ticket_moveditems', moved, 'moved')]) : '',
        toInsert.length ? table('items', [items('@place_print_ticket_newitems', toInsert, 'new')]) : '',
        toDelete.length ? table('items', [items('@place_print_ticket_delitems', toDelete, 'gone')]) : '',
    ];
    return `<div class="slip" id="${id}">${parts.join('')}</div>`;
}

function itemRows({ count, value }: GroupedLine, kind: 'new' | 'gone' | 'moved', tr: Texts): string {
    const { product, code, options, comments, weight } = value;
    const size = weight === null ? '' : ` (${kilograms(weight)}${tr('@kilograms')})`;
    const name = `${code ? `[${escapeText(code)}] ` : ''}${escapeText(product)}${size}`;
    const what = kind === 'gone' ? `<span class="strike">${name}</span>` : name;
    return [
        row(
            cell(
                12,
                'left',
                `<div class="${kind === 'moved' ? 'moved-item' : 'ticket-item'}">${count} x ${what}</div>`,
            ),
        ),
        comments ? row(cell(12, 'italic', escapeText(comments))) : '',
        ...options.map(option => row(cell(12, 'left', `- ${escapeText(option)}`))),
    ].join('');
}
