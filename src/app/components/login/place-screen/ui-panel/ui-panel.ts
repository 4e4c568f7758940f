/*
 * Loads the screen of one named panel, creates it in the outlet and carries inputs down and
 * requests up. Since the screen isn't written in a template, _bind and the subscriptions do by
 * hand what bindings would do. A panel without a loader, or one whose loading fails, shows the
 * frame instead.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ComponentRef,
    EventEmitter,
    Injector,
    Input,
    OnChanges,
    OnDestroy,
    OnInit,
    Output,
    Type,
    ViewContainerRef,
    afterNextRender,
    inject,
    reflectComponentType,
    signal,
    viewChild,
} from '@angular/core';
import { Observable } from 'rxjs';
import type { PanelRequest } from '../../../../modules/view-service';
import { PANELS, Panel, PanelName } from '../panels';
import { UiPanelFrame } from './ui-panel-frame';

type Outputs = Partial<Record<string, Observable<unknown>>>;

/** The place of one panel of the venue. The panel's screen takes of `inputs` what it knows. */
@Component({
    selector: 'ui-panel',
    imports: [UiPanelFrame],
    template: `
        <ng-container #outlet />
        @if (framed()) {
            <ui-panel-frame [panel]="panel" (onPanel)="onPanel.emit($event)" />
        }
    `,
    styleUrl: './ui-panel.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPanel implements OnInit, OnChanges, OnDestroy {
    /**
     * Read for loading in ngOnInit only, so another name later doesn't load another screen.
     */
    @Input({ required: true }) name!: PanelName;
    @Input() inputs: Readonly<Record<string, unknown>> = {};

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();
    @Output() readonly onRight = new EventEmitter<void>();
    /** The panel is there and hears what is published. */
    @Output() readonly onReady = new EventEmitter<PanelName>();

    protected readonly framed = signal(false);
    private readonly _outlet = viewChild.required('outlet', { read: ViewContainerRef });
    private readonly _injector = inject(Injector);
    private _screen: ComponentRef<unknown> | null = null;
    private _gone = false;

    protected get panel(): Panel {
        return PANELS[this.name];
    }

    ngOnInit(): void {
        const { load } = this.panel;
        if (load) void this._open(load);
        else {
            this.framed.set(true);
            this._ready();
        }
    }

    ngOnChanges(): void {
        // The first call comes before ngOnInit, when there is no screen yet, so _open binds once
        // more itself.
        this._bind();
    }

    ngOnDestroy(): void {
        this._gone = true;
    }

    private async _open(load: () => Promise<Type<unknown>>): Promise<void> {
        try {
            const type = await load();
            // The panel may have been destroyed during the import; its outlet can't take a screen
            // then.
            if (this._gone) return;
            this._screen = this._outlet().createComponent(type);
            // Comes before the screen's first change detection, so its ngOnInit already finds its
            // inputs.
            this._bind();
            const { onPanel, onRight } = this._screen.instance as Outputs;
            onPanel?.subscribe(request => this.onPanel.emit(request as PanelRequest));
            onRight?.subscribe(() => this.onRight.emit());
            this._ready();
        } catch (error) {
            console.error(`[PLACE] could not load the panel '${this.name}'`, error);
            // onReady stays silent on this path.
            this.framed.set(true);
        }
    }

    private _bind(): void {
        if (!this._screen) return;
        const known = reflectComponentType(this._screen.componentType)!.inputs.map(({ templateName }) => templateName);
        // setInput reports an error for an undeclared input, hence the filter. A key that is
        // absent leaves the screen's default, while a present null is passed on.
        for (const name of known) if (name in this.inputs) this._screen.setInput(name, this.inputs[name]);
    }

    private _ready(): void {
        // Waits for a render, so that the screen has been drawn before the parent hears of it. The
        // injector is passed because this can run after an await, outside the injection context.
        afterNextRender(() => this.onReady.emit(this.name), { injector: this._injector });
    }
}
