/*
 * Draws a password field and its repetition inside a form that already exists. `kind` picks one of
 * the fixed pairs in `FORMS`, while the controls come from the form around the component, which
 * creates none itself. Its own state is one flag for each field.
 */
import { ChangeDetectionStrategy, Component, Input, inject, signal } from '@angular/core';
import { ControlContainer, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { languageSupport } from '../../../modules/common/language-support';
import { PASSWORD_LENGTH } from '../account-checks';
import { UiEye } from '../ui-eye/ui-eye';
import { UiInput } from '../ui-input/ui-input';

/** A field as its form has it; `fill` is what a password manager may write into it. */
const field = (name: 'password' | 'confirm', id: string, title: string, hint: string, fill: string) => {
    // `staff` and `customer` differ only in `fill`; `change` has ids and texts of its own.
    return { name, id, title, hint, fill };
};

// prettier-ignore
const FORMS = {
    staff: [
        field('password', 'register-password1-text', '@register_password', '@register_passsword_placeholder', 'current-password'),
        field('confirm', 'register-password2-text', '@register_confirm', '@register_confirm_placeholder', 'new-password'),
    ],
    customer: [
        field('password', 'register-password1-text', '@register_password', '@register_passsword_placeholder', 'do-not-autofill'),
        field('confirm', 'register-password2-text', '@register_confirm', '@register_confirm_placeholder', 'do-not-autofill'),
    ],
    change: [
        field('password', 'user-edit-updated-password1', '@user_password_enter_password', '@user_password_enter_password_ph', 'new-password'),
        field('confirm', 'user-edit-updated-password2', '@user_password_enter_confirm', '@user_password_enter_confirm_ph', 'new-password'),
    ],
};

/** A new password and its repetition: the controls `password` and `confirm` of the form around them. */
@Component({
    selector: 'ui-new-password',
    imports: [ReactiveFormsModule, UiEye, UiInput],
    templateUrl: './ui-new-password.html',
    styles: ':host { display: contents; }',
    viewProviders: [{ provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) }],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiNewPassword extends languageSupport {
    /** Staff register, a customer does, or an account gets another password. */
    @Input({ required: true }) kind!: keyof typeof FORMS;

    /**
     * The component's own view provider hands on the container of the parent. `skipSelf` there
     * makes the search start above this component; otherwise the provider would find itself.
     */
    private readonly _around = inject(ControlContainer);
    protected readonly minlength = PASSWORD_LENGTH;
    /**
     * Has the same two keys as the `name` of a field, so each field finds its own signal and one
     * can change without the other.
     */
    protected readonly shown = { password: signal(false), confirm: signal(false) };

    protected get fields() {
        return FORMS[this.kind];
    }

    protected get form(): FormGroup {
        // Read at each call, as the directive around may not have its group yet when this
        // component is constructed. The cast requires that the container is a group.
        return this._around.control as FormGroup;
    }
}
