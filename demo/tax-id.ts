import type { Random } from './random';

/** The letter that closes the tax id of a person with these eight digits. */
export function personLetter(digits: string): string {
    return 'TRWAGMYFPDXBNJZSQVHLCKE'[Number(digits) % 23];
}

/** The digit that closes the tax id of a company with these seven digits. */
export function companyDigit(digits: string): string {
    const sum = Array.from(digits, Number).reduce((total, digit, index) => {
        const doubled = 2 * digit;
        return total + (index % 2 === 0 ? Math.floor(doubled / 10) + (doubled % 10) : digit);
    }, 0);
    return String((10 - (sum % 10)) % 10);
}

export function personTaxId(random: Random): string {
    const digits = random.digits(8);
    return digits + personLetter(digits);
}

export function companyTaxId(random: Random, kind: 'A' | 'B' | 'G' = 'B'): string {
    const digits = random.digits(7);
    return kind + digits + companyDigit(digits);
}
