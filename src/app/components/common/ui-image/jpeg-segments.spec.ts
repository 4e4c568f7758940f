/*
 * Builds small JPEG files byte by byte and checks how the orientation is read and how the notes
 * are cut out. The helpers nest: exif makes the content, segment wraps it, and jpeg puts the parts
 * behind the opening bytes.
 */
import { describe, expect, it } from 'vitest';
import { orientationOf, withoutNotes } from './jpeg-segments';

const text = (value: string) => [...value].map(letter => letter.charCodeAt(0));
const two = (value: number) => [value >> 8, value & 255];

function segment(marker: number, content: number[]): number[] {
    // The length counts its own two bytes: a content of 2 bytes is written as 4.
    return [0xff, marker, ...two(content.length + 2), ...content];
}

function exif(orientation: number, little = false, offset = 8): number[] {
    const number = (value: number, bytes: number) => {
        // Lowest byte first, so 0x0112 gives 0x12, 0x01; big-endian order reverses it.
        const digits = Array.from({ length: bytes }, (_, at) => (value >> (8 * at)) & 255);
        return little ? digits : digits.reverse();
    };
    const entry = [...number(0x0112, 2), ...number(3, 2), ...number(1, 4), ...number(orientation, 2), 0, 0];
    // The offset counts from the start of this header, which is 8 bytes long, so 8 points right
    // behind it.
    const header = [...text(little ? 'II' : 'MM'), ...number(42, 2), ...number(offset, 4)];
    return segment(0xe1, [...text('Exif'), 0, 0, ...header, ...number(1, 2), ...entry]);
}

const XMP = segment(0xe1, text('http://ns.adobe.com/xap/1.0/'));
const SMALL = segment(0xfe, [1, 2]);
const PROFILE = segment(0xe2, text('ICC_PROFILE'));
/**
 * The bytes after the scan's start look like another note; they belong to the picture and must be
 * neither read nor removed.
 */
const SCAN = [0xff, 0xda, 0, 2, 0xff, 0xe1, 7, 7];

const jpeg = (...parts: number[][]) => new Uint8Array([0xff, 0xd8, ...parts.flat()]).buffer;
const rest = async (file: Blob | null) => file && [...new Uint8Array(await file.arrayBuffer())];

describe('a photo', () => {
    // The offset 9999 leads past the end of the file. The cut at 24 bytes leaves the orientation's
    // tag readable but not its value. Both must give -1 and not an error.
    it.each([
        ['in big-endian order', jpeg(exif(6), SCAN), 6],
        ['in little-endian order', jpeg(exif(8, true), SCAN), 8],
        ['after a short segment', jpeg(SMALL, exif(3), SCAN), 3],
        ['after another note', jpeg(XMP, exif(5), SCAN), 5],
        ['not at all', jpeg(XMP, SCAN), -1],
        ['outside the file', jpeg(exif(6, false, 9999), SCAN), -1],
        ['in a file cut short', jpeg(exif(6)).slice(0, 24), -1],
        ['in a picture of another kind', new Uint8Array([0x89, 0x50, 0x4e, 0x47]).buffer, -1],
    ])('has its orientation read %s', (_where, file, orientation) => expect(orientationOf(file)).toBe(orientation));

    it('loses its notes and nothing else', async () => {
        const stripped = withoutNotes(jpeg(exif(6), PROFILE, XMP, SCAN));
        expect(await rest(stripped)).toEqual([0xff, 0xd8, ...PROFILE, ...SCAN]);
        // With no note to remove the answer is null, not a copy.
        expect(withoutNotes(jpeg(PROFILE, SCAN))).toBeNull();
    });
});
