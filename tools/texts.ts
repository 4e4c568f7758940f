/** One text of a translation table. */
export interface Text {
    id: string;
    tr: string;
    args?: string[];
}

/** The texts of one language by their keys. */
export type Texts = ReadonlyMap<string, Text>;

/** The texts of each language. */
export type Languages = ReadonlyMap<string, Texts>;

export interface Source {
    path: string;
    code: string;
}

/** What may follow a key's beginning where the code puts the key together. Other beginnings need one text at least. */
export type Endings = Readonly<Record<string, readonly string[]>>;

// A key in quotes, or its beginning before a value that a template puts in.
const KEY = /(['"`])(@[a-z][a-z0-9_]*)(\1|\$\{)/g;
const CALL = /\btr\(\s*(['"`])(@[a-z][a-z0-9_]*)\1\s*(,\s*\[|,|\))/g;

const placeholders = (text: Text) => [...text.tr.matchAll(/\{\{(\w+)\}\}/g)].map(([, name]) => name);

/** The number of values of an array literal that begins at `from`, or none when it holds a spread. */
export function countValues(code: string, from: number): number | null {
    let depth = 0;
    let values = 0;
    let filled = false;
    let quote = '';
    for (let at = from; at < code.length; at++) {
        const sign = code[at];
        if (quote) {
            if (sign === '\\') at++;
            else if (sign === quote) quote = '';
            continue;
        }
        if (depth === 0 && sign === ']') return values + (filled ? 1 : 0);
        if (depth === 0 && code.startsWith('...', at)) return null;
        if (/\S/.test(sign)) filled = true;
        if (`'"\``.includes(sign)) quote = sign;
        else if ('([{'.includes(sign)) depth++;
        else if (')]}'.includes(sign)) depth--;
        else if (sign === ',' && depth === 0) {
            values++;
            filled = false;
        }
    }
    return null;
}

function problemsOfTables(languages: Languages): string[] {
    const problems: string[] = [];
    const [[, first]] = languages;
    for (const [language, texts] of languages) {
        for (const [id, text] of texts) {
            if (!placeholders(text).every(name => text.args?.includes(name)))
                problems.push(`${id}: a placeholder in '${language}' is missing from its args`);
            // The values are given by place, so the order counts as well.
            const other = first.get(id);
            if (other && other.args?.join() !== text.args?.join())
                problems.push(`${id}: its args differ between the languages`);
        }
    }
    return problems;
}

/** Keys that the code uses and that have no text in one of the languages. */
function missingTexts({ path, code }: Source, languages: Languages, endings: Endings): string[] {
    const problems: string[] = [];
    for (const [language, texts] of languages) {
        const need = (key: string) => {
            if (!texts.has(key)) problems.push(`${path}: ${key} has no text in '${language}'`);
        };
        for (const [, , key, end] of code.matchAll(KEY)) {
            if (end !== '${' && !key.endsWith('_')) need(key);
            else if (endings[key]) endings[key].forEach(ending => need(key + ending));
            else if (![...texts.keys()].some(id => id.startsWith(key)))
                problems.push(`${path}: no text in '${language}' begins with ${key}`);
        }
    }
    return problems;
}

/** Calls whose number of values is not that of the text's placeholders. */
function wrongCalls({ path, code }: Source, languages: Languages): string[] {
    const [[, texts]] = languages;
    const problems: string[] = [];
    for (const call of code.matchAll(CALL)) {
        const [whole, , key, next] = call;
        const wanted = texts.get(key)?.args?.length ?? 0;
        const given = next === ')' ? 0 : next === ',' ? null : countValues(code, call.index + whole.length);
        if (texts.has(key) && given !== null && given !== wanted)
            problems.push(`${path}: ${key} takes ${wanted} values and gets ${given}`);
    }
    return problems;
}

/** Everything that would leave a person with a key or a placeholder instead of a text. */
export function problemsOfTexts(sources: readonly Source[], languages: Languages, endings: Endings): string[] {
    const used = sources.flatMap(source => [
        ...missingTexts(source, languages, endings),
        ...wrongCalls(source, languages),
    ]);
    return [...new Set([...problemsOfTables(languages), ...used])];
}
