import { bringsMoney } from '@wire/payments';
import { isCalledOff } from '@wire/statuses';
import { Audit } from '../audit';
import { type AuditInfo, secondOf } from '../audit-info';
import { CashChange } from '../cash-change';
import type { Place } from '../place';
import { sumCents, toCents } from '../values/price-parts';
import { sharedTime } from '../values/shared-clock';
import type { Ticket } from '../ticket';

const MOST_HINTS = 15;
/** The last guests pay after a closing, and the next one may be later at night. */
const LONGEST_DAY_MS = 28 * 3_600_000;

/** What lies between the last closing of the till and now. */
export interface Takings {
    readonly last: Date | null;
    /** When the first of it was paid, if a closing was forgotten since: the next one adds up several evenings. */
    readonly overdue: Date | null;
    readonly cash: number;
    readonly card: number;
    readonly paypal: number;
    /** What was put into the till by hand, less what was taken out. */
    readonly inout: number;
    readonly sales: number;
    /** The cash that has to be in the till. */
    readonly total: number;
}

/** The closings of a till, the newest first. Of two within a second, the server has the later one last. */
export function closingsOf(place: Place): Audit[] {
    const closings = place.audits.filter(({ created }) => created !== null).reverse();
    return closings.sort((one, other) => Number(other.created) - Number(one.created));
}

/** Cash that was moved by hand and stands in no closing yet. */
export function openChanges(place: Place): CashChange[] {
    return place.cashchanges.filter(({ audit }) => !audit);
}

/** Like a closing, it leaves out what was cancelled, and what was paid on account. */
export function takingsOf(place: Place, tickets: readonly Ticket[] = place.tickets): Takings {
    const last = closingsOf(place).at(0)?.created ?? null;
    const paid = tickets.filter(
        ({ paidon, status }) => paidon && !isCalledOff(status) && secondOf(paidon) >= secondOf(last),
    );
    const by = (method: string) =>
        sumCents(
            paid.filter(({ payment }) => payment === method),
            ({ price }) => price,
        );
    const [cash, card, paypal] = ['PAYCASH', 'PAYCARD', 'PAYPAL'].map(by);
    const inout = sumCents(openChanges(place), ({ amount }) => amount);
    return {
        last,
        overdue: overdueOf(paid),
        cash,
        card,
        paypal,
        inout,
        sales: toCents(cash + card),
        total: toCents(cash + inout),
    };
}

function overdueOf(paid: readonly Ticket[]): Date | null {
    const latest = sharedTime() - LONGEST_DAY_MS;
    let first = latest;
    for (const { paidon, payment } of paid) {
        if (bringsMoney(payment)) first = Math.min(first, Number(paidon));
    }
    return first < latest ? new Date(first) : null;
}

/** Ends the till period. The venue has to be committed after it. */
export function closeTill(place: Place): Audit {
    const changes = openChanges(place);
    const closing = new Audit(null, place.data);
    closing.place = place;
    closing.session = place.data.session;
    closing.cash = sumCents(changes, ({ amount }) => amount);
    closing.ReloadInfo();
    place.AddAudit(closing);
    for (const change of changes) {
        change.audit = closing;
        closing.AddChild('cashchanges', change);
    }
    return closing;
}

/** Records cash that was moved by hand. The venue has to be committed after it. */
export function moveCash(place: Place, amount: number, concept: string | null): void {
    const change = new CashChange(null, place.data);
    Object.assign(change, { place, session: place.data.session, amount, concept });
    place.AddCashChange(change);
}

/** Earlier concepts that go on from what is typed; none once it is one of them, or while too many would do. */
export function conceptHints(place: Place, typed: string): readonly string[] {
    const known = new Set(place.cashchanges.flatMap(({ concept }) => concept || []));
    if (!typed || known.has(typed)) return [];
    const hints = [...known].filter(concept => concept.includes(typed)).sort();
    return hints.length > MOST_HINTS ? [] : hints;
}

/** What a closing says, on its card and on paper. A closing whose totals haven't come yet counts as one of nothing. */
export function closingReport(closing: Audit) {
    const { auditinfo, cashchanges, created, place } = closing;
    const [cash, card, paypal] = [auditinfo?.cash ?? 0, auditinfo?.card ?? 0, auditinfo?.paypal ?? 0];
    const inout = closing.cash ?? 0;
    const closings = place ? closingsOf(place) : [];
    const at = closings.indexOf(closing);
    return {
        last: (at < 0 ? null : closings.at(at + 1)?.created) ?? null,
        next: created,
        user: closing.session?.user?.fullname ?? null,
        cash,
        card,
        paypal,
        inout,
        sales: toCents(cash + card + paypal),
        total: toCents(inout + cash),
        changes: cashchanges,
        tickets: auditinfo?.tickets,
        items: auditinfo?.items,
        sii: reported(auditinfo?.ticketsii),
        bai: reported(auditinfo?.ticketbai),
    };
}

export type ClosingReport = ReturnType<typeof closingReport>;

const reported = (counts?: AuditInfo['ticketsii']) => ({ ok: counts?.ok ?? 0, ko: counts?.ko ?? 0 });
