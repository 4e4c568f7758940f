/**
 * What the codes in the `status` of rows mean. "DE" ends a row, which is never removed: others may still name it. What
 * follows from a status is asked of the object, such as `IsValid`, `IsPaid` or `IsActive`.
 */

/** Most rows stand or are gone. */
export type RowStatus = 'AC' | 'DE';

/**
 * What was done last to an order. It does not tell the rest: one that is paid may be ready too, and one that is ready may
 * be paid. `IsPaid`, `IsToPay` and `IsReady` of a ticket do.
 */
export type TicketStatus =
    | 'PA' // announced: the server has made room for it, and knows nothing of it yet
    | 'PR' // being composed, or waiting for the guest's money where that comes first
    | 'AC' // ordered, or opened again
    | 'RD' // ready
    | 'PP' // to be paid: somebody asked for the bill, or a customer's account was charged
    | 'PD' // paid
    | 'CC' // cancelled; money may have to go back
    | 'DE'; // deleted

/** Ordered, and as far as its status tells neither paid nor called off. */
export const isOpen = (status: AnyStatus | null): boolean => status === 'AC' || status === 'RD' || status === 'PP';

/** Nothing on the order is sold, though money may have to go back. */
export const isCalledOff = (status: AnyStatus | null | undefined): boolean => status === 'CC' || status === 'DE';

export const isClosed = (status: AnyStatus | null): boolean => status === 'PD' || isCalledOff(status);

/** What stands on an order: a unit, an offer or a supplement. What else happened to a unit is in its events. */
export type ItemStatus =
    | 'AC' // ordered
    | 'UN' // taken off after it was paid: its money has to go back; also a supplement that staff left out
    | 'DE'; // taken off, or paid back

/** A product, a group, or an option of one. */
export type ProductStatus =
    | 'AC' // on sale
    | 'UN' // sold out
    | 'OT' // typed in for a single order
    | 'CT' // of the shared catalogue, and not yet the venue's own
    | 'DE';

/** A table. */
export type TableStatus =
    | 'PA' // new: the server has yet to make its QR code
    | 'AC'
    | 'DE';

/** A person, and their place among a venue's staff. */
export type UserStatus =
    | 'PA' // invited or registered, and not yet confirmed
    | 'AC'
    | 'DE';

/** A customer's account. */
export type AccountStatus =
    | 'AC'
    | 'BL' // blocked: nothing more is charged to it
    | 'DE';

/** An online payment. */
export type PaymentStatus =
    | 'DN' // done
    | 'ER'; // failed

/** Whether a venue uses its print service, which may be out of reach all the same. */
export type ServiceStatus = 'ONLINE' | 'OFFLINE';

/** The status of a row of any table. */
export type AnyStatus = TicketStatus | ItemStatus | ProductStatus | AccountStatus | PaymentStatus | ServiceStatus;
