/*
 * Asks the server to submit the tickets of one closing to a tax service and turns the answer into
 * counts, console lines and a toast. Send picks the entry of the service from SUBMISSIONS and
 * keeps the sending flag of the closing's audit info raised while _send waits and evaluates. What
 * differs between the services, the path, the texts and the fields to write, lives in that table,
 * so the flow itself is the same for each.
 */
import { Injectable, inject } from '@angular/core';
import { ErrorCode } from '@wire/errors';
import { languageService } from '../common/language-service';
import { refusalText } from '../common/service-error';
import { toastService } from '../common/toast-service';
import type { Audit } from '../model/audit';
import type { AuditInfo } from '../model/audit-info';
import { ServiceRequests } from '../data/service-requests';

export type TaxService = 'SII' | 'BAI';

/**
 * _send takes count out of its object and calls it alone, so an implementation must not rely on
 * `this`.
 */
interface Submission {
    readonly path: string;
    readonly name: string;
    readonly sent: string;
    readonly error: string;
    mark(info: AuditInfo, isSending: boolean): void;
    count(info: AuditInfo, ok: number, ko: number): void;
}

/**
 * The Record type demands an entry for each TaxService, so a service added to the union doesn't
 * compile until it is described here.
 */
const SUBMISSIONS: Readonly<Record<TaxService, Submission>> = {
    SII: {
        path: 'taxes/audit-sii.php',
        name: 'SII (AEAT)',
        sent: '@sii_aeat_request_sent',
        error: '@sii_aeat_request_error',
        mark: (info, isSending) => (info.SIISending = isSending),
        count: (info, ok, ko) => info.OnSIIResponse(ok, ko),
    },
    BAI: {
        path: 'taxes/audit-bai.php',
        name: 'TICKETBAI',
        sent: '@bai_aeat_request_sent',
        error: '@bai_aeat_request_error',
        mark: (info, isSending) => (info.BAISending = isSending),
        count: (info, ok, ko) => info.OnBAIResponse(ok, ko),
    },
};

/** Has the server report the tickets of a closing to the tax services, and says what came of it. */
@Injectable({ providedIn: 'root' })
export class taxReports {
    private readonly _requests = inject(ServiceRequests);
    private readonly _toast = inject(toastService);
    private readonly _lang = inject(languageService);

    /**
     * Does nothing for a closing without audit info. The flag is lowered even if the request
     * throws, and the error then goes on to the caller.
     */
    async Send(closing: Audit, service: TaxService): Promise<void> {
        const submission = SUBMISSIONS[service];
        const info = closing.auditinfo;
        if (!info) return;
        submission.mark(info, true);
        try {
            await this._send(closing, info, submission);
        } finally {
            // Also draws the new counts.
            submission.mark(info, false);
        }
    }

    private async _send(
        closing: Audit,
        info: AuditInfo,
        { path, name, sent, error, count }: Submission,
    ): Promise<void> {
        const answer = await this._requests.Ask(path, { params: { audit: closing.objid } });
        // Without an answer nothing is counted and no toast is shown from here.
        if (!answer) return;
        // Each row is a tuple that starts with the ticket; refused ones carry the reason second. A
        // missing list counts as empty.
        const accepted = (answer['ticketsok'] ?? []) as [string][];
        const refused = (answer['ticketsko'] ?? []) as [string, string][];
        const [ok, ko] = [accepted.length, refused.length];
        // Results count even beside an error.
        if (answer.errorcode !== ErrorCode.Success && !ok && !ko) {
            const reason = refusalText(this._lang, answer.errorcode);
            this._toast.ShowAlert('danger', `${this._lang.tr(error)}: ${reason}`);
            if (answer['errormesg']) console.error(`[${name}] ${answer['errormesg']}`);
            return;
        }
        for (const [ticket] of accepted) console.info(`${name} OK: ${ticket}`);
        for (const [ticket, reason] of refused) console.warn(`${name} KO: ${ticket} - ${reason}`);
        count(info, ok, ko);
        // One refusal is enough for a red toast: 3 accepted and 1 refused shows danger with both
        // numbers. A successful answer without any tickets shows none.
        if (ok || ko) this._toast.ShowAlert(ko ? 'danger' : 'success', this._lang.tr(sent, [ok, ko]));
    }
}
