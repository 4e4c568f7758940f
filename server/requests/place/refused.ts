import { ErrorCode } from '@wire/errors';
import { Refusal, type Handler, type PlaceCall } from '../../http/answer';
import { dropRefused, refusedOrders } from '../../store/refused-orders';
import { takeChanges } from '../../sync/take-changes';

interface OrderRecord {
    readonly entrynfo: {
        readonly table: string;
        readonly objid?: string;
        readonly invceno?: string | null;
        readonly price?: unknown;
    };
}

/** The orders that former staff have sent, with who it was, their numbers and their sums. */
export const refusedList: Handler<PlaceCall> = ({ store, place }) => ({
    refused: refusedOrders(store, place).map(({ id, session, at, records }) => {
        const user = store.get('USER', store.get('SESSION', String(session))?.user as string | null);
        const entries = (JSON.parse(records) as OrderRecord[]).map(({ entrynfo }) => entrynfo);
        // Of an order that stands there may be no more than what is new.
        const orders = entries
            .filter(({ table }) => table === 'TICKET')
            .map(entry => ({ ...store.find('TICKET', { place, objid: entry.objid ?? null })[0], ...entry }));
        return {
            id,
            at,
            who: [user?.firstname, user?.lastname].filter(Boolean).join(' ') || user?.email || '',
            orders: orders.map(({ invceno, price }) => ({ number: invceno ?? null, price: Number(price ?? 0) })),
        };
    }),
});

/** The owner takes them into the books, or has them dropped. */
export const decideRefused: Handler<PlaceCall> = async call => {
    const { store, place, query, sessions } = call;
    const found = refusedOrders(store, place).find(({ id }) => id === query.id);
    if (!found) throw new Refusal(ErrorCode.NotFound);
    // With the rights that they had as long as they belonged to the staff.
    const author = sessions.authorOf(found.session)?.former();
    if (query.accept === '1') {
        const news = author && (await takeChanges(JSON.parse(found.records) as unknown[], author, call, 0));
        // Money was taken for them: they stay until the owner has them dropped.
        if (!news || news.refused.some(({ table }) => table === 'TICKET')) throw new Refusal(ErrorCode.Unapplicable);
    }
    dropRefused(store, place, found.id);
    return {};
};
