/*
 * Shows the panel picked by `name` through ui-late, which gets the loader from PANELS, the inputs
 * and one object of callbacks. What the panel emits goes on unchanged through onPanel and onRight,
 * while its readiness is passed on a render later, together with the panel's name.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Injector,
    Input,
    Output,
    afterNextRender,
    inject,
} from '@angular/core';
import type { PanelRequest } from '../../../../../modules/view-service';
import { UiLate } from '../../../../common/ui-late/ui-late';
import { PANELS, PanelInputs, PanelLoad, PanelName } from '../panels';

/** The place of one panel of the venue. The panel's screen takes of `inputs` what it knows. */
@Component({
    selector: 'ui-panel',
    imports: [UiLate],
    template: '<ui-late [load]="load" [inputs]="$any(inputs)" [outputs]="outputs" (onReady)="Ready()" />',
    styleUrl: './ui-panel.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPanel<Name extends PanelName> {
    @Input({ required: true }) name!: Name;
    @Input({ required: true }) inputs!: PanelInputs[Name];

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();
    @Output() readonly onRight = new EventEmitter<void>();
    /** The panel is there and hears what is published. */
    @Output() readonly onReady = new EventEmitter<PanelName>();

    /**
     * Built once for the life of the component, so the binding on ui-late keeps the same reference
     * through every change detection.
     */
    protected readonly outputs = {
        onPanel: (request: PanelRequest) => this.onPanel.emit(request),
        onRight: () => this.onRight.emit(),
    };
    private readonly _injector = inject(Injector);

    protected get load(): PanelLoad<Name> {
        return PANELS[this.name];
    }

    protected Ready(): void {
        // This runs from a template event, outside an injection context, where afterNextRender
        // throws unless it is handed an injector.
        afterNextRender(() => this.onReady.emit(this.name), { injector: this._injector });
    }
}
