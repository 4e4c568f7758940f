/*
 * Lets the user tick options, narrows them by a search, and answers with what is ticked. The
 * answer comes from `_chosen`, while the `isChecked` marks sit on the option objects and `Tap`
 * keeps both in step. The search touches only `_shown`, so a ticked option stays chosen while it
 * is hidden.
 */
import { ChangeDetectionStrategy, Component, Input, OnInit, inject, signal } from '@angular/core';
import { DialogScreen } from '../../../modules/common/dialog-screen';
import { GenericUtils } from '../../../modules/common/generic-utils';
import { viewService } from '../../../modules/view-service';
import { IonIcon } from '../icons';
import { UiSearch } from '../ui-search/ui-search';
import { UiTitleBar } from '../ui-title-bar/ui-title-bar';
import { PickerOption, PickerValue, chosenValue } from './picker-option';

/** The list of a picker, with a search. */
@Component({
    selector: 'ui-modal-picker',
    imports: [IonIcon, UiSearch, UiTitleBar],
    templateUrl: './ui-modal-picker.html',
    styleUrl: './ui-modal-picker.css',
    host: { '[attr.title]': 'null' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiModalPicker extends DialogScreen<PickerValue | null> implements OnInit {
    @Input() title = '';
    @Input() multiple = false;
    @Input() options: PickerOption[] = [];
    @Input() value: PickerValue | null = null;
    /** Hears of every tap: whoever leaves without the close button means what is ticked as well. */
    @Input() onTick: (value: PickerValue | null) => void = () => undefined;

    protected readonly _view = inject(viewService);
    protected readonly _shown = signal<readonly PickerOption[]>([]);
    /** In the order of the taps. */
    private _chosen: PickerOption[] = [];

    ngOnInit(): void {
        // A single value is put into a list, so that both modes use the same `includes`. It
        // compares by identity: a value that is an object must be the same instance as in the
        // option.
        const values = this.multiple ? (this.value?.value as unknown[] | undefined) : [this.value?.value];
        for (const option of this.options) {
            // Written for each option, false as well, since the objects belong to the caller and
            // may carry marks of an earlier opening. Without the test of `this.value`, an option
            // that has no value would be ticked when nothing is held.
            option.isChecked = !!this.value && !!values?.includes(option.value);
        }
        const checked = this.options.filter(({ isChecked }) => isChecked);
        this._chosen = this.multiple ? checked : checked.slice(-1);
        this._shown.set(this.options);
    }

    Search(text: string): void {
        const sought = text.toLowerCase();
        // An empty text is contained in any other, so clearing the search brings the whole list
        // back.
        this._shown.set(this.options.filter(option => option.text.toLowerCase().includes(sought)));
    }

    Tap(option: PickerOption): void {
        const others = this._chosen.filter(chosen => chosen !== option);
        // Equal lengths mean that the option was not ticked, so this tap ticks it. With Cava
        // ticked, a tap on Café leaves `others` at one entry, as before; a tap on Cava leaves none
        // and unticks it.
        const chosen = others.length === this._chosen.length;
        // `splice(0)` empties `others` and returns what it held, so a single choice loses its
        // predecessor both in the answer and on the screen.
        if (!this.multiple) others.splice(0).forEach(other => (other.isChecked = false));
        this._chosen = chosen ? [...others, option] : others;
        option.isChecked = chosen;
        this.onTick(this._Value());
    }

    Accept(): void {
        this.Close(this._Value());
    }

    protected Name({ html, text }: PickerOption): string {
        // `Café` gives `picker-cafe-option`; options with markup all share one name.
        return html ? 'picker-html-option' : `picker-${GenericUtils.Normalize(text)}-option`;
    }

    private _Value(): PickerValue | null {
        return chosenValue(this._chosen, this.multiple);
    }
}
