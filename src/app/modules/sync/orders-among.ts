import type { ChangeRecord } from '@wire/records';

/** How many orders there are among changes, and what they cost together. */
export function ordersAmong(changes: readonly ChangeRecord[]): { readonly count: number; readonly sum: string } {
    const orders = changes.filter(({ entrynfo: { table, status } }) => table === 'TICKET' && status !== 'DE');
    const sum = orders.reduce((total, { entrynfo }) => total + Number(entrynfo['price'] ?? 0), 0);
    return { count: orders.length, sum: sum.toFixed(2) };
}
