/*
 * Builds the table columns that lists of tickets are put together from, as an object keyed by
 * field name. Small builders inside the function share the texts and the time writer passed in,
 * and each returns a plain column description. A column's text serves as the value of its cell,
 * while an icon or a comparison is added only where the text alone would show or sort badly.
 * Titles stay translation keys here; the texts of the cells are translated when a row is read.
 */
import { checkmarkCircle, closeCircle } from 'ionicons/icons';
import type { Ticket } from '../../../modules/model/ticket';
import { moneyText } from '../../common/money-texts';
import { Texts, billNumber, isInvoiced, methodText, yesNo } from './ticket-texts';
import { SheetColumn, byNumber, byOrderNo, byTime } from './ui-sheet/sheet-column';

type Column = SheetColumn<Ticket>;

/** The columns of which the lists of tickets are made; `timeText` writes their times. */
export function ticketColumns(texts: Texts, timeText: (time: Date) => string) {
    // Takes the title key from the field name, so a new field needs a text under that key. The
    // extras are spread last and may replace any of the defaults.
    const column = (field: string, text: (ticket: Ticket) => string, more?: Partial<Column>): Column => ({
        field,
        title: `@place_reports_ticket_field_${field}`,
        text,
        ...more,
    });
    // A ticket without this time shows an empty cell and sorts as time 0, before all dated ones.
    // Sorting goes by the time itself, because written dates would sort by their first characters.
    const time = (field: 'created' | 'paidon') =>
        column(field, ({ [field]: time }) => (time ? timeText(time) : ''), {
            compare: byTime(ticket => ticket[field]),
        });
    const sent = (field: string, service: string, isAccepted: (ticket: Ticket) => boolean) => {
        // The rows of a long list come without their documents, and say by themselves who has the latest of them.
        const isSent = (ticket: Ticket) =>
            ticket.changes.some(({ IsKnown }) => IsKnown) ? isAccepted(ticket) : ticket.sentto.includes(service);
        // Text and icon ask the same question, so what is exported or read aloud agrees with the
        // sign on screen.
        return column(field, ticket => yesNo(texts, isSent(ticket)), {
            icon: ticket =>
                isSent(ticket) ? { icon: checkmarkCircle, tone: 'success' } : { icon: closeCircle, tone: 'danger' },
            isMark: true,
        });
    };
    return {
        orderno: column('orderno', ({ orderno }) => orderno ?? '', { compare: byOrderNo(({ orderno }) => orderno) }),
        invoice: column('invoice', ticket => yesNo(texts, isInvoiced(ticket)), {
            // Without an invoice the cell stays empty, though its text still says no.
            icon: ticket => (isInvoiced(ticket) ? { icon: checkmarkCircle, tone: 'medium' } : null),
            isMark: true,
        }),
        sii: sent('sii', 'TICKETSII', ({ ticketsii }) => ticketsii?.IsValid ?? false),
        bai: sent('bai', 'TICKETBAI', ({ ticketbai }) => ticketbai?.IsValid ?? false),
        ticktno: column('ticktno', billNumber),
        created: time('created'),
        paidon: time('paidon'),
        payment: column('payment', ({ payment }) => methodText(texts, payment)),
        price: column('price', ({ price }) => moneyText(price) + texts.tr('@currency'), {
            compare: byNumber(({ price }) => price),
            isSum: true,
        }),
    };
}
