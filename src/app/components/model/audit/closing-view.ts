/*
 * Holds the report of a closing for the components that extend it. `Report` computes it on the
 * first read; a refresh of the audit or of its totals only empties the field, so several changes
 * in a row cost one computation at the next read.
 */
import { Directive, Input } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import type { Audit } from '../../../modules/model/audit';
import { type ClosingReport, closingReport } from '../../../modules/model/till/till';

/** Base class of what shows a closing: its report is worked out once, and anew after a change. */
@Directive()
export abstract class ClosingView extends languageSupport {
    @Input({ required: true }) audit!: Audit;

    private _report: ClosingReport | null = null;

    constructor() {
        super();
        const forget = () => (this._report = null);
        // Functions, because the required input has no value yet while the constructor runs.
        this.FollowHeld(
            () => this.audit,
            audit => audit.OnRefresh,
            forget,
        );
        // The totals are a record with a refresh stream of its own.
        this.FollowHeld(
            () => this.audit.auditinfo,
            totals => totals.OnRefresh,
            forget,
        );
    }

    get Report(): ClosingReport {
        return (this._report ??= closingReport(this.audit));
    }
}
