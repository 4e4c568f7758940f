import { uuidv4 } from '@wire/uuid';

const names = new Map<string, string>();

/** Random identifiers, and stable keys made of names. */
export class GenericUtils {
    static readonly uuidv4 = uuidv4;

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
