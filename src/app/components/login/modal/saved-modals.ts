/*
 * Opens dialogs for saved records by giving the overlay service a loader, the record as input and
 * a CSS class.
 */
import type { DialogLoader, DialogScreen } from '../../../modules/common/dialog-screen';
import type { overlayService } from '../../../modules/common/overlay-service';
import type { Audit } from '../../../modules/model/audit';
import type { Ticket } from '../../../modules/model/ticket';

/** The dialogs that show a ticket and a till closing as they were saved. */
const MODALS: {
    readonly ticket?: DialogLoader<DialogScreen & { ticket: Ticket }>;
    readonly audit: DialogLoader<DialogScreen & { audit: Audit }>;
} = {
    // The import sits inside a function, so the dialog's code is fetched when the loader is
    // called, not when this module loads.
    audit: () => import('./audit/modal-audit').then(file => file.UiAuditModal),
};

export async function openTicket(overlays: overlayService, ticket: Ticket): Promise<void> {
    if (MODALS.ticket) await overlays.Ask(MODALS.ticket, { ticket }, { cssClass: 'ticket-modal' });
}

export async function openAudit(overlays: overlayService, audit: Audit): Promise<void> {
    // Waits for the overlay's promise, so a failure there reaches the caller.
    await overlays.Ask(MODALS.audit, { audit }, { cssClass: 'audit-modal' });
}
