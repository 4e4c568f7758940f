import { LoginScreen } from '../e2e/screens/login';
import { DEMO_PASSWORD, openDemo, WAITER } from '../e2e/support/demo';
import { PHONE } from '../e2e/support/devices';
import { Bench, Figure, figure, median } from './measure';
import { drawnAfter } from './taking-orders';
import { plainPage, weaken } from './weak-line';

const ROUNDS = 5;
/** So long a person types name and password. */
const TYPING_MS = 6_000;
/** The offline worker would bring the application while the first rounds run. The server packs no answers for its own machine. */
const WAITERS = {
    ...PHONE,
    locale: 'es-ES',
    serviceWorkers: 'block',
    extraHTTPHeaders: { 'x-forwarded-for': '192.0.2.1' },
} as const;

const LOGIN = '[data-id="login-submit-button"]';
const VENUE = '[data-id^="user-place-"][data-id$="-select"]';
const TABLE = '[data-id="tablesthumb-table-12-button"] button';
const PRODUCT = 'ui-ticket-select .zb-product:not(.tool)';

/** A waiter's first login on a weak line and a slow phone, until the tables are drawn. */
export const firstLogin: Bench = () => onFirstDay('first-login', (login, choice) => login + choice);
/** Then from the first tap on a table until the first products are drawn. */
export const firstTable: Bench = () => onFirstDay('first-table', (_login, _choice, tap) => tap);

/** The floor is an empty page: the code of the next screen can be there before it is asked for. */
async function onFirstDay(
    name: string,
    waited: (login: number, choice: number, tap: number) => number,
): Promise<Figure> {
    const demo = await openDemo();
    try {
        const [times, floors]: [number[], number[]] = [[], []];
        for (let round = 0; round < ROUNDS; round++) {
            const context = await demo.browser.newContext(WAITERS);
            const page = await context.newPage();
            await page.addInitScript(() => (console.log = () => undefined));
            const network = await context.newCDPSession(page);
            await weaken(network);
            await page.goto(demo.url);
            const form = await new LoginScreen(page).shown();
            await page.waitForTimeout(TYPING_MS);
            await form.fill(WAITER, DEMO_PASSWORD);
            const login = await drawnAfter(page, LOGIN, VENUE);
            const choice = await drawnAfter(page, VENUE, TABLE);
            times.push(waited(login, choice, await drawnAfter(page, TABLE, PRODUCT)));
            floors.push((await plainPage(page, network, 0)).ms);
            await context.close();
        }
        return figure(name, 'ms', Math.round(median(times)), Math.round(median(floors)));
    } finally {
        await demo.close();
    }
}
