/** The contents of the blocks of a kind in a PEM file. */
export function pemBlocks(pem: string, kind: string): string[] {
    const block = new RegExp(`-----BEGIN ${kind}-----([A-Za-z0-9+/=\\s]+)-----END ${kind}-----`, 'g');
    return [...pem.matchAll(block)].map(([, content]) => content.replace(/\s/g, ''));
}

/**
 * From when until when a certificate holds. Its two times stand side by side, which says where they are without reading all of
 * it: that takes a library which loads only when something is signed.
 */
export function validity(certificate: string): { since: Date; until: Date } | null {
    const time = '(?:\x17\x0d(\\d{12})|\x18\x0f(\\d{14}))Z';
    const found = new RegExp(time + time).exec(atob(certificate));
    if (!found) return null;
    const [since, until] = [found[1] ?? found[2], found[3] ?? found[4]].map(timeOf);
    return { since, until };
}

/** Of "20270102101500", or of "270102101500", whose year lies between 1950 and 2049. */
function timeOf(digits: string): Date {
    const full = digits.length === 14 ? digits : (digits < '50' ? '20' : '19') + digits;
    const [year, month, ...rest] = [full.slice(0, 4), ...full.slice(4).match(/../g)!].map(Number);
    return new Date(Date.UTC(year, month - 1, ...rest));
}
