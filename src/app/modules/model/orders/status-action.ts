import type { TicketStatus } from '@wire/statuses';

/** What a ticket's new status says in the records of what was done; null for one that says nothing. */
export function statusAction(
    before: TicketStatus | null | undefined,
    { status, payment }: { readonly status?: TicketStatus | null; readonly payment?: string | null },
): string | null {
    switch (status) {
        case 'AC':
            return before === 'PR' ? 'ACTIVE' : before === 'RD' ? 'MODIFIED' : 'REOPEN';
        case 'RD':
            return 'READY';
        case 'PP':
            return payment === 'PAYACCOUNT' ? 'TOACC' : 'TOPAY';
        case 'PD':
            return 'PAYMENT';
        case 'CC':
            return payment ? 'REFUND' : 'CANCELLED';
        case 'DE':
            return 'CANCELLED';
        default:
            return null;
    }
}
