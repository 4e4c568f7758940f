/*
 * Orders the same dishes once as a waiter and once as a guest, and measures the kitchen slips on
 * six sorts of paper. The setup adds one printer for each pair of paper width and letter size, so
 * a single order comes out of all of them. Each slip's markup is then loaded into one shared
 * browser page, which makes a PDF of it and measures its boxes.
 */
import { PDFDocument } from 'pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { insert, type Follower } from '../server/testing/venue';
import { Guest } from './screens/guest';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { WAITER, type Demo } from './support/demo';
import { PHONE } from './support/devices';
import { enter } from './support/enter';
import { printedPages } from './support/paper';
import { linkOf, openBar, phoneAt } from './support/tables';

/**
 * Two widths times three letter sizes make six printers, with device names from k58-12 to k80-20.
 */
const PAPERS = [58, 80].flatMap(width => [12, 14, 20].map(font => ({ width, font, device: `k${width}-${font}` })));
/** What every page leaves free for the cutter, and below a slip. */
const TAIL_MM = 31;

let demo: Demo;
let owner: Follower;
let tables: number[];
let paper: Page;

beforeAll(async () => {
    ({ demo, owner, tables } = await openBar());
    const rasppi = owner.all('RASPPI').find(({ place }) => place === owner.target.place)!.objid;
    const common = { rasppi, type: 'KIT', status: 'AC', ml: '3', mr: '3' };
    await owner.sync(
        ...PAPERS.map(({ width, font, device }) =>
            insert('PRINTER', { ...common, name: device, device, width: String(width), font: String(font) }),
        ),
    );
    paper = await demo.browser.newPage();
});
// The demo is undefined when the setup has failed before assigning it, and this still runs then.
afterAll(() => demo?.close());

/** How the newest slip comes out of its printer. */
async function print({ device, width }: (typeof PAPERS)[number]) {
    // The window gets the width between the two margins of 3 mm, so that lines break on the screen
    // as on paper: 58 mm leaves 52 mm, which is 197 pixels at 96 to the inch.
    await paper.setViewportSize({ width: Math.round(((width - 6) / 25.4) * 96), height: 100 });
    await paper.setContent(printedPages(demo.dataDir, owner, device).at(-1)!);
    const pdf = await PDFDocument.load(await paper.pdf({ preferCSSPageSize: true }));
    // A box of text that wraps has one rectangle per line, so the number of different heights is
    // the number of lines.
    const [lines, end] = await paper.evaluate(() => [
        new Set([...document.querySelector('.head b')!.getClientRects()].map(({ y }) => y)).size,
        document.querySelector('.items:last-child')!.getBoundingClientRect().bottom,
    ]);
    // Both lengths are turned into inches: a PDF has 72 points to the inch, the browser 96 pixels.
    // More than 31 + 12 = 43 mm below the last dish counts as wasted.
    const isWasted = pdf.getPage(0).getHeight() / 72 - end / 96 > (TAIL_MM + 12) / 25.4;
    return { device, pages: pdf.getPageCount(), lines, isWasted };
}

async function orderAsGuest(...dishes: string[]): Promise<void> {
    // Guest and waiter use different tables, so neither order is added to the other.
    const guest = await new Guest(await phoneAt(demo.browser, owner, demo.url + linkOf(owner, tables[0]))).shown();
    await guest.choose(...dishes);
    await guest.send();
}

async function orderAsWaiter(...dishes: string[]): Promise<void> {
    const page = await (await demo.browser.newContext({ locale: 'es-ES', ...PHONE })).newPage();
    await page.goto(demo.url);
    await enter(page, WAITER);
    await new TablesTab(page).card(tables[1]).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tap(...dishes);
    await menu.finish('prepare');
}

it.each([
    ['a waiter', orderAsWaiter],
    ['a guest', orderAsGuest],
])('the number of an order of %s stands on one line, and its last dish on the page, on any paper', async (_, order) => {
    const count = () => PAPERS.map(({ device }) => printedPages(demo.dataDir, owner, device).length);
    // Pages of earlier orders stay in the spool, so only the increase counts: one page more on
    // each printer.
    const before = count();
    await order('gilda', 'croquetas_de_jamon', 'pan_con_tomate', 'ensalada_mixta', 'merluza_a_la_plancha');
    await expect.poll(count).toEqual(before.map(pages => pages + 1));
    // The slips are measured one by one because they share the same browser page.
    for (const to of PAPERS) {
        expect(await print(to)).toEqual({ device: to.device, pages: 1, lines: 1, isWasted: false });
    }
});
