import { toBase64 } from '../../../../../modules/model/values/base64';

/** A file of the venue: stored at an address, or chosen and not stored yet. */
export interface VenueFile {
    readonly url: string | null;
    readonly base64: string | null;
}

/** The server takes so much in one request with room for what else is sent. */
const LARGEST = 10 * 1024 * 1024;

/**
 * Reads the file that a person has chosen. Answers null without one, and the name of a text that says why it can't be
 * taken.
 */
export async function chosenFile(event: Event, begins: string): Promise<VenueFile | string | null> {
    const input = event.target as HTMLInputElement;
    const file = input.files?.[0];
    const reading = file && file.size <= LARGEST ? file.arrayBuffer() : null;
    // The same file can be chosen again.
    input.value = '';
    if (!file) return null;
    if (!reading) return '@place_file_too_large';
    const bytes = await reading.then(
        buffer => new Uint8Array(buffer),
        () => null,
    );
    if (!bytes) return null;
    const isKnown = new TextDecoder('latin1').decode(bytes).includes(begins);
    return isKnown ? { url: null, base64: toBase64(bytes) } : '@place_file_wrong_kind';
}
