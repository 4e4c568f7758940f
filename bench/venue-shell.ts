import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { LoginScreen } from '../e2e/screens/login';
import { launchBrowser } from '../e2e/support/demo';
import { DEMO_OWNER } from '../server/settings';
import { Child, childServer } from '../server/testing/child';
import { PASSWORD } from '../server/testing/serve';
import { Follower } from '../server/testing/venue';
import { Bench, Figure, figure, median } from './measure';

const ROUNDS = 7;
/** The offline worker would store the application while the first rounds run. */
const BROWSER = { locale: 'es-ES', serviceWorkers: 'block' } as const;
const SHELL = '[data-id="placeview-lpanel-view"]';
const VENUE = '[data-id="user-place-bar_la_esquina-select"]';
const PLAIN = '[data-id="on-payment-success"]';
const LOGIN = '[data-id="login-submit-button"]';

/**
 * From the tap on the login button, through the choice of the demo venue, until a person can work in it. The floor is
 * what the server needs for the same answers.
 */
export const loginToVenue: Bench = () =>
    inBrowser(async (browser, server) => {
        const times: number[] = [];
        const floors: number[] = [];
        for (let round = 0; round < ROUNDS; round++) {
            const device = await browser.newContext(BROWSER);
            times.push(await login(await filledForm(device, server.url)));
            await device.close();
            floors.push(await bareAnswers(server, round));
        }
        return figure('login-to-venue', 'ms', Math.round(median(times)), Math.round(median(floors)));
    });

/**
 * From the opening of a page until a person can work in the venue that the device has stored. The floor is a page of
 * the application that only shows a text.
 */
export const restartToVenue: Bench = () =>
    inBrowser(async (browser, server) => {
        const device = await browser.newContext(BROWSER);
        const first = await filledForm(device, server.url);
        await login(first);
        await settled(first);
        const [times, floors]: [number[], number[]] = [[], []];
        // The second start of a device asks the server for everything once more.
        for (let round = -2; round < ROUNDS; round++) {
            const time = await opened(device, server.url, SHELL);
            const floor = await opened(device, `${server.url}on-payment/success`, PLAIN);
            if (round < 0) continue;
            times.push(time);
            floors.push(floor);
        }
        return figure('restart-to-venue', 'ms', Math.round(median(times)), Math.round(median(floors)));
    });

async function inBrowser(work: (browser: Browser, server: Child) => Promise<Figure>): Promise<Figure> {
    const dataDir = await mkdtemp(join(tmpdir(), 'zentabo-'));
    const server = await (await childServer())(dataDir);
    const browser = await launchBrowser();
    try {
        return await work(browser, server);
    } finally {
        await browser.close();
        await server.stop();
        await rm(dataDir, { recursive: true, force: true });
    }
}

/** A page with the filled form of the staff entry, at rest. */
async function filledForm(context: BrowserContext, url: string): Promise<Page> {
    const page = await context.newPage();
    await page.goto(url);
    const form = new LoginScreen(page);
    await form.fill(DEMO_OWNER, PASSWORD);
    await form.remember();
    await page.waitForLoadState('networkidle');
    return page;
}

/** Taps as soon as there is something to tap on. */
function login(page: Page): Promise<number> {
    return page.evaluate(
        async ([button, venue, shell]) => {
            const shown = async (selector: string) => {
                for (;;) {
                    const element = document.querySelector<HTMLElement>(selector);
                    if (element?.checkVisibility()) return element;
                    await new Promise(resolve => setTimeout(resolve, 2));
                }
            };
            const start = performance.now();
            (await shown(button)).click();
            (await shown(venue)).click();
            await shown(shell);
            return performance.now() - start;
        },
        [LOGIN, VENUE, SHELL] as const,
    );
}

/** From the start of the navigation until `selector` shows. */
async function opened(context: BrowserContext, url: string, selector: string): Promise<number> {
    const page = await context.newPage();
    await page.addInitScript(wanted => {
        const look = () => {
            if (document.querySelector(wanted)?.checkVisibility()) performance.mark('shown');
            else setTimeout(look, 2);
        };
        look();
    }, selector);
    await page.goto(url);
    const shown = await page.waitForFunction(() => performance.getEntriesByName('shown')[0]?.startTime);
    const time = (await shown.jsonValue()) as number;
    await settled(page);
    return time;
}

/** The device writes what it has received a little later. */
async function settled(page: Page): Promise<void> {
    await page.waitForTimeout(1_500);
    await page.close();
}

async function bareAnswers(server: Child, round: number): Promise<number> {
    const start = performance.now();
    const device = server.device(`BROWSER-floor-${round}`);
    await device.login();
    const follower = await new Follower(device).connect();
    await follower.sync();
    follower.target = { place: follower.all('PLACE').find(({ name }) => name === 'Bar La Esquina')!.objid };
    follower.timestamp = '0';
    await follower.sync();
    return performance.now() - start;
}
