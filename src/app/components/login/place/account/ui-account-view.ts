/*
 * Shows the account page as a panel of its own. The page gets the place and the user held by the
 * data service; its panel requests are passed on unchanged, while its close event goes through
 * closePanel with this view's output.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { dataService } from '../../../../modules/data-service';
import type { Place } from '../../../../modules/model/place';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { closePanel } from '../../../common/close-panel';
import { TabAccount } from '../edit/tab-account/tab-account';

/** The customers' accounts in the venue's second column. */
@Component({
    selector: 'ui-account-view',
    imports: [TabAccount],
    template: `
        <ui-tab-account [user]="user" [place]="place" (onClose)="OnClose()" (onPanel)="onPanel.emit($event)" />
    `,
    styles: ':host { display: contents; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAccountView extends languageSupport {
    @Input({ required: true }) place!: Place;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    /**
     * Read once, when the component is made: a user must already be set by then, and a later
     * change of it doesn't reach the page.
     */
    protected readonly user = inject(dataService).user!;
    private readonly _view = inject(viewService);

    OnClose(): void {
        closePanel(this, this._view, this.onPanel);
    }
}
