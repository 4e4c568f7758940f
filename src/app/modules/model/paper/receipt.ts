import { addressOf } from '../tax/invoice-client';
import { dayAndTime } from '../values/local-time';
import { toCents } from '../values/price-parts';
import { receiptLines, receiptOffers } from './receipt-lines';
import { sharedTime } from '../values/shared-clock';
import type { Ticket } from '../ticket';
import type { TicketChange } from '../ticket-change';

/** A number that a ticket has or had, and since when. */
interface Reference {
    readonly id: string;
    readonly date: string;
}

/** All that the receipt of a ticket says: a simplified ticket, or the invoice that was asked for. */
export type TicketInfo = ReturnType<typeof ticketInfo>;

export function ticketInfo(ticket: Ticket) {
    const { place, invoice, change, ticketbai, price, given, payment, comments, orderno, timezone } = ticket;
    const { base, tax, total, rate } = ticket.SplitPrice;
    const issuer = place?.IssuerOn(change?.IssuedOn ?? ticket.paidon ?? ticket.created);
    return {
        logo: issuer?.logo ?? null,
        place: issuer?.name ?? '',
        table: ticket.qrcode?.number ?? null,
        phone: issuer?.phone ?? null,
        address: issuer?.address ?? null,
        business: issuer?.business ?? null,
        taxid: issuer?.taxid ?? null,
        fiscal: issuer?.fiscal ?? null,
        client: invoice && {
            name: invoice.business ?? '',
            taxid: invoice.taxid ?? '',
            address: addressOf(invoice),
        },
        /** The simplified ticket, or what the invoice takes the place of. */
        created: invoice
            ? referenceOf(change?.prev, timezone)
            : { id: numberOf(ticket.series, ticket.invceno), date: '' },
        invoice: invoice && referenceOf(change, timezone),
        moment: invoice ? null : momentOf(ticket),
        order: orderno ?? '',
        comments,
        cancelled: ticket.IsCancelled,
        products: receiptLines(ticket),
        ...receiptOffers(ticket),
        extras: ticket.ExtrasToPrepare.map(({ extra, charge }) => ({ name: extra?.name ?? '', total: charge ?? 0 })),
        base: base.Val,
        rate,
        tax: tax.Val,
        total: total.Val,
        payment,
        /** Who pays it later; the app of a guest doesn't know the name. */
        account: payment === 'PAYACCOUNT' ? (ticket.account?.name ?? null) : null,
        // A guest who names no sum when asking to pay in cash hands over 0.
        given: (payment === 'PAYCASH' && given) || null,
        return: toCents((given ?? 0) - (price ?? 0)),
        ticketbai: ticketbai?.id && ticketbai.qr ? { id: ticketbai.id, qr: ticketbai.qr } : null,
    };
}

/** When it was paid. Past midnight its number is of the day before, under which the books and the tax office have it. */
function momentOf({ paidon, created, change, timezone }: Ticket): { date: string; time: string } {
    const paid = dayAndTime(paidon ?? created ?? sharedTime(), timezone);
    const issued = change ? dayAndTime(change.IssuedOn ?? sharedTime(), timezone) : paid;
    return issued.date === paid.date ? paid : issued;
}

/** A ticket that is still being composed has neither. */
const numberOf = (series: string | null, number: string | null): string => `${series ?? ''}${number ?? ''}`;

function referenceOf(record: TicketChange | null | undefined, timezone: string | undefined): Reference | null {
    if (!record) return null;
    const { date, time } = dayAndTime(record.created ?? sharedTime(), timezone);
    return { id: numberOf(record.series, record.invoice), date: `${date} ${time}` };
}
