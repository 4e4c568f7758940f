/** The CRC-8 with the polynomial x^8 + x^2 + x + 1 of every byte. */
const TABLE = Uint8Array.from({ length: 256 }, (_, byte) => {
    let crc = byte;
    for (let bit = 0; bit < 8; bit++) crc = (crc << 1) ^ (crc & 0x80 ? 0x107 : 0);
    return crc;
});

/** The checksum of identifiers and check addresses of signed invoices, as three digits. */
export function ticketbaiCrc8(text: string): string {
    const crc = new TextEncoder().encode(text).reduce((value, byte) => TABLE[value ^ byte], 0);
    return String(crc).padStart(3, '0');
}
