import type { languageSupport } from '../../../modules/common/language-support';
import type { Ticket } from '../../../modules/model/ticket';

export type Texts = Pick<languageSupport, 'tr'>;

/** Who took the order, and where. */
export function originText(texts: Texts, { qrcode, source }: Ticket): string {
    if (!qrcode) return texts.tr('@place_reports_ticket_table_bar');
    const who = texts.tr(`@place_reports_ticket_source_${source}`).toLowerCase();
    return texts.tr('@place_reports_ticket_table', [who, qrcode.number ?? '']);
}

export function methodText(texts: Texts, method: string | null): string {
    return texts.tr(`@place_reports_ticket_payment_${method ?? 'UNKNOWN'}`);
}

export function statusText(texts: Texts, status: string | null): string {
    return status ? texts.tr(`@place_reports_ticket_status_${status}`) : '';
}

/** Also for a ticket whose invoice was written just now, before the server has named its client. */
export const isInvoiced = (ticket: Ticket): boolean => Boolean(ticket.client ?? ticket.Client);

/** Series and number of the bill. */
export const billNumber = ({ series, invceno }: Ticket): string => `${series ?? ''}${invceno ?? ''}`;

export const yesNo = (texts: Texts, is: boolean): string => texts.tr(is ? '@yes' : '@no');
