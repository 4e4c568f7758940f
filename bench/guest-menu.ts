import type { CDPSession, Page } from 'playwright-core';
import { openDemo } from '../e2e/support/demo';
import { followBar, linkOf, phoneAt } from '../e2e/support/tables';
import { Bench, Figure, figure, median } from './measure';
import { transferred, type Transfer } from './transfer';
import { plainPage, weaken } from './weak-line';

const TABLE = 4;
const ROUNDS = 5;
const ORDER = '[data-id="guest-make-order"]';
const DISH = 'ui-order .zb-product';
const PHOTO = 'ui-guest header img.picture:not(.hidden)';
const LOGIN = '[data-id="login-submit-button"]';
/** The server packs no answers for its own machine. */
const FAR = { extraHTTPHeaders: { 'x-forwarded-for': '192.0.2.1' } };

/** What crosses the network from the scanned address until a guest can order. The floor is the same content at its smallest. */
export const guestMenuBytes: Bench = () =>
    atTable(async visit => {
        const { bytes, smallest } = await visit((page, network, url) => transferred(page, network, url, ORDER));
        return figure('guest-menu-bytes', 'B', bytes, smallest);
    });

/** The same in time, on a weak line and a slow phone. */
export const guestMenu: Bench = () => firstVisit('guest-menu', ORDER);
/** Until the venue's photo stands there as well. */
export const guestPhoto: Bench = () => firstVisit('guest-photo', PHOTO);
/** Until the dishes do, when a guest taps at once. */
export const guestFirstTap: Bench = () => firstVisit('guest-first-tap', DISH);
/** The same for a person of the staff who opens the application for the first time. */
export const loginForm: Bench = () => firstVisit('login-form', LOGIN, url => new URL('/', url).href);

/** The floor is a plain page of as many bytes. */
function firstVisit(name: string, wanted: string, address = (url: string) => url): Promise<Figure> {
    return atTable(async visit => {
        const [times, floors]: [number[], number[]] = [[], []];
        for (let round = 0; round < ROUNDS; round++) {
            const { ms, bytes } = await visit(async (page, network, url) => {
                await weaken(network);
                if (wanted === DISH) await page.addInitScript(tapOnceShown, ORDER);
                return transferred(page, network, address(url), wanted);
            });
            times.push(ms);
            floors.push((await visit((page, network) => plainPage(page, network, bytes))).ms);
        }
        return figure(name, 'ms', Math.round(median(times)), Math.round(median(floors)));
    });
}

function tapOnceShown(selector: string): void {
    const look = () => {
        const button = document.querySelector<HTMLElement>(selector);
        if (button?.checkVisibility()) button.click();
        else requestAnimationFrame(look);
    };
    look();
}

type Visit = (work: (page: Page, network: CDPSession, url: string) => Promise<Transfer>) => Promise<Transfer>;

/** Every visit is the first one of a phone. */
async function atTable<T>(work: (visit: Visit) => Promise<T>): Promise<T> {
    const demo = await openDemo();
    try {
        const owner = await followBar(demo.url);
        return await work(async open => {
            // The offline worker stores the rest of the application later, while the guest already reads.
            const page = await phoneAt(demo.browser, owner, 'about:blank', { serviceWorkers: 'block', ...FAR });
            // To hand each line to whoever listens takes longer than to write it, and nobody listens to a guest's phone.
            await page.addInitScript(() => (console.log = () => undefined));
            const network = await page.context().newCDPSession(page);
            try {
                return await open(page, network, demo.url + linkOf(owner, TABLE));
            } finally {
                await page.context().close();
            }
        });
    } finally {
        await demo.close();
    }
}
