/*
 * Pins the checksum to the standard variant; U+0141 modulo 256 is 0x41, the code of "A".
 */
import { expect, it } from 'vitest';
import { CRC32 } from './crc32';

it('gives the published check value, and takes characters beyond one byte modulo 256', () => {
    expect(CRC32('123456789').toString(16)).toBe('cbf43926');
    expect(CRC32('')).toBe(0);
    expect(CRC32('\u0141')).toBe(CRC32('A'));
});
