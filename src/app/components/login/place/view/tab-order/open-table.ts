import type { Place } from '../../../../../modules/model/place';
import type { QrCode } from '../../../../../modules/model/qr-code';
import type { PanelRequest } from '../../../../../modules/view-service';

/** Opens the order that is being taken at a table, or at the bar. */
export function openTicket(place: Place, table: QrCode | null): PanelRequest {
    return { main: 'cart', scnd: null, args: { ticket: place.CreateTicket(table) } };
}

/** A tap on a table: whoever waits there comes first. */
export function openTable(place: Place, table: QrCode): PanelRequest {
    return table.Attention ? { scnd: 'table', args: { qrcode: table } } : openTicket(place, table);
}
