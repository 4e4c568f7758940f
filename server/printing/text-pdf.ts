import { PDFDocument, StandardFonts } from 'pdf-lib';

const POINTS = 72 / 25.4;
const SIZE = 8;
const ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: ' ', euro: '€' };
const HIDDEN = new Set(['head', 'style', 'script', 'title']);
const BREAKS = new Set(['p', 'div', 'tr', 'li', 'h1', 'h2', 'h3', 'h4', 'table', 'section', 'br']);

/** Anybody may send a page, and no receipt is as long. */
const [MOST_TAGS, LONGEST_TEXT] = [50_000, 200_000];

/** The lines of a page's text. Reads the page once from end to end, however it is written. */
export function textOf(html: string): string[] {
    const [first, ...parts] = html.split('<', MOST_TAGS);
    let text = first;
    let hidden: string | null = null;
    for (const part of parts) {
        const end = part.indexOf('>');
        const [, closes, tag] = (end > 0 && /^(\/?)([a-z!][a-z0-9]*)/i.exec(part)) || [];
        const name = tag?.toLowerCase();
        if (hidden) hidden = closes && name === hidden ? null : hidden;
        else if (name && !closes && HIDDEN.has(name)) hidden = name;
        else if (name) text += BREAKS.has(name) ? '\n' : ' ';
        else text += '<';
        if (!hidden) text += part.slice(name ? end + 1 : 0);
    }
    const plain = text
        .slice(0, LONGEST_TEXT)
        .replace(/&#(\d{1,6});/g, (_, code) => String.fromCodePoint(Number(code) % 0x10ffff))
        .replace(/&(\w{2,6});/g, (whole, name: string) => ENTITIES[name] ?? whole);
    const lines = plain.split('\n').map(line => line.replace(/\s+/g, ' ').trim());
    return lines.filter(Boolean);
}

/** A line in pieces of at most so many signs, broken between words where there are any. */
export function broken(line: string, most: number): string[] {
    const pieces = line.match(new RegExp(`.{1,${most}}(?:\\s|$)|.{${most}}`, 'g')) ?? [];
    return pieces.map(piece => piece.trim());
}

/** A plain PDF of the right size with the page's text, for machines without a browser. */
export async function textPdf(html: string, width: number, height: number): Promise<Buffer> {
    const document = await PDFDocument.create();
    const font = await document.embedFont(StandardFonts.Helvetica);
    const known = new Set(font.getCharacterSet());
    const [right, top] = [width * POINTS, height * POINTS];
    const most = Math.max(8, Math.floor((right - 20) / (SIZE * 0.5)));
    const lines = textOf(html)
        .map(line => Array.from(line, sign => (known.has(sign.codePointAt(0)!) ? sign : '?')).join(''))
        .flatMap(line => broken(line, most));
    let page = document.addPage([right, top]);
    let y = top - 14;
    for (const line of lines.slice(0, 5000)) {
        if (y < 10) {
            page = document.addPage([right, top]);
            y = top - 14;
        }
        page.drawText(line, { x: 10, y, size: SIZE, font });
        y -= SIZE * 1.35;
    }
    return Buffer.from(await document.save());
}
