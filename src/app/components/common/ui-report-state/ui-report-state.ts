import { Component, Input } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';

/** What a report tells of its figures. */
interface Figures {
    readonly IsLoading: boolean;
    readonly IsOnline: boolean;
    readonly HasFailed: boolean;
    OnReload(): Promise<void>;
}

/** What a report says while it has no figures to show, or others are on their way. */
@Component({
    selector: 'ui-report-state',
    templateUrl: './ui-report-state.html',
    styleUrl: './ui-report-state.css',
})
export class UiReportState extends languageSupport {
    @Input({ required: true }) report!: Figures;
}
