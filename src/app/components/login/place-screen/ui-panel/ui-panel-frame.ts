import { ChangeDetectionStrategy, Component, EventEmitter, Input, OnInit, Output, inject, signal } from '@angular/core';
import { IonMenuButton } from '@ionic/angular/ion-menu-button';
import { languageSupport } from '../../../../modules/common/language-support';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';
import type { Panel, PanelFace } from '../panels';

/** Stands in the place of a panel that has no screen yet, and names it. */
@Component({
    selector: 'ui-panel-frame',
    imports: [IonIcon, IonMenuButton, UiTitleBar],
    templateUrl: './ui-panel-frame.html',
    styleUrl: './ui-panel-frame.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPanelFrame extends languageSupport implements OnInit {
    @Input({ required: true }) panel!: Panel;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    protected readonly face = signal<PanelFace>({ title: '', icon: '' });

    constructor() {
        super();
        this.Follow(this.view.OnViewChanged);
    }

    ngOnInit(): void {
        this.face.set(this.panel);
        this.Follow(this.view.OnTabChanged, tab => this.face.update(face => this.panel.tabs?.[tab] ?? face));
    }
}
