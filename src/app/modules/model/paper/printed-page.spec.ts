/*
 * Checks that a page's paper is cut to its content, that unset looks leave no rules behind, and
 * that foreign text cannot become markup.
 */
import { expect, it } from 'vitest';
import { NO_MARGINS, cutToLength, pageText, pixelsToMillimetres } from './printed-page';

const PAPER = { width: 58, top: 3, right: 2, bottom: 4, left: 2 };

it('cuts the paper to what stands on it, with its margins', () => {
    expect(pixelsToMillimetres(0)).toBe(15);
    expect(pixelsToMillimetres(96)).toBeCloseTo(40.4, 10);
    const page = pageText('7', 'x', { margins: PAPER });
    // Top 3 and bottom 4 added to 40.4 make 47.4, rounded up to 48.
    expect(cutToLength(page, PAPER, 40.4)).toContain('size: 58mm 48mm portrait;\nsize: 58mm 48mm;');
});

it('gives a page without a width no paper size, and a printer without settings no type', () => {
    const page = pageText('Informe', 'x', { margins: NO_MARGINS });
    expect(page).not.toMatch(/size:|body\.content|\* \{/);
});

it('lets neither a title nor a printer record add markup', () => {
    const attack = '</style></title><script>alert(1)</script>';
    // The title is escaped, while a custom style containing "</" is dropped whole.
    const page = pageText(attack, 'x', { custom: attack });
    expect(page).not.toContain('<script>');
    expect(pageText('7', 'x', { custom: 'color: red;' })).toContain('body {\ncolor: red;\n}');
});
