import { ChangeDetectionStrategy, Component, computed, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { DialogScreen } from '../../../../modules/common/dialog-screen';
import { FieldValue } from '../../../common/ui-keyboard/entry-text';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiKeypad } from '../../../common/ui-keypad/ui-keypad';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';

const MOST = 98;

/** Asks how many units of a product come onto an order. */
@Component({
    selector: 'ui-modal-cartcount',
    imports: [FormsModule, UiInput, UiKeypad, UiTitleBar],
    templateUrl: './ui-amount-modal.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAmountModal extends DialogScreen<{ amount: number }> {
    protected readonly Amount = signal<FieldValue>(null);
    /** Only whole units can be ordered. */
    protected readonly CanAccept = computed(() => {
        const amount = Number(this.Amount());
        return Number.isInteger(amount) && amount > 0 && amount <= MOST;
    });

    protected AcceptModal(): void {
        this.Close({ amount: Number(this.Amount()) });
    }
}
