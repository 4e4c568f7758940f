import type { BrowserContext, Page } from 'playwright-core';
import { openDemo } from '../e2e/support/demo';
import { PHONE } from '../e2e/support/devices';
import { enter } from '../e2e/support/enter';
import { followBar } from '../e2e/support/tables';
import { insert } from '../server/testing/venue';
import { Bench, Figure, figure, median, percentile } from './measure';

const PRODUCTS = 1_000;
const GROUPS = 12;
const UNITS = 40;
const TAPS = 40;
/** As slow as the phone that a waiter has had for four years. */
const SLOWED = 4;

const TABLE = 'tablesthumb-table-';

/**
 * From the tap on a product until the count and total are drawn, with 40 units on the order already. The floor is a
 * bare button that counts on the same page.
 */
export const tapToCart: Bench = () =>
    inBusyBar(async page => {
        await page.getByTestId(`${TABLE}12-button`).click();
        await page.getByTestId('tabselect-product-carta_1-thumb').locator('.face').click();
        await page.getByTestId('tabselect-product-plato_1-thumb').waitFor();
        await tapOn(page, UNITS);
        await slowDown(page);
        const [times, floors] = [await tapOn(page, TAPS), await countOn(page, TAPS)];
        return figure('tap-to-cart', 'ms', percentile(times, 0.95), percentile(floors, 0.95));
    });

/** From the tap on a table until the first products are drawn. The floor is a bare button that counts on the same page. */
export const pickerOpen: Bench = () =>
    inBusyBar(async page => {
        await slowDown(page);
        const times: number[] = [];
        for (const table of [3, 5, 7, 8, 9]) {
            times.push(await drawnAfter(page, `[data-id="${TABLE}${table}-button"] button`, '.zb-product:not(.tool)'));
            await page.getByTestId('tabselect-cancel-footer').click();
            await page.getByTestId(`${TABLE}${table}-button`).waitFor();
        }
        return figure('picker-open', 'ms', Math.round(median(times)), percentile(await countOn(page, TAPS), 0.95));
    });

/** From the tap on the products tab until its first cards are drawn. The floor is the same as for the picker. */
export const catalogueOpen: Bench = () =>
    inBusyBar(async page => {
        await slowDown(page);
        const times: number[] = [];
        for (let round = 0; round < 5; round++) {
            const tab = '[data-id="placeview-products-footer"]';
            times.push(await drawnAfter(page, tab, 'ui-tab-products .zb-product:not(.tool)'));
            await page.getByTestId('placeview-order-footer').click();
            await page.getByTestId(`${TABLE}3-button`).waitFor();
        }
        return figure('catalogue-open', 'ms', Math.round(median(times)), percentile(await countOn(page, TAPS), 0.95));
    });

/** The demo venue with a thousand products, on a phone. */
async function inBusyBar(work: (page: Page) => Promise<Figure>): Promise<Figure> {
    const demo = await openDemo();
    let device: BrowserContext | null = null;
    try {
        await fillMenu(demo.url);
        device = await demo.browser.newContext({ locale: 'es-ES', serviceWorkers: 'block', ...PHONE });
        const page = await device.newPage();
        await page.goto(demo.url);
        await enter(page);
        // The order screens are made when the venue has come to rest.
        await page.locator('ui-ticket-select').waitFor({ state: 'attached' });
        return await work(page);
    } finally {
        await device?.close();
        await demo.close();
    }
}

async function fillMenu(url: string): Promise<void> {
    const owner = await followBar(url);
    const { place } = owner.target;
    const common = { place, status: 'AC', type: 'KIT', flags: '00000', generic: '0' };
    const groups = Array.from({ length: GROUPS }, (_, at) => {
        return insert('PRODUCT', { ...common, name: `Carta ${at + 1}`, isgroup: '1', sort: String(-GROUPS + at) });
    });
    await owner.sync(...groups);
    const missing = PRODUCTS - owner.all('PRODUCT').filter(row => row.place === place).length;
    const dishes = Array.from({ length: missing }, (_, at) => {
        const fields = { name: `Plato ${at + 1}`, isgroup: '0', price: '7.50', sort: String(at) };
        return insert('PRODUCT', { ...common, ...fields, parent: owner.idOf(groups[at % GROUPS]) });
    });
    await owner.sync(...dishes);
}

export async function slowDown(page: Page): Promise<void> {
    const session = await page.context().newCDPSession(page);
    await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
}

/** Taps on one product after the other; answers how long each took until the foot of the page showed it. */
function tapOn(page: Page, count: number): Promise<number[]> {
    return page.evaluate(async taps => {
        const order = document.querySelector('ui-ticket-footer')!;
        const cards = [...document.querySelectorAll<HTMLElement>('.zb-product:not(.group) .face')];
        const seen = cards.filter(card => card.checkVisibility());
        const times: number[] = [];
        for (let at = 0; at < taps; at++) {
            const before = order.textContent;
            const start = performance.now();
            seen[at % seen.length].click();
            while (order.textContent === before) await new Promise(requestAnimationFrame);
            // The frame with the new sum has been painted when the next task runs.
            await new Promise(resolve => setTimeout(resolve));
            times.push(performance.now() - start);
        }
        return times;
    }, count);
}

export function countOn(page: Page, count: number): Promise<number[]> {
    return page.evaluate(async taps => {
        const button = document.body.appendChild(document.createElement('button'));
        button.textContent = '0';
        button.onclick = () => (button.textContent = String(Number(button.textContent) + 1));
        const times: number[] = [];
        for (let at = 0; at < taps; at++) {
            const start = performance.now();
            button.click();
            await new Promise(requestAnimationFrame);
            await new Promise(resolve => setTimeout(resolve));
            times.push(performance.now() - start);
        }
        button.remove();
        return times;
    }, count);
}

export function drawnAfter(page: Page, button: string, wanted: string): Promise<number> {
    return page.evaluate(
        async ([from, to]) => {
            const isShown = () => [...document.querySelectorAll(to)].some(found => found.checkVisibility());
            const start = performance.now();
            document.querySelector<HTMLElement>(from)!.click();
            while (!isShown()) await new Promise(requestAnimationFrame);
            await new Promise(resolve => setTimeout(resolve));
            return performance.now() - start;
        },
        [button, wanted] as const,
    );
}
