/*
 * Shows the fields of an account form together with the outcome of a check that is made outside
 * this class. The outcome arrives as criteria, and two getters derive from it either a verdict
 * with its colour, icon and text or the unchecked state. The form itself belongs to the parent and
 * is only followed here for its events.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { languageSupport } from '../../../../../modules/common/language-support';
import { IonIcon } from '../../../../common/staff-icons';
import { UiInput } from '../../../../common/ui-input/ui-input';
import type { PaypalCriteria } from './paypal-check';

interface Verdict {
    readonly state: string;
    readonly icon: string;
    /** The part of its texts' names. */
    readonly text: string;
}

/**
 * Partial, because RESET and ERROR have no entry: for them the verdict is null and isUnchecked is
 * true instead.
 */
const VERDICTS: Partial<Record<PaypalCriteria, Verdict>> = {
    FAIL: { state: 'danger', icon: 'close-circle-outline', text: 'error' },
    WAIT: { state: 'free', icon: '', text: 'waiting' },
    NAME: { state: 'ready', icon: 'checkmark-circle-outline', text: 'success' },
    NONE: { state: 'calling', icon: 'information-circle-outline', text: 'warning' },
};

/** The account that guests' payments go to, and whether it exists. */
@Component({
    selector: 'ui-paypal-account',
    imports: [IonIcon, ReactiveFormsModule, UiInput],
    templateUrl: './ui-paypal-account.html',
    styleUrl: './file-row.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPaypalAccount extends languageSupport {
    @Input({ required: true }) form!: FormGroup;
    @Input({ required: true }) criteria!: PaypalCriteria;

    /**
     * Carries no value; the result of a check comes back through criteria.
     */
    @Output() readonly onCheck = new EventEmitter<void>();

    constructor() {
        super();
        this.FollowHeld(
            () => this.form,
            form => form.events,
        );
    }

    protected readonly fields = [
        { key: 'email', type: 'email' },
        { key: 'firstname', type: '' },
        { key: 'lastname', type: '' },
    ];

    /** Nobody knows about the account that was typed. */
    protected get isUnchecked(): boolean {
        // ERROR differs from FAIL: a check that broke down says nothing about the account, while
        // FAIL has a verdict of its own.
        return this.criteria === 'RESET' || this.criteria === 'ERROR';
    }

    protected get verdict(): Verdict | null {
        return VERDICTS[this.criteria] ?? null;
    }
}
