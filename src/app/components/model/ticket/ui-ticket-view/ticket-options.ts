/*
 * Works out the menu of an order from its present state. Printing comes first, then the entries
 * for a paid or an unpaid order, and cancelling last. The two helpers write each entry behind its
 * condition, which leaves `false` where it does not hold, and `optionsOf` filters these out.
 * Nothing is kept, so the menu has to be asked for again after the order changes.
 */
import type { Ticket } from '../../../../modules/model/ticket';
import { mergeable } from '../../../../modules/model/orders/ticket-actions';

export type OptionName =
    | 'print'
    | 'modify'
    | 'account'
    | 'return'
    | 'merge'
    | 'split'
    | 'table'
    | 'invoice'
    | 'reopen'
    | 'paycard'
    | 'paycash'
    | 'cancel';

export interface ViewOption {
    readonly name: OptionName;
    readonly icon: string;
    readonly text: string;
}

const option = (name: OptionName, icon: string, text: string): ViewOption => ({ name, icon, text });

/** What else can be done with an order, in the order of its menu. */
export function optionsOf(ticket: Ticket): readonly ViewOption[] {
    const print = ticket.IsInvoice ? '@place_ticket_print_invoice' : '@place_ticket_print_ticket';
    const options = ticket.IsPaid ? paidOptions(ticket) : openOptions(ticket);
    // An order with something to refund cannot be cancelled from here, whether it is paid or not.
    const end = ticket.ToRefund ? [] : [option('cancel', 'trash-outline', '@place_ticket_reject')];
    return [option('print', 'print-outline', print), ...options.filter(entry => entry !== false), ...end];
}

/**
 * Needs a ticket with its place. Conditions compare to a number, since a bare length of 0 would
 * slip past the filter for `false`.
 */
function openOptions(ticket: Ticket): (ViewOption | false)[] {
    return [
        option('modify', 'create-outline', '@place_ticket_modify'),
        ticket.place!.AcceptAccount &&
            !ticket.IsPayPal &&
            option('account', 'wallet-outline', '@place_ticket_to_account'),
        option('return', 'arrow-undo-outline', '@place_ticket_choose_return'),
        mergeable(ticket).length > 0 && option('merge', 'git-merge-outline', '@place_ticket_merge_ticket'),
        ticket.Length > 1 && option('split', 'cut-outline', '@place_ticket_split_ticket'),
        option('table', 'restaurant-outline', '@place_ticket_change_table'),
    ];
}

function paidOptions(ticket: Ticket): (ViewOption | false)[] {
    const { payment, place, account, invoice, ToRefund } = ticket;
    // Payments by PayPal or to an account cannot be switched to card or cash.
    const canChange = payment !== 'PAYPAL' && payment !== 'PAYACCOUNT';
    // Something can be returned only while units are left, be they still to prepare or delivered.
    const hasUnits = ticket.ProductsToPrepare.length + ticket.ProductsDelivered.length > 0;
    const write = invoice ? '@place_ticket_set_invoice' : '@place_ticket_add_invoice';
    // While a refund is due, neither invoice nor reopening is offered. A cash payment can change
    // to card if the place accepts cards, and a card payment to cash; the method in use is never
    // offered again.
    return [
        !account && !ToRefund && option('invoice', 'receipt-outline', write),
        !ToRefund && option('reopen', 'lock-open-outline', '@place_ticket_open_closed'),
        hasUnits && option('return', 'arrow-undo-outline', '@place_ticket_choose_return'),
        canChange &&
            place!.AcceptCard &&
            payment !== 'PAYCARD' &&
            option('paycard', 'card-outline', '@place_ticket_change_payment_card'),
        canChange && payment !== 'PAYCASH' && option('paycash', 'cash-outline', '@place_ticket_change_payment_cash'),
    ];
}
