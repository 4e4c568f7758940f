import type { Ticket } from '../ticket';
import type { TicketProduct } from '../ticket-product';

export interface CartChange {
    readonly operation: 'add' | 'del' | 'set';
    readonly product: TicketProduct | null;
}

/**
 * What was changed on an order here and nobody has been told yet. It belongs to the ticket, so that nothing is missed
 * while the screen that tells the kitchen has not loaded.
 */
export class TicketEdits {
    readonly added = new Set<TicketProduct>();
    readonly removed = new Set<TicketProduct>();
    /** What each slip says at its top, notes or table, is another now. */
    head = false;
    /** The number of the table that the guests have left, or null for the bar. */
    left: string | null | undefined;

    Add({ operation, product }: CartChange): void {
        if (!product) this.head = true;
        else if (operation === 'add') this.added.add(product);
        else if (!this.added.delete(product)) this.removed.add(product);
    }
}

/** The notes of two orders that become one. */
export function joinNotes(...notes: readonly (string | null)[]): string | null {
    return [...new Set(notes.filter(text => !!text))].join('\n') || null;
}

/** The units of which a copy has copies, also of those that were taken off it. Colleagues may have put them onto other tickets. */
export function sourcesOf(copy: Ticket): readonly TicketProduct[] {
    const items = new Set([...copy.products, ...(copy.Edits?.removed ?? [])]);
    return [...items].flatMap(item => (item.CopyOf as TicketProduct | null) ?? []);
}

/** The units that an edited copy has more, and those that it has no longer, as they are on the ticket itself. */
export function unitsOfCopy(copy: Ticket): { added: readonly TicketProduct[]; removed: readonly TicketProduct[] } {
    const isGone = ({ status }: TicketProduct) => status === 'DE';
    const added = copy.products.filter(item => !item.CopyOf && !isGone(item));
    // The copy of a unit that the server doesn't have yet has left the list.
    const taken = copy.Edits?.removed ?? [];
    const sources = [...taken].flatMap(item => (item.CopyOf as TicketProduct | null) ?? []);
    return { added, removed: sources.filter(item => !isGone(item)) };
}
