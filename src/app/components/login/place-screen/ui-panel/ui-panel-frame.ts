/*
 * Receives a registry entry from UiPanel and sends panel requests back through its output, which
 * UiPanel passes on. It also appears when a screen fails to load.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { PanelRequest } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import type { Panel } from '../panels';

/** Stands in the place of a panel that has no screen yet, and names it. */
@Component({
    selector: 'ui-panel-frame',
    imports: [IonIcon, UiPanelBar],
    templateUrl: './ui-panel-frame.html',
    styleUrl: './ui-panel-frame.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPanelFrame extends languageSupport {
    /**
     * Angular sets it before the first draw, hence the `!`; a template that omits it doesn't
     * compile.
     */
    @Input({ required: true }) panel!: Panel;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();
}
