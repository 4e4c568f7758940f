import { Limit } from '../accounts/limits';
import type { Caller } from '../rights/caller';
import type { Row } from '../store/store';

/** More open orders than the people at a table can mean. Each prints a slip, and every device of the staff hears of it. */
const orders = new Limit(60, 600);

/** More calls to the waiter, or clients for invoices, than they need. All devices of the staff load them. */
const [calls, clients] = [new Limit(60, 600), new Limit(30, 3600)];

/** Whether a guest's table, or a customer, may begin one more order. */
export const mayOrder = ({ qrcode, user }: Caller): boolean => orders.allows(qrcode ?? `customer ${user}`);
export const mayCall = ({ qrcode }: Caller): boolean => calls.allows(String(qrcode));
export const mayAddClient = ({ qrcode, user }: Caller): boolean => clients.allows(qrcode ?? `customer ${user}`);

/** An order that is paid was meant, and so was the call to pay it: a full bar may have a single code on its counter. */
export function pardonPaid({ qrcode }: Row): void {
    if (!qrcode) return;
    for (const limit of [orders, calls]) limit.pardon(qrcode as string);
}
