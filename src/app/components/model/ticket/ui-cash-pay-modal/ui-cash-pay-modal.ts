/*
 * Compares the cash typed in with the sum of the tickets' prices and closes with the amount handed
 * over. The typed value is a signal from which the paid sum is computed; change, answer text and
 * permission to accept are getters on top of it. They read the ticket prices anew each time, so an
 * order that grows while the dialog is open is reckoned with.
 */
import { ChangeDetectionStrategy, Component, Input, OnInit, computed, effect, inject, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { announceService } from '../../../../modules/common/announce-service';
import { DialogScreen } from '../../../../modules/common/dialog-screen';
import { priceParts, sumCents, toCents } from '../../../../modules/model/values/price-parts';
import type { Ticket } from '../../../../modules/model/ticket';
import { UiInput } from '../../../common/ui-input/ui-input';
import { FieldValue } from '../../../common/ui-keyboard/entry-text';
import { UiKeypad } from '../../../common/ui-keypad/ui-keypad';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';

/** Asks how much was handed over, and says what to give back. Nothing typed means that nobody keeps count. */
@Component({
    selector: 'ui-modal-cashpay',
    imports: [FormsModule, UiInput, UiKeypad, UiTitleBar],
    templateUrl: './ui-cash-pay-modal.html',
    styleUrl: './ui-cash-pay-modal.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCashPayModal extends DialogScreen<{ amount: number | null }> implements OnInit {
    @Input() tickets: readonly Ticket[] = [];

    protected readonly notes = [50, 20, 10, 5];
    protected readonly AmountPaid = signal<FieldValue>(null);
    /**
     * An empty field, zero and text that is no number all become null, which counts as nothing
     * typed.
     */
    private readonly _paid = computed(() => Number(this.AmountPaid()) || null);

    constructor() {
        super();
        const announcer = inject(announceService);
        effect(() => {
            // Stays silent while nothing is typed; otherwise the answer is spoken whenever the
            // paid sum changes.
            if (this._paid() !== null) announcer.Say(this.result);
        });
    }

    /** A guest who asks to pay in cash may have said with how much. */
    ngOnInit(): void {
        for (const ticket of this.tickets) this.Follow(ticket.OnRefresh);
        // Only tickets with status PP count with what was given; the sum fills the field before
        // anybody types.
        const announced = sumCents(this.tickets, ({ status, given }) => (status === 'PP' ? given : null));
        if (announced > 0) this.AmountPaid.set(announced.toFixed(2));
    }

    protected get AmountToPay(): number {
        return sumCents(this.tickets, ({ price }) => price);
    }

    protected get title(): string {
        return this.tr('@ticket_paycash_title', [this.AmountToPay.toFixed(2), this.tr('@currency')]);
    }

    /** Below zero while something is missing; null when nothing was typed. */
    protected get AmountReturn(): number | null {
        const paid = this._paid();
        // Subtraction leaves crumbs (5 - 4.2 is 0.7999999999999998), so the difference goes
        // through toCents before it is compared with zero.
        return paid === null ? null : toCents(paid - this.AmountToPay);
    }

    protected get CanAccept(): boolean {
        // Null counts as zero here: payment can be accepted without typing anything.
        return (this.AmountReturn ?? 0) >= 0;
    }

    protected get result(): string {
        const { AmountReturn } = this;
        if (AmountReturn === null) return this.tr('@ticket_paycash_accept');
        if (AmountReturn === 0) return this.tr('@ticket_paycash_no_return');
        return this._trAmount(AmountReturn < 0 ? '@ticket_paycash_missing' : '@ticket_paycash_return', AmountReturn);
    }

    protected OnCash(note: number): void {
        // Replaces what was typed instead of adding to it: two taps on 20 stay 20.00.
        this.AmountPaid.set(note.toFixed(2));
    }

    protected AcceptModal(): void {
        // The amount is null when nothing was typed, which differs from a dialog that was called
        // off.
        this.Close({ amount: this._paid() });
    }

    private _trAmount(text: string, amount: number): string {
        return this.tr(text, [priceParts(amount).Str, this.tr('@currency')]);
    }
}
