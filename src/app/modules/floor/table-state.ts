import { isEdited } from '../model/orders/ticket-copy';
import type { Place } from '../model/place';
import type { QrCode } from '../model/qr-code';

/** What a table needs: its QR code, a waiter, the end of its order, or nothing. */
export type TableState = 'wait' | 'goto' | 'busy' | 'free';

export function tableState(table: QrCode): TableState {
    if (table.status === 'PA') return 'wait';
    if (table.Attention) return 'goto';
    return table.IsBusy ? 'busy' : 'free';
}

/** An order was begun there on this device, or at the bar without a table, and nobody has sent it: no cook knows of it. */
export function hasUnsent({ cart }: Pick<Place, 'cart'>, table: QrCode | null): boolean {
    return cart.some(order => order.qrcode === table && isEdited(order));
}
