import type { QrCode } from '../model/qr-code';

/** What a table needs: its QR code, a waiter, the end of its order, or nothing. */
export type TableState = 'wait' | 'goto' | 'busy' | 'free';

export function tableState(table: QrCode): TableState {
    if (table.status === 'PA') return 'wait';
    if (table.Attention) return 'goto';
    return table.IsBusy ? 'busy' : 'free';
}
