/*
 * Follows a page's text on its way to plain paper: read out of the markup, broken into lines, and
 * set in a PDF.
 */
import { PDFDocument } from 'pdf-lib';
import { expect, it } from 'vitest';
import { broken, textOf, textPdf } from './text-pdf';

it('reads the text of a receipt, and nothing that is not shown', () => {
    const page =
        '<!DOCTYPE html><html><head><title>x</title><style>b{}</style></head><body><div>2 x Ca&#241;a</div>3,60&nbsp;&euro;<br>a < b</body>';
    expect(textOf(page)).toEqual(['2 x Caña', '3,60 €', 'a < b']);
});

// None of these closes a tag, so looking for the end of each one through the whole rest of the
// page would take far too long.
it.each([['<style'.repeat(60_000) + '<a<'.repeat(60_000)], ['<' + 'a'.repeat(1e6)], ['<a' + ' b'.repeat(5e5)]])(
    'reads a page that is made to be slow as quickly as any other: %.8s',
    page => {
        const start = performance.now();
        textOf(page);
        expect(performance.now() - start).toBeLessThan(2000);
    },
);

it('breaks lines between words, and a word only where it is longer than the paper', () => {
    expect(broken('2 x Tortilla de patatas', 13)).toEqual(['2 x Tortilla', 'de patatas']);
    // No space within reach, so exactly ten letters are cut off and the remaining six follow.
    expect(broken('Donaudampfschiff', 10)).toEqual(['Donaudampf', 'schiff']);
});

it('makes a page of the right size, with signs that the font lacks replaced', async () => {
    const pdf = await PDFDocument.load(await textPdf('<p>Total 3,60 € ☕</p>', 80, 100));
    // 80 mm × 72 / 25.4 = 226.77 points. The cup becomes a question mark first, as drawing a sign
    // that Helvetica can't encode would throw.
    expect(pdf.getPage(0).getSize().width).toBeCloseTo(226.77, 1);
});
