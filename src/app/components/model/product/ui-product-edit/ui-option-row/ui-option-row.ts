import {
    AfterViewInit,
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    Output,
    ViewChild,
    signal,
} from '@angular/core';
import { languageSupport } from '../../../../../modules/common/language-support';
import type { ProductOption } from '../../../../../modules/model/product-option';
import { DragHandle } from '../../../../common/drag-handle';
import { IonIcon } from '../../../../common/staff-icons';
import { FieldValue } from '../../../../common/ui-keyboard/entry-text';
import { KbInput } from '../../../../common/ui-keyboard/kb-input';
import { UiTextarea } from '../../../../common/ui-textarea/ui-textarea';

/** One option in the editor: its name, what it adds or takes off, its description, and whether it stays. */
@Component({
    selector: 'ui-option-row',
    imports: [DragHandle, IonIcon, KbInput, UiTextarea],
    templateUrl: './ui-option-row.html',
    styleUrl: './ui-option-row.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiOptionRow extends languageSupport implements AfterViewInit {
    @Input({ required: true }) option!: ProductOption;
    /** It was added a moment ago, and its name is typed next. */
    @Input() fresh = false;

    @Output() readonly onChange = new EventEmitter<void>();
    @Output() readonly onMove = new EventEmitter<number>();

    @ViewChild('name') private readonly _name!: KbInput;
    protected readonly edit = signal(false);
    /** It is a discount. An amount of nothing has no sign to keep it in. */
    protected readonly negate = signal(false);
    private _before: string | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.option,
            option => option.OnRefresh,
            option => option.price && this.negate.set(option.price < 0),
        );
    }

    ngAfterViewInit(): void {
        if (this.fresh) this._name.SetFocus();
    }

    protected get amount(): string {
        return Math.abs(this.option.price ?? 0).toFixed(2);
    }

    protected get title(): string {
        return this.option.name || this.tr('@place_product_new_option_name');
    }

    protected OnName(name: FieldValue): void {
        if ((name || null) === this.option.name) return;
        this.option.name = name ? String(name) : null;
        this.onChange.emit();
    }

    protected OnPrice(value: FieldValue): void {
        const price = Number(value ?? 0) * (this.negate() ? -1 : 1);
        if (price === (this.option.price ?? 0)) return;
        this.option.price = price;
        this.onChange.emit();
    }

    OnNegatePrice(): void {
        this.negate.update(negate => !negate);
        this.OnPrice(this.amount);
    }

    OnOptionCheck(): void {
        this.option.active = !this.option.active;
        this.onChange.emit();
    }

    OnAddOptionDescription(): void {
        this._before = this.option.description;
        this.edit.set(true);
    }

    /** Taken over as it is typed: whoever saves the product at once loses nothing. */
    protected OnDescription(text: FieldValue): void {
        const description = text ? String(text) : null;
        if (description === this.option.description) return;
        this.option.description = description;
        this.onChange.emit();
    }

    OnAcceptOptionDescription(): void {
        this.edit.set(false);
    }

    OnCancelOptionDescription(): void {
        this.edit.set(false);
        this.OnDescription(this._before);
    }
}
