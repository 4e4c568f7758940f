const DNI_LETTERS = 'TRWAGMYFPDXBNJZSQVHLCKE';
const CIF_LETTERS = 'JABCDEFGHI';

/** The control digit of a company's seven middle digits. */
function cifControl(digits: string): number {
    let sum = 0;
    for (let at = 0; at < digits.length; at++) {
        const digit = Number(digits[at]);
        const twice = 2 * digit;
        sum += at % 2 === 1 ? digit : Math.floor(twice / 10) + (twice % 10);
    }
    return (10 - (sum % 10)) % 10;
}

/** Spanish tax identifiers: DNI of a person, NIE of a foreigner, CIF of a company. */
export class TaxIdValidators {
    /** What was typed, in capitals and without anything that is neither letter nor digit. */
    static ToTaxId(text: string): string;
    static ToTaxId(text: string | null | undefined): string | null | undefined;
    static ToTaxId(text: string | null | undefined): string | null | undefined {
        return text ? text.toUpperCase().replace(/[^A-Z0-9]/g, '') : text;
    }

    static ValidateTaxId(text: string | null | undefined): boolean {
        const taxid = TaxIdValidators.ToTaxId(text);
        return !!taxid && (TaxIdValidators._ValidateDNI(taxid) || TaxIdValidators._ValidateCIF(taxid));
    }

    private static _ValidateDNI(taxid: string): boolean {
        const [, body, control] = /^(\d{1,8})([A-Z])$/.exec(taxid) ?? [];
        return body !== undefined && control === DNI_LETTERS[Number(body) % 23];
    }

    private static _ValidateCIF(taxid: string): boolean {
        if (taxid.length !== 9) return false;
        const foreign = 'XYZ'.indexOf(taxid[0]);
        if (foreign >= 0) return TaxIdValidators._ValidateDNI(`${foreign}${taxid.slice(1)}`);

        const [, letter, digits, last] = /^([A-Z])(\d{7})([A-Z0-9])$/.exec(taxid) ?? [];
        if (letter === undefined) return false;
        const control = cifControl(digits);
        // The digit is accepted after every letter: older documents carry it also where a letter is due.
        return last === String(control) || (!'ABEH'.includes(letter) && last === CIF_LETTERS[control]);
    }
}
