import { isCalledOff } from '@wire/statuses';
import { statusAction } from '../../src/app/modules/model/orders/status-action';
import type { Entry } from '../store/activity';
import type { Row } from '../store/store';

type State = Pick<Entry, 'status' | 'price' | 'payment' | 'account' | 'paidon'>;

/** What a change of a ticket was, in the words of the activity report; null when nothing of note changed. */
export function actionOf(before: State | null, ticket: Row): string | null {
    const { status, payment } = ticket as State;
    if (!before) return isCalledOff(status) ? 'CANCELLED' : status === 'PD' ? 'COMPLETED' : 'CREATED';
    const isDearer = Number(before.price ?? 0) !== Number(ticket.price ?? 0);
    // What is owed may go to the account of somebody else, and what was paid into another closing.
    const isMoved = (['account', 'paidon'] as const).some(name => (before[name] ?? null) !== (ticket[name] ?? null));
    if (before.payment === payment && before.status === status && !isDearer) return isMoved ? 'MODIFIED' : null;
    // What is on the house costs nothing either, and is sold all the same.
    if (status === 'DE' || (status === 'CC' && Number(ticket.price ?? 0) === 0)) return 'CANCELLED';
    if (before.status !== status) {
        const action = statusAction(before.status, ticket as State);
        if (action) return action;
    }
    if (isDearer) return payment ? 'RETURN' : 'MODIFIED';
    return before.payment === payment ? null : (payment ?? 'MODIFIED');
}
