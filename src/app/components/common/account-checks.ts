import { AbstractControl, FormGroup, ValidationErrors } from '@angular/forms';

export const PASSWORD_LENGTH = 8;

/** Checks two fields of one form: `confirm` must repeat `password`. Its other errors show again once it does. */
export function checkConfirmation(group: AbstractControl): null {
    const { password, confirm } = (group as FormGroup).controls;
    const isRepeated = password.value === confirm.value;
    confirm.setErrors(isRepeated ? (confirm.validator?.(confirm) ?? null) : { nomatch: true });
    return null;
}

/**
 * The error of an e-mail address that an account has already. Nothing is known of an address that the server could not
 * be asked about: it decides when the form is sent.
 */
export async function checkAvailable(answer: Promise<boolean | null>): Promise<ValidationErrors | null> {
    return (await answer) === false ? { available: true } : null;
}
