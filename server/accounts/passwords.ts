import { CRC32 } from '@wire/crc32';
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const derive = promisify(scrypt) as (code: string, salt: Buffer, length: number) => Promise<Buffer>;

export interface StoredPassword {
    readonly salt: Buffer;
    readonly hash: Buffer;
}

/** Applications never send a password as typed, but this code of it. */
export function passwordCode(password: string): string {
    return CRC32(CRC32(password).toString(16)).toString(16);
}

export async function hashCode(code: string): Promise<StoredPassword> {
    const salt = randomBytes(16);
    return { salt, hash: await derive(code, salt, 32) };
}

const NOBODY: StoredPassword = { salt: randomBytes(16), hash: randomBytes(32) };

/** Takes as long for an unknown account as for a wrong code, so that nobody learns which names exist. */
export async function matches(code: string, stored: StoredPassword | null): Promise<boolean> {
    const { salt, hash } = stored ?? NOBODY;
    return timingSafeEqual(await derive(code, salt, hash.length), hash) && stored !== null;
}

export const randomPassword = (): string => randomBytes(9).toString('base64url');
