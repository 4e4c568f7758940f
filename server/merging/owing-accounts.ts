import { isOpen } from '@wire/statuses';
import type { TableName } from '@wire/tables';
import { isSettled } from './payments';
import type { Store } from '../store/store';

/**
 * An account can be charged on one device and deleted on another at the same time, whichever is heard first. While it owes
 * something it is valid: the debt would stand in no list.
 */
export function keepOwing(changed: readonly { table: TableName; objid: string }[], store: Store): void {
    const accounts = changed.flatMap(({ table, objid }) => {
        if (table === 'PAYACCOUNT') return objid;
        return table === 'TICKET' ? ((store.get(table, objid)?.account as string | null) ?? []) : [];
    });
    for (const id of new Set(accounts)) {
        if (store.get('PAYACCOUNT', id)?.status !== 'DE') continue;
        const owed = store.find('TICKET', { account: id }).some(ticket => isOpen(ticket.status) && !isSettled(ticket));
        if (owed) store.update('PAYACCOUNT', id, { status: 'AC' });
    }
}
