/*
 * Prints four kinds of paper from the running application and lays each out again in a bare page
 * as wide as the roll, to find numbers that wrap or leave the paper. The markup is taken once from
 * the screen and made harder with longer sums and a very long word. It is then combined with the
 * stylesheet for printing and measured in six combinations of paper and font size.
 */
import { expect, it } from 'vitest';
import { readFile } from 'node:fs/promises';
import { lookOf, pageText } from '../src/app/modules/model/paper/printed-page';
import { SCREENS } from '../tools/screens';
import { DESKTOP, OWNER, journey } from './support/journey';

const bar = journey();
const PAPERS = [58, 80].flatMap(width => [12, 14, 20].map(font => ({ width, font })));

it.each(['till-report', 'reports-brief', 'accounts-ticket', 'accounts-invoice'])(
    'no number of a printed %s is broken or cut, on any paper',
    async name => {
        const screen = SCREENS.find(known => known.name === name)!;
        const venue = await bar.enter(OWNER, DESKTOP);
        if ('inside' in screen) await screen.inside(venue);
        const layout = venue.page.locator('.zb-printout .figures');
        await layout.waitFor();
        // Sums of a good day, and the name of a dish that somebody has held a key down for.
        const body = (await layout.evaluate(found => found.outerHTML))
            .replace(/\b(\d+\.\d\d)/g, '1,$1')
            .replace(/(<td[^>]*>)(?=[^<]*\p{L}{3})/u, `$1${'W'.repeat(200)} `);
        const sheet = await readFile('public/assets/styles/ticket-print.css', 'utf8');
        const paper = await venue.page.context().newPage();
        for (const { width, font } of PAPERS) {
            // Three millimetres are left off on either side and the rest is converted at 96 pixels
            // an inch: 58 mm paper gives 52 / 25.4 x 96, about 197 pixels.
            await paper.setViewportSize({ width: Math.round(((width - 6) / 25.4) * 96), height: 800 });
            await paper.setContent(pageText('', body, { ...lookOf({ device: null, type: null, font, width }), sheet }));
            const broken = await paper.evaluate(() => {
                const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
                const found: string[] = [];
                while (texts.nextNode()) {
                    const node = texts.currentNode;
                    for (const { 0: number, index } of node.textContent!.matchAll(/\S*\d[\d.,:/-]+€?/g)) {
                        const range = document.createRange();
                        range.setStart(node, index);
                        range.setEnd(node, index + number.length);
                        const { left, right } = range.getBoundingClientRect();
                        // A number that wraps has boxes at different heights, so more than one
                        // distinct `top` means it is broken. One pixel of tolerance at the edges
                        // allows for rounding.
                        const lines = new Set([...range.getClientRects()].map(({ top }) => Math.round(top)));
                        if (lines.size > 1 || left < -1 || right > innerWidth + 1) found.push(number);
                    }
                }
                if (document.documentElement.scrollWidth > innerWidth) found.push('wider than the paper');
                return found;
            });
            // Width and font are part of the comparison so that a failure tells which paper it
            // happened on.
            expect({ width, font, broken }).toEqual({ width, font, broken: [] });
        }
    },
);
