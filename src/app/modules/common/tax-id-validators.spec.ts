/*
 * Checks the cleaning of typed tax identifiers and which of them pass, with separate tables for
 * persons, companies and refusals.
 */
import { expect, it } from 'vitest';
import { TaxIdValidators } from './tax-id-validators';

it('keeps only letters and digits of what was typed', () => {
    expect(TaxIdValidators.ToTaxId(' 123-p ?!')).toBe('123P');
    expect(TaxIdValidators.ToTaxId('--')).toBe('');
    expect(TaxIdValidators.ToTaxId(undefined)).toBeUndefined();
});

// The letter follows from the number modulo 23: 123 leaves 8, and index 8 of the letters is P.
it.each(['123P', '123 P', '123P ', '00000000T', 'X1234567L', 'Y1234567X', 'Z1234567R'])(
    'accepts the person %j',
    taxid => expect(TaxIdValidators.ValidateTaxId(taxid)).toBe(true),
);

// The digits 1234567 sum to 26, so the control is 4, or D as a letter; after N both pass, after B
// only the digit.
it.each(['B12345674', 'b-1234567-4', 'N1234567D', 'N12345674', 'G12345674', 'G1234567D', 'N00000000'])(
    'accepts the company %j',
    taxid => expect(TaxIdValidators.ValidateTaxId(taxid)).toBe(true),
);

it.each([
    ['nothing', ''],
    ['only signs', '--'],
    ['a letter without a number', 'T'],
    ['a wrong letter', '123T'],
    ['a number that is too long', '123456789012D'],
    ['a wrong digit', 'B12345675'],
    ['a letter where the digit is due', 'B1234567D'],
    ['nine digits, such as a telephone number', '100000018'],
    ['a foreigner with a wrong letter', 'X1234567A'],
])('refuses %s', (_case, taxid) => expect(TaxIdValidators.ValidateTaxId(taxid)).toBe(false));
