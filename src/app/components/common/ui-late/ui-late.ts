import {
    ChangeDetectionStrategy,
    Component,
    ComponentRef,
    EventEmitter,
    Input,
    OnChanges,
    OnDestroy,
    OnInit,
    Output,
    Type,
    ViewContainerRef,
    reflectComponentType,
    viewChild,
} from '@angular/core';
import { Observable } from 'rxjs';
import { insist } from '../../../modules/common/insist';

/** The place of a screen whose code loads when the place is first shown. */
@Component({
    selector: 'ui-late',
    template: '<ng-container #outlet />',
    styles: ':host { display: contents; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiLate implements OnInit, OnChanges, OnDestroy {
    @Input({ required: true }) load!: () => Promise<Type<unknown>>;
    /** The screen takes of them what it knows. */
    @Input() inputs: Readonly<Record<string, unknown>> = {};
    /** What to do at the screen's events, by their names. */
    @Input() outputs: Readonly<Record<string, (event: never) => unknown>> = {};

    @Output() readonly onReady = new EventEmitter<void>();

    private readonly _outlet = viewChild.required('outlet', { read: ViewContainerRef });
    private _screen: ComponentRef<unknown> | null = null;
    private _gone = false;

    ngOnInit(): void {
        void this._open();
    }

    ngOnChanges(): void {
        this._bind();
    }

    ngOnDestroy(): void {
        this._gone = true;
    }

    private async _open(): Promise<void> {
        const type = await insist(this.load);
        if (this._gone) return;
        this._screen = this._outlet().createComponent(type);
        this._bind();
        const instance = this._screen.instance as Record<string, Observable<never> | undefined>;
        for (const { propName, templateName } of reflectComponentType(type)!.outputs) {
            instance[propName]?.subscribe(event => this.outputs[templateName]?.(event));
        }
        this.onReady.emit();
    }

    private _bind(): void {
        if (!this._screen) return;
        for (const { templateName } of reflectComponentType(this._screen.componentType)!.inputs) {
            if (templateName in this.inputs) this._screen.setInput(templateName, this.inputs[templateName]);
        }
    }
}
