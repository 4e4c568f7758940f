/**
 * Turns base64 text into bytes and back through strings with one character per byte, which atob
 * and btoa work on. Text that isn't base64 makes atob throw.
 */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
    const packed = atob(text);
    const bytes = new Uint8Array(packed.length);
    for (let at = 0; at < packed.length; at++) bytes[at] = packed.charCodeAt(at);
    return bytes;
}

/** In portions: a function takes only so many arguments. */
export function toBase64(bytes: Uint8Array): string {
    let packed = '';
    for (let at = 0; at < bytes.length; at += 8192) packed += String.fromCharCode(...bytes.subarray(at, at + 8192));
    return btoa(packed);
}
