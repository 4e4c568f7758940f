/*
 * Holds a table of named things that staff can do with one of two orders, each with a test for
 * when it applies and a step that carries it out. ConflictOrder filters the entries by `fits`,
 * lets the dice pick one and calls its `Do`. That changes the tickets and answers the objects to
 * send; sending them is left to the caller. Payments, refunds and units taken off go through
 * Hands, which keeps the tally that ConflictOrder later compares with what a device shows.
 */
import type { Ticket } from '../../model/ticket';
import * as staff from '../../model/orders/ticket-actions';
import type { TicketProduct } from '../../model/ticket-product';
import type { DataObject } from '../../model/base/data-object';
import type { Hands } from './conflict-order';
import { callsFor } from './table-calls';

/** Something that staff do with one of the two orders of a table; the other one is there to be merged with. */
export interface ConflictAct {
    /**
     * `other` is null when there is no second order. `Do` gets it all the same, typed as a Ticket,
     * so an act that uses it must refuse null here.
     */
    fits(ticket: Ticket, other: Ticket | null): boolean;
    /** Answers what is to be sent. */
    Do(ticket: Ticket, hands: Hands, other: Ticket): readonly DataObject[];
}

const active = ({ products }: Ticket): readonly TicketProduct[] => products.filter(({ status }) => status === 'AC');
const isOpen = (ticket: Ticket): boolean => !ticket.IsPaid && active(ticket).length > 0;
/**
 * One picked unit is split off, so a second active one is needed for something to stay behind.
 */
const isDivisible = (ticket: Ticket): boolean => isOpen(ticket) && active(ticket).length > 1;
const canMerge = (ticket: Ticket, other: Ticket | null): boolean =>
    other !== null && isOpen(ticket) && staff.mergeable(ticket).includes(other);

/**
 * Both tickets are answered, so that Send puts them into one transaction.
 */
function merge(goal: Ticket, source: Ticket): readonly Ticket[] {
    staff.merge(goal, source);
    return [goal, source];
}

/**
 * The dice pick by position among the fitting entries, so a new order of keys changes what the
 * same dice lead to. ConflictOrder also calls 'take back' by its key.
 */
export const CONFLICT_ACTS: Readonly<Record<string, ConflictAct>> = {
    pay: {
        fits: isOpen,
        Do(ticket, hands) {
            hands.Pay(ticket);
            return [ticket];
        },
    },
    'pay a part': {
        fits: isDivisible,
        Do(ticket, hands) {
            // The split comes before the payment because Pay notes the price that the ticket has
            // at that moment.
            const part = staff.split(ticket, hands.Pick(active(ticket)))!;
            hands.Pay(part);
            return [ticket, part];
        },
    },
    'pay the rest': {
        fits: isDivisible,
        Do(ticket, hands) {
            const part = staff.split(ticket, hands.Pick(active(ticket)))!;
            hands.Pay(ticket);
            return [ticket, part];
        },
    },
    split: {
        fits: isDivisible,
        Do: (ticket, hands) => [ticket, staff.split(ticket, hands.Pick(active(ticket)))!],
    },
    'merge the other in': { fits: canMerge, Do: (ticket, _hands, other) => merge(ticket, other) },
    'merge into the other': { fits: canMerge, Do: (ticket, _hands, other) => merge(other, ticket) },
    'merge the other in and pay': {
        fits: canMerge,
        Do(ticket, hands, other) {
            const changed = merge(ticket, other);
            hands.Pay(ticket);
            return changed;
        },
    },
    'merge into the other and pay': {
        fits: canMerge,
        Do(ticket, hands, other) {
            const changed = merge(other, ticket);
            hands.Pay(other);
            return changed;
        },
    },
    'take back': {
        fits: ticket => active(ticket).length > 0,
        Do(ticket, hands) {
            const unit = hands.Pick(active(ticket));
            // FaultOf no longer expects a unit once its name is noted here.
            hands.TakeOff(unit);
            staff.takeBack(ticket, unit);
            return [ticket];
        },
    },
    'take all but one back': {
        fits: ticket => active(ticket).length > 1,
        Do(ticket, hands) {
            const kept = hands.Pick(active(ticket));
            // With A, B and C active and B kept, A and C are taken back.
            const units = active(ticket).filter(unit => unit !== kept);
            hands.TakeOff(...units);
            staff.takeBack(ticket, ...units);
            return [ticket];
        },
    },
    'answer the table': {
        fits: ticket => callsFor(ticket).length > 0,
        // Answer counts the money itself, by comparing the ticket before and after the calls are
        // settled.
        Do: (ticket, hands) => hands.Answer(ticket),
    },
    refund: {
        fits: ({ ToRefund }) => ToRefund !== null,
        Do(ticket, hands) {
            hands.Refund(ticket);
            return [ticket];
        },
    },
    'open again': {
        // Reopen counts the whole price as given back, so an outstanding refund has to be dealt
        // with first.
        fits: ticket => ticket.IsSettled && !ticket.ToRefund && active(ticket).length > 0,
        Do(ticket, hands) {
            hands.Reopen(ticket);
            return [ticket];
        },
    },
    cancel: {
        fits: ticket => active(ticket).length > 0 && !ticket.ToRefund,
        Do(ticket, hands) {
            // The active units are read before the rejection, since the list depends on their
            // status.
            hands.TakeOff(...active(ticket));
            staff.reject(ticket);
            return [ticket];
        },
    },
    add: {
        fits: isOpen,
        Do(ticket, hands) {
            staff.add(ticket, hands.Choose(ticket));
            return [ticket];
        },
    },
    move: {
        fits: isOpen,
        Do(ticket, hands) {
            staff.moveTo(ticket, hands.PickTable());
            return [ticket];
        },
    },
    serve: {
        fits: ticket => ticket.ProductsToPrepare.length > 0,
        Do(ticket) {
            ticket.status = 'RD';
            return [ticket];
        },
    },
    account: {
        fits: isOpen,
        Do(ticket, hands) {
            // No money is counted here: FaultOf leaves out tickets on an account until `paidon` is
            // set.
            staff.payOnAccount(ticket, hands.PickAccount());
            return [ticket];
        },
    },
    correct: {
        fits: ({ status, account }) => status === 'PD' && !account,
        Do(ticket, hands) {
            staff.changePayment(ticket, hands.PickMethod());
            return [ticket];
        },
    },
};
