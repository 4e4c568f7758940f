/*
 * Opens the dialogs for a ticket, a cash report and an account's invoice. Each function gives Ask
 * a loader, the record as input and a CSS class, and returns the promise that Ask gives.
 */
import type { overlayService } from '../../../modules/common/overlay-service';
import type { AccountInvoice } from '../../../modules/model/account-invoice';
import type { Audit } from '../../../modules/model/audit';
import type { Ticket } from '../../../modules/model/ticket';

/** The dialogs that show something as it was saved. */
export function openTicket(overlays: overlayService, ticket: Ticket): Promise<void> {
    // The import runs when the loader is called, so the dialog's code isn't loaded along with its
    // callers.
    const load = () => import('./ticket/modal-ticket').then(file => file.UiTicketModal);
    return overlays.Ask(load, { ticket }, { cssClass: 'ticket-modal' });
}

export function openAudit(overlays: overlayService, audit: Audit): Promise<void> {
    const load = () => import('./audit/modal-audit').then(file => file.UiAuditModal);
    return overlays.Ask(load, { audit }, { cssClass: 'audit-modal' });
}

/** The invoice over the tickets that an account has settled at once. */
export function openSummary(overlays: overlayService, payment: AccountInvoice): Promise<void> {
    const load = () => import('./summary/modal-summary-invoice').then(file => file.UiSummaryModal);
    // Uses the ticket dialog's class, so styling that class affects both.
    return overlays.Ask(load, { payment }, { cssClass: 'ticket-modal' });
}
