import type { Entry } from '../store/activity';
import type { Row } from '../store/store';

type State = Pick<Entry, 'status' | 'price' | 'payment'>;

/** What a change of a ticket was, in the words of the activity report; null when nothing of note changed. */
export function actionOf(before: State | null, ticket: Row): string | null {
    const { status, payment } = ticket as State;
    if (!before) return status === 'DE' || status === 'CC' ? 'CANCELLED' : status === 'PD' ? 'COMPLETED' : 'CREATED';
    const isDearer = Number(before.price ?? 0) !== Number(ticket.price ?? 0);
    if (before.payment === payment && before.status === status && !isDearer) return null;
    if (status === 'DE' || Number(ticket.price ?? 0) === 0) return 'CANCELLED';
    if (before.status !== status) {
        const action = statusAction(before.status ?? null, status ?? null, payment ?? null);
        if (action) return action;
    }
    if (isDearer) return payment ? 'RETURN' : 'MODIFIED';
    return before.payment === payment ? null : (payment ?? null);
}

function statusAction(before: string | null, status: string | null, payment: string | null): string | null {
    switch (status) {
        case 'AC':
            return before === 'PR' ? 'ACTIVE' : before === 'RD' ? 'MODIFIED' : 'REOPEN';
        case 'RD':
            return 'READY';
        case 'PP':
            return payment === 'PAYACCOUNT' ? 'TOACC' : 'TOPAY';
        case 'PD':
            return 'PAYMENT';
        case 'CC':
            return payment ? 'REFUND' : 'CANCELLED';
        default:
            return null;
    }
}
