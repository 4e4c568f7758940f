import { fromServerTime } from '@wire/time';
import type { Fields } from '../rights/writing';
import type { Row, Store } from '../store/store';
import type { Work } from './apply';
import { CLOCKS_DIFFER_MS } from './records';
import type { Rules } from './rules';

/** Cash that was moved by hand stays as it was written down; of two closings made at once, the first one takes it in. */
export const cashRules: Rules = {
    prepare(values, before, _change, work) {
        const movement = before ?? inOwnName(values, work);
        const audit = before?.audit ?? (isClosedBy(movement, values.audit, work.store) ? values.audit : null);
        return { ...(before ? {} : movement), audit: audit as string | null };
    },
};

export const closingRules: Rules = {
    prepare: (values, before, _change, work) => (before ? {} : inOwnName(values, work)),
};

/** The invoice over an account's orders is in the customer's hands. */
export const settlingRules: Rules = {
    prepare: (values, before) => (before ? {} : values),
};

/** Invoices name their client, so that another name or address is another client. */
export const clientRules: Rules = {
    prepare(values, before) {
        const written = ['name', 'taxid', 'address', 'postal', 'region'];
        return { ...values, ...(before && Object.fromEntries(written.map(name => [name, before[name] as string]))) };
    },
};

/** The owner reads on paper who has moved cash, and who has closed the till. */
function inOwnName(values: Fields, { caller }: Work): Fields {
    return caller.isOwn(values.session) ? values : { ...values, session: caller.session };
}

/** An earlier closing was counted without it. Of two devices, one may be ahead and the other behind. */
function isClosedBy({ created }: Row | Fields, closing: string | null | undefined, store: Store): boolean {
    const closed = fromServerTime(store.get('AUDIT', closing ?? null)?.created);
    const moved = fromServerTime(created as string | null) ?? new Date();
    return closed !== null && closed.getTime() + 2 * CLOCKS_DIFFER_MS >= moved.getTime();
}
