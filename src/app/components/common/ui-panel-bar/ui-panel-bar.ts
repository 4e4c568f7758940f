import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import { IonMenuButton } from '../../../modules/common/toolkit';
import { viewService } from '../../../modules/view-service';
import { UiTitleBar } from '../ui-title-bar/ui-title-bar';

/** The title bar of a panel of the venue. On a phone it is the top of the screen, and has the way to the menu. */
@Component({
    selector: 'ui-panel-bar',
    imports: [IonMenuButton, UiTitleBar],
    template: `
        <ui-title-bar
            [attr.data-state]="state"
            [class.top]="view.Mobile"
            [title]="title"
            [name]="name"
            [close]="close"
            (onClose)="onClose.emit()"
        >
            @if (view.Mobile) {
                <ion-menu-button start data-id="main-menu-button" [attr.aria-label]="tr('@menu_open')" />
            }
            <ng-content />
        </ui-title-bar>
    `,
    styles: `
        :host {
            display: contents;
        }
    `,
    host: { '[attr.title]': 'null' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPanelBar extends languageSupport {
    @Input({ required: true }) title = '';
    /** As in `ui-title-bar`. */
    @Input() name = '';
    @Input() close = '';
    /** The state of what the panel shows, whose colour the bar takes. */
    @Input() state: string | null = null;

    @Output() readonly onClose = new EventEmitter<void>();

    protected readonly view = inject(viewService);

    constructor() {
        super();
        this.Follow(this.view.OnViewChanged);
    }
}
