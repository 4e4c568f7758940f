/**
 * The parameters of an address as the applications write them: escaped once or not at all, a "+" standing for itself.
 * The last of a repeated name counts, and "null" is how a missing value is written.
 */
export function readQuery(url: string): Partial<Record<string, string>> {
    const query: Partial<Record<string, string>> = Object.create(null);
    const start = url.indexOf('?');
    if (start < 0) return query;
    for (const part of url.slice(start + 1).split('&')) {
        const [name, ...value] = part.split('=');
        if (!name) continue;
        const text = unescapeOnce(value.join('='));
        if (text === 'null') delete query[unescapeOnce(name)];
        else query[unescapeOnce(name)] = text;
    }
    return query;
}

function unescapeOnce(text: string): string {
    return text.replace(/(%[0-9a-f]{2})+/gi, run => {
        try {
            return decodeURIComponent(run);
        } catch {
            return run;
        }
    });
}
