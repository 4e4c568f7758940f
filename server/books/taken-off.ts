import { sumCents } from '../../src/app/modules/model/values/price-parts';
import type { Row, Store } from '../store/store';
import type { Changed } from './books';

/**
 * What these changes take off each ticket, in words: "2 Gilda 4,80€". Without a network nobody else has seen that it was
 * there, and the ticket comes with less than was served.
 */
export function takenOff(changed: readonly Changed[], store: Store): Map<string, string> {
    const units = new Map<string, Row[]>();
    for (const { table, objid, before } of changed) {
        if (table !== 'TICKETPRODUCT' || before === undefined || isOff(before)) continue;
        const unit = store.get(table, objid);
        // One that another has replaced costs nothing any more.
        if (!isOff(unit) || !Number(unit!.price)) continue;
        const ticket = unit!.ticket as string;
        units.set(ticket, [...(units.get(ticket) ?? []), unit!]);
    }
    return new Map([...units].map(([ticket, gone]) => [ticket, inWords(gone, store)]));
}

const isOff = (unit: Row | null): boolean => unit?.status === 'UN' || unit?.status === 'DE';

function inWords(units: readonly Row[], store: Store): string {
    const products = [...new Set(units.map(({ product }) => product as string | null))];
    const lines = products.map(id => {
        const gone = units.filter(({ product }) => product === id);
        const sum = sumCents(gone, ({ price }) => Number(price)).toFixed(2);
        const name = (store.get('PRODUCT', id)?.name as string | null) ?? '';
        return `${gone.length} ${name} ${sum.replace('.', ',')}€`;
    });
    return lines.join(', ');
}
