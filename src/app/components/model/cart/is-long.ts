import type { Ticket } from '../../../modules/model/ticket';

/**
 * Whether an order's count and sum need smaller digits on a phone: what stands beside them would fall into the next
 * line, and everything would move under the finger that adds to the order.
 */
export function isLong({ Length, price }: Ticket): boolean {
    return `${Length}${Math.trunc(price ?? 0)}`.length > 3;
}
