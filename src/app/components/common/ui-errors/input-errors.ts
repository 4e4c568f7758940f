import {
    ChangeDetectionStrategy,
    ChangeDetectorRef,
    Component,
    Input,
    OnChanges,
    OnDestroy,
    booleanAttribute,
    inject,
} from '@angular/core';
import { AbstractControl } from '@angular/forms';
import { Subscription } from 'rxjs';

/** The messages of a form control's errors, at one place under its field. */
@Component({
    selector: 'input-errors',
    templateUrl: './input-errors.html',
    styleUrl: './input-errors.css',
    host: { '[class.centered]': 'centered' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class InputErrors implements OnChanges, OnDestroy {
    @Input() modelnfo: AbstractControl | null = null;
    @Input() errornfo: Record<string, string> | null = null;
    @Input({ transform: booleanAttribute }) centered = false;

    private readonly _changes = inject(ChangeDetectorRef);
    private _followed: Subscription | undefined;
    protected _keys: string[] = [];

    get shown(): boolean {
        return isWrong(this.modelnfo);
    }

    ngOnChanges(): void {
        this._keys = Object.keys(this.errornfo ?? {});
        this._followed?.unsubscribe();
        this._followed = this.modelnfo?.events.subscribe(() => this._changes.markForCheck());
    }

    ngOnDestroy(): void {
        this._followed?.unsubscribe();
    }
}

/** A control whose error a person should see: nobody is blamed for a field not yet used. */
export function isWrong(control: AbstractControl | null): boolean {
    return !!control && control.invalid && (control.dirty || control.touched);
}
