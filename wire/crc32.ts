const TABLE = new Uint32Array(256);
for (let index = 0; index < 256; index++) {
    let value = index;
    for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
    TABLE[index] = value;
}

/** The standard CRC-32 over the text's character codes, each taken modulo 256, as an unsigned number. */
export function CRC32(text: string): number {
    let crc = 0xffffffff;
    for (let at = 0; at < text.length; at++) crc = TABLE[(crc ^ text.charCodeAt(at)) & 0xff] ^ (crc >>> 8);
    return (crc ^ 0xffffffff) >>> 0;
}
