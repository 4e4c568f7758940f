const names = new Map<string, string>();

/** Random identifiers, and stable keys made of names. */
export class GenericUtils {
    /** A random identifier of version 4. Built by hand: pages without https lack `crypto.randomUUID`. */
    static uuidv4(): string {
        const bytes = crypto.getRandomValues(new Uint8Array(16));
        bytes[6] = (bytes[6] & 0x0f) | 0x40;
        bytes[8] = (bytes[8] & 0x3f) | 0x80;
        const digits = Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('');
        return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
    }

    /** The name without accents, in lower case and with "_" for blanks. Lists ask at every redraw, so it is kept. */
    static Normalize(text: string | null | undefined): string | null {
        if (!text) return null;
        let known = names.get(text);
        if (known === undefined) {
            known = text
                .normalize('NFD')
                .replace(/[\u0300-\u036f]/g, '')
                .toLowerCase()
                .replace(/\s/g, '_');
            names.set(text, known);
        }
        return known;
    }
}
