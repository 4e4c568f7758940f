/** The keys of a row by their position: a character, or the name of a control key. */
export type KeyRow = Readonly<Record<string, string>>;

export const BREAK = 'BR';
export const RETURN = 'RT';
export const BACKSPACE = 'BK';

const FILES: Readonly<Record<string, string>> = {
    en: 'english',
    es: 'spanish',
    fr: 'french',
    de: 'german',
    hu: 'hungarian',
    rs: 'russian',
    tk: 'turkish',
};

export function letterFile(language: string): string | null {
    return FILES[language] ? `assets/scripts/kioskboard/kioskboard-keys-${FILES[language]}.json` : null;
}

function row(...keys: string[]): KeyRow {
    return Object.fromEntries(keys.map((key, at) => [at, key]));
}

export function withBreak(rows: readonly KeyRow[]): KeyRow[] {
    const last = rows[rows.length - 1] ?? {};
    const next = Math.max(-1, ...Object.keys(last).map(Number)) + 1;
    return [...rows.slice(0, -1), { ...last, [next]: BREAK }];
}

export const DIGITS = row(...'1234567890');

export const SIGNS = [row(..."!'^#+$%&/="), row(...'{}()[]*¿?|'), row(...'@-_€~<>,;ç'), row(...'`´.:$', BREAK)];

const PAD = [row(...'789'), row(...'456'), row(...'123')];

export const PRICE_PAD = [...PAD, row('0', RETURN, BACKSPACE)];

/** Money that may also be taken out. */
export const SIGNED_PAD = [...PAD, row('0', '-', RETURN, BACKSPACE)];

/** Amounts are typed as cents; a number needs its separator. */
export const NUMBER_PAD = [...PAD, row('0', ',', RETURN, BACKSPACE)];
