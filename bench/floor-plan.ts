/*
 * Measures two views of a crowded hall in a real browser: the redraw of its plan and the opening
 * of its list of tables. Both run inside a shared setup that plants the hall through a follower,
 * opens a page on a tablet and closes everything afterwards. The functions at the end are handed
 * to the page as source text, so they can use only their arguments and the page's own globals, not
 * the constants up here. Each measurement is paired with a bare drawing of as many shapes in the
 * same page.
 */
import type { Page } from 'playwright-core';
import { TablesTab } from '../e2e/screens/tables-tab';
import { openDemo } from '../e2e/support/demo';
import { TABLET } from '../e2e/support/devices';
import { enter } from '../e2e/support/enter';
import { followBar } from '../e2e/support/tables';
import { ITEM_TYPES, shapesOf } from '../src/app/modules/floor/floor-items';
import { Follower, insert, update } from '../server/testing/venue';
import { Bench, Figure, figure, median } from './measure';

const TABLES = 150;
const ITEMS = 150;
const COLUMNS = 20;
const ROUNDS = 20;
/** A cheap tablet, beside the machine that measures. */
const SLOWER = 4;

/** One redraw of a plan with 300 things, as each change at a table causes. The floor draws as many rectangles. */
export const planRedraw: Bench = () =>
    inHall(async (page, owner) => {
        await new TablesTab(page).choose('hall');
        await page.evaluate(watchRedraws);
        const [{ objid }] = owner.all('QRCODE').filter(({ status }) => status === 'AC');
        for (let round = 0; round < ROUNDS; round++) {
            await owner.sync(update('QRCODE', objid, { prefix: String(round) }));
            // Waits until the list is longer than the round's number: round 0 needs a first
            // redraw, round 19 a twentieth. The next change is not sent before that.
            await page.waitForFunction(count => redraws.length > count, round);
        }
        const floors = await page.evaluate(timeRectangles, { rounds: ROUNDS, count: TABLES + ITEMS });
        return figure('plan-redraw', 'ms', median(await page.evaluate(() => redraws)), median(floors));
    });

/** From the tap on the tab until the cards of 150 tables are drawn, on a slow device. The floor shows as many boxes. */
export const tablesOpen: Bench = () =>
    inHall(async page => {
        await new TablesTab(page).card(TABLES).waitFor();
        const slow = await page.context().newCDPSession(page);
        // Set only after the cards are there, so that loading runs at full speed. It stays on for
        // both calls below, which slows the floor as much as the tab.
        await slow.send('Emulation.setCPUThrottlingRate', { rate: SLOWER });
        const times = await page.evaluate(timeTab, ROUNDS / 2);
        const floors = await page.evaluate(timeBoxes, { rounds: ROUNDS / 2, count: TABLES });
        return figure('tables-open', 'ms', median(times), median(floors));
    });

/** The demo venue with a hall full of tables and furniture. */
async function inHall(work: (page: Page, owner: Follower) => Promise<Figure>): Promise<Figure> {
    const demo = await openDemo();
    try {
        const owner = await followBar(demo.url);
        const { place } = owner.target;
        const hall = insert('PLACEAREA', { place, name: 'Hall', status: 'AC', coord_w: '4000', coord_h: '3000' });
        const area = { area: hall.relation };
        const drawn = (type: string, at: number) => {
            // Lays things out row by row, 200 apart: number 0 stands at 100, 100 and number 45, in
            // column 5 of row 2, at 1100, 500. The furniture counts on from 150, so it does not
            // cover the tables.
            const [coord_x, coord_y] = [100 + (at % COLUMNS) * 200, 100 + Math.floor(at / COLUMNS) * 200];
            const size = { coord_x, coord_y, coord_w: 120, coord_h: 80, coord_r: (at % 4) * 15 };
            const custom = type === 'TABLE' ? '{"chairs":6}' : null;
            return insert(
                'DRAWITEM',
                { status: 'AC', type, shape: shapesOf(type)[at % 2] ?? null, custom, ...size },
                area,
            );
        };
        const drawings = Array.from({ length: TABLES }, (_, at) => drawn('TABLE', at));
        const tables = drawings.map(({ relation: draw }) =>
            insert('QRCODE', { place, status: 'PA', number: null, authorization: null }, { ...area, draw }),
        );
        const items = Array.from({ length: ITEMS }, (_, at) => drawn(ITEM_TYPES[at % ITEM_TYPES.length], TABLES + at));
        // Everything goes in one sync. The new rows have no ids yet, so they point to each other
        // by relation, and the hall and the drawings come before the tables that refer to them.
        await owner.sync(hall, ...drawings, ...items, ...tables);
        const context = await demo.browser.newContext({ locale: 'es-ES', serviceWorkers: 'block', ...TABLET });
        const page = await context.newPage();
        await page.goto(demo.url);
        return await work((await enter(page)).page, owner);
    } finally {
        await demo.close();
    }
}

// What follows runs in the page.

/** How long each frame took in which a canvas was drawn. */
declare const redraws: number[];

/**
 * Wraps two browser functions to find the frames that matter. A call of clearRect marks the
 * running callback as one that draws, and only marked callbacks are recorded. The array is shared
 * with the page's global, so later pushes show up there. It has to be installed before the changes
 * whose redraws are awaited.
 */
function watchRedraws(): void {
    const times: number[] = [];
    Object.assign(window, { redraws: times });
    const { clearRect } = CanvasRenderingContext2D.prototype;
    const { requestAnimationFrame: frame } = window;
    let isDrawn = false;
    CanvasRenderingContext2D.prototype.clearRect = function (...box) {
        isDrawn = true;
        return clearRect.apply(this, box);
    };
    window.requestAnimationFrame = work =>
        frame(now => {
            // Clears marks left from drawing outside a frame, such as that of the rectangles for
            // the floor, which would otherwise count for the next callback.
            isDrawn = false;
            const start = performance.now();
            work(now);
            if (isDrawn) times.push(performance.now() - start);
        });
}

function timeRectangles({ rounds, count }: { rounds: number; count: number }): number[] {
    const canvas = document.createElement('canvas');
    [canvas.width, canvas.height] = [1600, 1200];
    const context = canvas.getContext('2d')!;
    return Array.from({ length: rounds }, () => {
        const start = performance.now();
        context.clearRect(0, 0, canvas.width, canvas.height);
        for (let at = 0; at < count; at++) {
            context.beginPath();
            // Cells of 80 by 80 fill the canvas exactly with 300 shapes: 20 columns make 1600 and
            // 15 rows make 1200.
            context.rect((at % 20) * 80, Math.floor(at / 20) * 80, 60, 40);
            context.fill();
            context.stroke();
        }
        return performance.now() - start;
    });
}

async function timeTab(rounds: number): Promise<number[]> {
    // A timer set in a frame callback runs only after the browser has finished that frame, so the
    // time includes style and layout, not just the script.
    const drawn = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
    const tap = (tab: string) => document.querySelector<HTMLElement>(`[data-id="placeview-${tab}-footer"]`)!.click();
    // Looked up once for all rounds, so the panel must remain the same element while the tabs
    // change.
    const cards = document.querySelector('[data-id="placeview-order-tab"] ui-panel')!;
    const times: number[] = [];
    for (let round = 0; round < rounds; round++) {
        tap('products');
        // Lets the other tab settle, so that its work does not run into the measured time.
        await new Promise(resolve => setTimeout(resolve, 500));
        const start = performance.now();
        tap('order');
        while (!cards.checkVisibility()) await new Promise(resolve => setTimeout(resolve));
        await drawn();
        times.push(performance.now() - start);
    }
    return times;
}

async function timeBoxes({ rounds, count }: { rounds: number; count: number }): Promise<number[]> {
    const grid = document.createElement('div');
    grid.style.cssText = 'position:fixed;inset:0;display:none;grid-template-columns:repeat(8,1fr)';
    for (let at = 0; at < count; at++)
        grid.append(Object.assign(document.createElement('button'), { textContent: at }));
    document.body.append(grid);
    const times: number[] = [];
    for (let round = 0; round < rounds; round++) {
        grid.style.display = 'none';
        // Gives the hidden state time to be drawn, so that each round lays the boxes out anew.
        await new Promise(resolve => setTimeout(resolve, 100));
        const start = performance.now();
        grid.style.display = 'grid';
        await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
        times.push(performance.now() - start);
    }
    grid.remove();
    return times;
}
