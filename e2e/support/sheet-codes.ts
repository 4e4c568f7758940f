import jsQR from 'jsqr';
import { PDFArray, PDFDocument, PDFRawStream, decodePDFRawStream } from 'pdf-lib';
import type { Page } from 'playwright-core';

/** Pixels for each dark field, and the white edge that a reader needs. */
const PIXELS = 4;
const EDGE = 16;

type Field = readonly [x: number, y: number];

/** What the QR codes on the pages of a PDF say. Each of them is drawn as one path of small squares. */
export async function codesOf(bytes: Uint8Array): Promise<string[]> {
    const document = await PDFDocument.load(bytes);
    return document.getPages().flatMap(page => {
        const contents = page.node.Contents();
        const streams = contents instanceof PDFArray ? contents.asArray() : [contents!];
        const text = streams
            .map(stream => document.context.lookup(stream) as PDFRawStream)
            .map(stream => Buffer.from(decodePDFRawStream(stream).decode()).toString('latin1'))
            .join('\n');
        // The other drawings have few corners.
        const paths = text.split(/\bf\b/).map(path => [...path.matchAll(/(-?[\d.]+) (-?[\d.]+) m\b/g)]);
        return paths.filter(path => path.length > 50).map(path => read(path.map(([, x, y]) => [Number(x), Number(y)])));
    });
}

function read(fields: readonly Field[]): string {
    const [left, top] = [0, 1].map(axis => Math.min(...fields.map(field => field[axis])));
    const rows = [...new Set(fields.map(([, y]) => y))].sort((one, other) => one - other);
    const side = Math.min(...rows.slice(1).map((y, at) => y - rows[at]));
    const size = Math.round((rows.at(-1)! - top) / side + 1) * PIXELS + 2 * EDGE;
    const picture = new Uint8ClampedArray(4 * size * size).fill(255);
    for (const [x, y] of fields) {
        const [column, row] = [(x - left) / side, (y - top) / side].map(at => Math.round(at) * PIXELS + EDGE);
        for (let at = 0; at < PIXELS * PIXELS; at++) {
            const pixel = (row + Math.floor(at / PIXELS)) * size + column + (at % PIXELS);
            picture.fill(0, 4 * pixel, 4 * pixel + 3);
        }
    }
    return jsQR(picture, size, size)?.data ?? '';
}

/** What the QR code on a printed page says, read from the page as a browser lays it out. */
export async function codeOn(browser: Page, markup: string): Promise<string | null> {
    await browser.setContent(markup);
    const image = browser.locator('img.code');
    const { data, size } = await image.evaluate((element: HTMLImageElement, edge) => {
        const size = Math.round(element.getBoundingClientRect().width) + 2 * edge;
        const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size });
        const context = canvas.getContext('2d')!;
        context.fillStyle = 'white';
        context.fillRect(0, 0, size, size);
        context.drawImage(element, edge, edge, size - 2 * edge, size - 2 * edge);
        return { data: [...context.getImageData(0, 0, size, size).data], size };
    }, EDGE);
    return jsQR(Uint8ClampedArray.from(data), size, size)?.data ?? null;
}
