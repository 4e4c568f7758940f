/** A Spanish tax identifier as the tax offices write it, with nine signs: people leave out the zeros of an identity card. */
export function officialTaxId(taxid: string | null | undefined): string {
    const signs = (taxid ?? '').toUpperCase().replace(/[^A-Z0-9]/g, '');
    return /^\d+[A-Z]$/.test(signs) ? signs.padStart(9, '0') : signs;
}
