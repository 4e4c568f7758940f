import type { TableName } from './tables';

/** The tables of which the details of a report may bring rows. */
export const REPORTED_TABLES: ReadonlySet<TableName> = new Set<TableName>([
    'SESSION',
    'TICKET',
    'TICKETCHANGE',
    'TICKETBAI',
    'TICKETSII',
    'TICKETPRODUCT',
    'TICKETOPTION',
    'TICKETOFFER',
    'TICKETEXTRA',
    'TICKETINVOICE',
    'PRODUCT',
    'PRODUCTOPT',
    'OFFER',
    'EXTRA',
    'PAYMENT',
    'INVOICEBUSINESS',
    'PAYACCOUNT',
    'ACCOUNTINVOICE',
]);
