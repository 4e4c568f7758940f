/**
 * The parameters of an address as the applications write them: escaped once or not at all, a "+" standing for itself.
 * The last of a repeated name counts, and "null" is how a missing value is written.
 */
export function readQuery(url: string): Partial<Record<string, string>> {
    const query: Partial<Record<string, string>> = Object.create(null);
    for (const [name, text] of parameters(url)) {
        if (text === 'null') delete query[name];
        else query[name] = text;
    }
    return query;
}

/**
 * Applications name their session first: what somebody typed into a later value cannot make them somebody else. While
 * none runs they write "null" there, and the maintenance page then names the one that the device remembers.
 */
export function askingSession(url: string): string | undefined {
    return parameters(url).find(([name, text]) => name === 'session' && text !== 'null')?.[1];
}

function parameters(url: string): [name: string, text: string][] {
    const start = url.indexOf('?');
    if (start < 0) return [];
    const parts = url.slice(start + 1).split('&');
    return parts.flatMap(part => {
        const [name, ...value] = part.split('=');
        return name ? [[unescapeOnce(name), unescapeOnce(value.join('='))]] : [];
    });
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
