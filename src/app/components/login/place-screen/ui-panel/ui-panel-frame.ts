import { ChangeDetectionStrategy, Component, EventEmitter, Input, OnInit, Output, inject, signal } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import type { Panel, PanelFace } from '../panels';

/** Stands in the place of a panel that has no screen yet, and names it. */
@Component({
    selector: 'ui-panel-frame',
    imports: [IonIcon, UiPanelBar],
    templateUrl: './ui-panel-frame.html',
    styleUrl: './ui-panel-frame.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPanelFrame extends languageSupport implements OnInit {
    @Input({ required: true }) panel!: Panel;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    private readonly _view = inject(viewService);
    protected readonly face = signal<PanelFace>({ title: '', icon: '' });

    ngOnInit(): void {
        this.face.set(this.panel);
        this.Follow(this._view.OnTabChanged, tab => this.face.update(face => this.panel.tabs?.[tab] ?? face));
    }
}
