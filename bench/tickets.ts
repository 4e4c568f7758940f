import { TicketFlags, UnitEvents } from '@wire/flags';
import { toServerTime } from '@wire/time';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { Demo, openDemo } from '../e2e/support/demo';
import { PHONE } from '../e2e/support/devices';
import { enter } from '../e2e/support/enter';
import { poorLine } from '../e2e/support/poor-line';
import { followBar } from '../e2e/support/tables';
import { insert } from '../server/testing/venue';
import { Bench, Figure, figure, median, percentile } from './measure';
import { countOn, drawnAfter, slowDown } from './taking-orders';

const TICKETS = 2_500;
const BATCH = 250;
/** One in so many is still to be paid. */
const OPEN = 20;
const ROUNDS = 7;
const WAITING_MS = 2_000;

const TABLE = '[data-id="tablesthumb-table-6-button"]';
const CARD = 'ui-ticket-thumbnail .zb-ticket';

/** From the tap on "send" until the kitchen's slip lies in the spool. The floor is to send the same page. */
export const sendToSlip: Bench = () =>
    inBar(async (page, demo) => {
        const { target } = await followBar(demo.url);
        const folder = join(demo.dataDir, 'spool', `${target.place}-cocina`);
        const slips = () => (existsSync(folder) ? readdirSync(folder).length : 0);
        return sendOrders('send-to-slip', page, demo, slips);
    });

/**
 * From the tap on "send" until the others know of the order, when the request that waits for news has died without a
 * word, as on a phone that has slept.
 */
export const sendOnDeadLine: Bench = () =>
    inBar(async (page, demo) => {
        const line = await poorLine(demo.url, 'cut', () => false);
        const owner = await followBar(demo.url);
        const known = async () => (await owner.catchUp(), owner.all('TICKET').length);
        await page.goto(line.url);
        await enter(page);
        try {
            return await sendOrders('send-on-dead-line', page, demo, known, async () => {
                // By then the page waits for news again.
                await page.waitForTimeout(WAITING_MS);
                line.forget();
            });
        } finally {
            line.close();
        }
    });

async function sendOrders(
    name: string,
    page: Page,
    demo: Demo,
    arrived: () => number | Promise<number>,
    prepare?: () => Promise<void>,
): Promise<Figure> {
    const [times, floors]: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round++) {
        await page.locator(TABLE).click();
        await page.locator('[data-id$="-gilda-thumb"] .face').click();
        await prepare?.();
        const before = await arrived();
        const start = performance.now();
        await page.getByTestId('tabselect-prepare-footer').click();
        while ((await arrived()) === before) await new Promise(resolve => setTimeout(resolve, 2));
        times.push(performance.now() - start);
        const asked = performance.now();
        await (await fetch(`${demo.url}zbo-server/base/online.php`)).text();
        floors.push(performance.now() - asked);
        await page.locator(TABLE).waitFor();
    }
    return figure(name, 'ms', Math.round(median(times)), median(floors));
}

/**
 * From the tap on the tab of the orders until the first of 2,500 is drawn, on a phone as slow as a waiter's. The floor is
 * a bare button that counts on the same page.
 */
export const ticketsOpen: Bench = () =>
    inDay(async page => {
        const time = await drawnAfter(page, '[data-id="placeview-tickets-footer"]', CARD);
        return figure('tickets-open', 'ms', Math.round(time), percentile(await countOn(page, 40), 0.95));
    });

/** The longest that the page is held meanwhile, and while all orders are shown. */
export const ticketsStep: Bench = () =>
    inDay(async page => {
        await page.evaluate(() => {
            const steps: number[] = ((window as unknown as { steps: number[] }).steps = [0]);
            new PerformanceObserver(list => {
                for (const { duration } of list.getEntries()) steps.push(duration);
            }).observe({ type: 'longtask' });
        });
        await drawnAfter(page, '[data-id="placeview-tickets-footer"]', CARD);
        await page.getByTestId('tabtickets-all-button').click();
        await page.waitForTimeout(1_000);
        const steps = await page.evaluate(() => (window as unknown as { steps: number[] }).steps);
        return figure('tickets-longest-step', 'ms', Math.max(...steps), percentile(await countOn(page, 40), 0.95));
    });

const inDay = (work: (page: Page) => Promise<Figure>) =>
    inBar(async (page, demo) => {
        await fillDay(demo.url);
        await page.reload();
        // The venue has come to rest.
        await page.locator('ui-ticket-select').waitFor({ state: 'attached' });
        await slowDown(page);
        return work(page);
    });

async function inBar(work: (page: Page, demo: Demo) => Promise<Figure>): Promise<Figure> {
    const demo = await openDemo();
    const device = await demo.browser.newContext({ locale: 'es-ES', serviceWorkers: 'block', ...PHONE });
    try {
        const page = await device.newPage();
        await page.goto(demo.url);
        await enter(page);
        return await work(page, demo);
    } finally {
        await device.close();
        await demo.close();
    }
}

async function fillDay(url: string): Promise<void> {
    const owner = await followBar(url);
    const { place } = owner.target;
    const product = owner.all('PRODUCT').find(row => row.place === place && row.name === 'Caña')!.objid;
    const paid = { flags: UnitEvents.of('AC', 'RD', 'PD') };
    for (let done = 0; done < TICKETS; done += BATCH) {
        const rows = Array.from({ length: BATCH }, (_, at) => {
            const isPaid = at % OPEN > 0;
            const created = toServerTime(Date.now() - (done + at) * 8_000);
            const flags = TicketFlags.with(null, { TicketPaid: isPaid, TicketReady: isPaid });
            const state = isPaid ? { status: 'PD', payment: 'PAYCARD', paidon: created } : { status: 'AC' };
            const ticket = insert('TICKET', { place, price: '3.60', created, flags, ...state });
            const unit = () => {
                const fields = { product, status: 'AC', price: '1.80', charge: '1.80', ...(isPaid ? paid : {}) };
                return insert('TICKETPRODUCT', fields, { ticket: ticket.relation });
            };
            return [ticket, unit(), unit()];
        });
        await owner.sync(...rows.flat());
    }
}
