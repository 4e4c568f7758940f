/*
 * Loads a component class through `load`, creates it at the outlet and connects it with the inputs
 * and outputs given by the parent. `_open` runs once, from ngOnInit, so a later change of `load`
 * has no effect. While it waits, one timer shows the notice and a second one changes its words.
 * Changed inputs go through `_bind`, which does nothing until the screen exists; `_open` therefore
 * calls it itself after creating the screen.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ComponentRef,
    EventEmitter,
    Input,
    OnChanges,
    OnInit,
    Output,
    Type,
    ViewContainerRef,
    booleanAttribute,
    reflectComponentType,
    signal,
    viewChild,
} from '@angular/core';
import { Observable } from 'rxjs';
import { insist } from '../../../modules/common/insist';
import { languageSupport } from '../../../modules/common/language-support';

/** A screen that takes longer says that it is on its way. */
const LATE_MS = 500;
/** By then something is wrong with the line. */
const LOST_MS = 6_000;

/** The place of a screen whose code loads when the place is first shown. */
@Component({
    selector: 'ui-late',
    template: `
        @if (isLate()) {
            <p role="status"><i class="zb-spinner"></i>{{ tr(isLost() ? '@loading_lost' : '@loading_wait') }}</p>
        }
        <ng-container #outlet />
    `,
    styles: `
        :host {
            display: contents;
        }
        p {
            display: flex;
            align-items: center;
            justify-content: center;
            gap: var(--zb-space-3);
            margin: auto;
            padding: var(--zb-space-6) var(--zb-space-4);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiLate extends languageSupport implements OnInit, OnChanges {
    @Input({ required: true }) load!: () => Promise<Type<unknown>>;
    /** The screen takes of them what it knows. */
    @Input() inputs: Readonly<Record<string, unknown>> = {};
    /** What to do at the screen's events, by their names. */
    @Input() outputs: Readonly<Record<string, (event: never) => unknown>> = {};
    /** Nobody waits for it. */
    @Input({ transform: booleanAttribute }) quiet = false;

    @Output() readonly onReady = new EventEmitter<void>();

    private readonly _outlet = viewChild.required('outlet', { read: ViewContainerRef });
    private _screen: ComponentRef<unknown> | null = null;
    protected readonly isLate = signal(false);
    /**
     * Only picks the words of the notice; without `isLate` nothing is seen of it.
     */
    protected readonly isLost = signal(false);
    private _gone = false;

    ngOnInit(): void {
        void this._open();
    }

    ngOnChanges(): void {
        this._bind();
    }

    override OnDestroy(): void {
        super.OnDestroy();
        // The load goes on after the place is gone; this flag keeps `_open` from creating a screen
        // in a destroyed view.
        this._gone = true;
    }

    private async _open(): Promise<void> {
        const waiting = this.Later(LATE_MS, () => this.isLate.set(!this.quiet));
        const losing = this.Later(LOST_MS, () => this.isLost.set(true));
        const type = await insist(this.load);
        // Without this a screen that loads in 100 ms would still get the notice at 500 ms.
        waiting.unsubscribe();
        losing.unsubscribe();
        this.isLate.set(false);
        if (this._gone) return;
        this._screen = this._outlet().createComponent(type);
        // Comes before the screen's first change detection, so its ngOnInit already finds the
        // inputs.
        this._bind();
        const instance = this._screen.instance as Record<string, Observable<never> | undefined>;
        for (const { propName, templateName } of reflectComponentType(type)!.outputs) {
            // The field goes by `propName`, the parent's handler by the public `templateName`;
            // with an alias the two differ. The handler is looked up at each event, so a new
            // `outputs` object needs no new subscription.
            instance[propName]?.subscribe(event => this.outputs[templateName]?.(event));
        }
        this.onReady.emit();
    }

    private _bind(): void {
        if (!this._screen) return;
        for (const { templateName } of reflectComponentType(this._screen.componentType)!.inputs) {
            // An input missing from `inputs` keeps the screen's own default, while one given as
            // undefined is set.
            if (templateName in this.inputs) this._screen.setInput(templateName, this.inputs[templateName]);
        }
    }
}
