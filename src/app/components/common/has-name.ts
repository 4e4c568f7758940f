import type { AbstractControl, ValidationErrors } from '@angular/forms';

/** A name of blanks alone is none: nobody could read it on a button, a slip or an invoice. */
export const hasName = ({ value }: AbstractControl<string | null>): ValidationErrors | null =>
    value?.trim() ? null : { required: true };
