/** Reads where a camera was held, and takes that note out of the file so that no browser turns the picture again. */

const START_OF_SCAN = 0xffda;
const APP1 = 0xffe1;
const EXIF = 0x45786966;
const ORIENTATION = 0x0112;

interface Segment {
    marker: number;
    start: number;
    end: number;
}

/** The segments before the picture's own data; it ends early where the file is damaged. */
function* segments(file: DataView): Generator<Segment> {
    if (file.byteLength < 4 || file.getUint16(0) !== 0xffd8) return;
    for (let start = 2; start + 4 <= file.byteLength;) {
        const marker = file.getUint16(start);
        if (marker < 0xff00 || marker === START_OF_SCAN) return;
        const end = start + 2 + file.getUint16(start + 2);
        yield { marker, start, end };
        start = end;
    }
}

/** The file without its notes, or null when it has none. */
export function withoutNotes(bytes: ArrayBuffer): Blob | null {
    const parts: ArrayBuffer[] = [];
    let kept = 0;
    for (const { marker, start, end } of segments(new DataView(bytes))) {
        if (marker !== APP1) continue;
        parts.push(bytes.slice(kept, start));
        kept = end;
    }
    return kept ? new Blob([...parts, bytes.slice(kept)], { type: 'image/jpeg' }) : null;
}

/** The orientation of a photo, 1 to 8, or -1 when none can be read. */
export function orientationOf(bytes: ArrayBuffer): number {
    const file = new DataView(bytes);
    try {
        for (const { marker, start } of segments(file)) {
            if (marker === APP1 && file.getUint32(start + 4) === EXIF) return readOrientation(file, start + 10);
        }
    } catch (error) {
        // A damaged note must not stop a good picture.
        if (!(error instanceof RangeError)) throw error;
    }
    return -1;
}

function readOrientation(file: DataView, header: number): number {
    const little = file.getUint16(header) === 0x4949;
    const directory = header + file.getUint32(header + 4, little);
    const count = file.getUint16(directory, little);
    for (let at = 0; at < count; at++) {
        const entry = directory + 2 + at * 12;
        if (file.getUint16(entry, little) === ORIENTATION) return file.getUint16(entry + 8, little);
    }
    return -1;
}
