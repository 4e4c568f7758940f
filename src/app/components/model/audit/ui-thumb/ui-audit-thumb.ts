/*
 * Draws the card of a closing from the report that ClosingView keeps, with a line for each tax
 * service concerned. `taxes` joins three things for a line: the fixed texts and tests of
 * TAX_LINES, the counts in the report, and whether a sending is under way. A line can be sent
 * again through `Resend`, and `PrintReceipt` opens the closing in a dialog.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { OneAtATime } from '../../../../modules/common/one-at-a-time';
import { overlayService } from '../../../../modules/common/overlay-service';
import { type TaxService, taxReports } from '../../../../modules/jobs/tax-reports';
import type { AuditInfo } from '../../../../modules/model/audit-info';
import type { Place } from '../../../../modules/model/place';
import { timeText } from '../../../common/date-texts';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { openAudit } from '../../modal/saved-modals';
import { ClosingView } from '../closing-view';

/** A service that the venue doesn't use, or that got nothing of a period, has no line. */
const TAX_LINES = [
    {
        name: 'sii',
        service: 'SII',
        // Functions, as the table is made once while place and totals differ from card to card.
        isUsed: (place: Place) => place.SendSIIEnabled,
        isSending: (totals: AuditInfo) => totals.SIISending,
        sending: '@place_cash_sii_sending',
        done: '@place_cash_sii_reported_ok',
        missing: '@place_cash_sii_reported_ko',
    },
    {
        name: 'bai',
        service: 'BAI',
        isUsed: (place: Place) => place.SendBAIEnabled,
        isSending: (totals: AuditInfo) => totals.BAISending,
        sending: '@place_cash_bai_sending',
        done: '@place_cash_bai_reported_ok',
        missing: '@place_cash_bai_reported_ko',
    },
] as const;

/** The card of a closing: what it brought, and what the tax services have of it. */
@Component({
    selector: 'ui-audit-thumbnail',
    imports: [IonIcon, NgTemplateOutlet, UiAmount],
    templateUrl: './ui-audit-thumb.html',
    styleUrl: './ui-audit-thumb.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAuditThumbnal extends ClosingView {
    private readonly _overlays = inject(overlayService);
    private readonly _taxes = inject(taxReports);
    private readonly _dialogs = new OneAtATime();

    /**
     * A template can't reach globals such as `Math`.
     */
    protected readonly abs = Math.abs;

    protected get time(): string {
        return timeText(this.Report.next);
    }

    protected get taxes() {
        const { place, auditinfo } = this.audit;
        // Without a venue or totals there is nothing to test the lines against.
        if (!place || !auditinfo) return [];
        // `name` is also the key of the service's counts in the report, so the two have to agree.
        // `isBusy` is read from the totals each time and is not part of the kept report.
        const lines = TAX_LINES.map(line => ({
            ...line,
            ...this.Report[line.name],
            isBusy: line.isSending(auditinfo),
        }));
        // With `ok` 0 and `ko` 3 the line is shown; with both at 0 it is left out, even if the
        // venue uses the service.
        return lines.filter(({ isUsed, ok, ko }) => isUsed(place) && ok + ko > 0);
    }

    protected Resend(service: TaxService): Promise<void> {
        return this._taxes.Send(this.audit, service);
    }

    PrintReceipt(): Promise<void> {
        // Goes through `_dialogs` so that tapping twice doesn't open two dialogs.
        return this._dialogs.Do(() => openAudit(this._overlays, this.audit));
    }
}
