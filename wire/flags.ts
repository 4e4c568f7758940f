/** A text of "1" and "0" that is read by position, each of which has a name. */
export class FlagText<Name extends string> {
    constructor(readonly names: readonly Name[]) {}

    has(flags: string | null | undefined, name: Name): boolean {
        return flags?.[this.names.indexOf(name)] === '1';
    }

    /** The text in which just these flags are set. */
    of(...set: readonly Name[]): string {
        return this.names.map(name => (set.includes(name) ? '1' : '0')).join('');
    }

    /** The text with all flags that are set in one of two. */
    all(one: string | null, other: string | null): string {
        return this.names.map(name => (this.has(one, name) || this.has(other, name) ? '1' : '0')).join('');
    }

    /** The text with some flags set or cleared. */
    with(flags: string | null | undefined, changes: Readonly<Partial<Record<Name, boolean>>>): string {
        const marks = [...(flags ?? '').padEnd(this.names.length, '0')];
        return marks.map((mark, at) => ((changes[this.names[at]] ?? mark === '1') ? '1' : '0')).join('');
    }
}

/** Where a product is hidden, and what is typed when it is ordered. */
export const ProductFlags = new FlagText(['HideApp', 'HidePdf', 'HideWeb', 'MarketPrice', 'Weighted'] as const);

/** What became of a ticket, its slip and its guest. */
export const TicketFlags = new FlagText([
    'NewTicketPrinted',
    'TicketReadyNotified',
    'TicketReady',
    'TicketToPay',
    'TicketPaid',
] as const);

/** What has happened to an ordered unit: ordered, to be refunded, ready, payment pending, paid, cancelled, deleted. */
export const UnitEvents = new FlagText(['AC', 'UN', 'RD', 'PP', 'PD', 'CC', 'DE'] as const);
export type UnitEvent = (typeof UnitEvents.names)[number];
