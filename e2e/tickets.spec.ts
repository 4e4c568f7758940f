/*
 * Takes orders from the menu to the payment in a browser, and compares the screen with the pages
 * that each printer got. A follower of the same bar finds free tables, writes settings and helps
 * to look up the printed pages. Three tests are about fast fingers: they halt the animations, tap
 * while a view is still on its way, and then let it go on to see which taps have counted.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { textOf } from '../server/printing/text-pdf';
import { insert, update } from '../server/testing/venue';
import { testCertificate } from '../src/app/modules/model/testing/test-certificate';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { TicketsTab } from './screens/tickets-tab';
import { PHONE, TABLET, WAITER, journey } from './support/journey';
import { printedPages } from './support/paper';
import { codeOn } from './support/sheet-codes';
import { followBar, freeTables } from './support/tables';

const bar = journey();

/** However slow the machine is, what comes now comes at once. Answers what lets the page go on. */
async function halt(page: Page): Promise<() => Promise<unknown>> {
    // Playwright offers these sessions for Chromium only, so tests that halt a page need that
    // engine.
    const devtools = await page.context().newCDPSession(page);
    await devtools.send('Animation.enable');
    const play = (playbackRate: number) => devtools.send('Animation.setPlaybackRate', { playbackRate });
    // A rate of 0 stops animations where they are, and 1 is their usual speed. Scripts and
    // requests go on, so a tap still has its effect.
    await play(0);
    return () => play(1);
}

it('an order reaches the kitchen once, is served, paid in cash, and printed with the change', async () => {
    const staff = await followBar(bar.url);
    const { page } = await bar.enter(WAITER, PHONE);
    const paper = (printer: string) => printedPages(bar.dataDir, staff, printer).map(textOf);
    await new TablesTab(page).card(6).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tap('cervezas', 'cana', 'cana');
    // The croquettes are tapped from the start of the menu, so the way leads back there from the
    // beers.
    await menu.home();
    await menu.tap('croquetas_de_jamon');
    await menu.finish('prepare');
    const slip = ['Nueva comanda', 'Nuevos productos', '1 x [23] Croquetas de jamón'];
    // The outer list has exactly one entry, so a second slip would fail here. Within the slip,
    // further lines are allowed.
    await expect.poll(() => paper('cocina')).toEqual([expect.arrayContaining(slip)]);

    const tickets = await new TicketsTab(page).open();
    await tickets.show(6);
    await tickets.at('prepare-button').click();
    await tickets.at('paycash-button').click();
    // The cash is given in cents: 2000 is 20.00, and less the total of 12.10 that leaves 7.90. The
    // screen writes it with a comma, the paper below with a point.
    expect(await tickets.takeCash(2000)).toBe('Cambio 7,90€');
    const lines = ['2 Caña 1.80€ 3.60€', 'Pagado en efectivo', 'Total 12.10€', 'Entregado 20.00€', 'Cambio 7.90€'];
    await expect.poll(() => paper('barra')).toEqual([expect.arrayContaining(lines)]);
    await tickets.at('header-price').waitFor({ state: 'detached' });
    // Counted again at the end, since serving or paying could have sent the kitchen another slip.
    expect([paper('cocina').length, paper('plancha').length]).toEqual([1, 0]);
});

it('a second tap of a hasty finger does nothing to the order that has moved up to its place', async () => {
    const { page } = await bar.enter(WAITER, TABLET);
    const tickets = await new TicketsTab(page).open();
    await page.getByTestId('tabtickets-options-button').click();
    await page.getByTestId('tabtickets-pay-check').click();
    await page.getByTestId('tabtickets-options-area').click();
    const [served, next] = await tickets.numbers();
    // A trial click waits until the button stands still and can be hit, but does not press it.
    // Only then is its place worth measuring.
    await tickets.ready(served).click({ trial: true });
    const { x, y, width, height } = (await tickets.ready(served).boundingBox())!;
    // The mouse hits whatever lies at this point by then. A click through the locator would look
    // for its own button again and so miss the case.
    const tap = () => page.mouse.click(x + width / 2, y + height / 2);

    const goOn = await halt(page);
    await tap();
    await tickets.ready(served).waitFor({ state: 'detached' });
    // The first order is gone, and the next may have moved under the same point while the
    // animations stand still.
    await tap();
    await goOn();
    // Had the second tap counted, this button would be gone already and the click would fail.
    await tickets.ready(next).click();
    await tickets.ready(next).waitFor({ state: 'detached' });
    await page.context().close();
});

it('a dialog takes no second tap of a hasty finger, and each key of who types by heart', async () => {
    const { page } = await bar.enter(WAITER, PHONE);
    const tickets = await new TicketsTab(page).open();
    const pay = tickets.card(8).getByTestId('ticketthumb-paycash-button');
    await pay.click({ trial: true });
    const accept = page.getByTestId('ticketcash-submit-button');
    const { x, y, width, height } = (await pay.boundingBox())!;
    // Started before the click and awaited after it. The loop runs within the page and looks at
    // each frame, so it meets the first moments of the dialog, for which a call from outside could
    // come too late.
    const underFinger = page.evaluate(
        async ([x, y]) => {
            const frame = () => new Promise(resolve => requestAnimationFrame(resolve));
            const look = () => document.elementFromPoint(x, y)!;
            while (look().closest('[data-id=ticketthumb-paycash-button]')) await frame();
            // One more frame passes before the look, after the button has ceased to be on top.
            await frame();
            return look().className;
        },
        [x + width / 2, y + height / 2],
    );
    await pay.click();
    // At this spot a second tap meets the cover, and so no button of the dialog.
    expect(await underFinger).toBe('zb-cover');
    await page.getByTestId('ticketcash-cancel-button').click();
    await accept.waitFor({ state: 'detached' });

    // From here on the dialog is stuck in its opening, and the keys have to work all the same.
    const goOn = await halt(page);
    await pay.click();
    await accept.waitFor();
    for (const digit of '2000') {
        const key = (await page.getByTestId(`ticketcash-numpad_${digit}`).boundingBox())!;
        // Taps at bare coordinates, as the touchscreen does not wait for a key to be ready as a
        // locator would.
        await page.touchscreen.tap(key.x + key.width / 2, key.y + key.height / 2);
    }
    await goOn();
    // Digits move in from the right as cents, so all four have to count: with one zero lost this
    // would be 2.00.
    await expect.poll(() => page.locator('ion-modal input').first().inputValue()).toBe('20.00');
    await page.getByTestId('ticketcash-cancel-button').click();
    await accept.waitFor({ state: 'detached' });
    // Passes only if nothing is left lying over the button after the dialog has closed.
    await pay.click({ trial: true });
    await page.context().close();
});

it('whoever knows the menu by heart taps on at once in a table or an order that has just opened', async () => {
    // Tables without a supplement come first in this list, which leaves the price of one caña,
    // 1,80, for the check below.
    const [table] = freeTables(await followBar(bar.url));
    const { page } = await bar.enter(WAITER, PHONE);
    const card = new TablesTab(page).card(table);
    await card.click({ trial: true });
    let goOn = await halt(page);
    await card.click();
    const menu = await new OrderMenu(page).shown();
    // These taps have to succeed while the animation that opens the order is halted.
    await menu.tap('cervezas', 'cana');
    expect(await menu.order).toContain('1,80');
    await goOn();
    await menu.finish('prepare');

    const tickets = await new TicketsTab(page).open();
    await tickets.card(table).click({ trial: true });
    goOn = await halt(page);
    await tickets.show(table);
    // Shows that the button can be hit before the order has finished opening, without paying
    // anything.
    await tickets.at('paycard-button').click({ trial: true });
    await goOn();
    await page.context().close();
});

it('splits the bill of two, and writes an invoice for the company of one of them', async () => {
    const staff = await followBar(bar.url);
    const { page } = await bar.enter(WAITER, TABLET);
    await new TablesTab(page).card(9).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tap('gilda', 'gilda', 'agua_mineral');
    await menu.finish('prepare');

    const tickets = await new TicketsTab(page).open();
    await tickets.show(9);
    await tickets.choose('split');
    // Moves both Gildas at once. At 2,40 each they make the 4,80 below, and the water stays with
    // the other guest.
    await page.getByTestId('productticket-expand_Gilda_selectall-check').click();
    await tickets.at('submit-split').click();
    // The part is shown: the two Gildas, which the company pays.
    await expect.poll(() => tickets.at('header-price').textContent()).toContain('4,80');
    await tickets.at('paycard-button').click();
    await tickets.at('header-price').waitFor({ state: 'detached' });
    // The part is paid by now, so it is looked up among all tickets. The warning tells that the
    // paid one is shown, not the open rest.
    await (await tickets.open('all')).show(9);
    await tickets.at('paid-warning').waitFor();
    await tickets.choose('invoice');
    const client = { name: 'Talleres Ebro, S.L.', taxid: 'B60599263', address: 'Calle Mayor, 3' };
    const town = { postalcode: '47001', region: 'Valladolid' };
    // The keys double as names of the fields: taxid is typed into clientedit-taxid-text.
    for (const [field, text] of Object.entries({ ...client, ...town })) {
        await page.getByTestId(`clientedit-${field}-text`).locator('input').fill(text);
    }
    await page.getByTestId('ticketinvoice-create-button').click();
    const paper = () => printedPages(bar.dataDir, staff, 'barra').flatMap(textOf);
    await expect.poll(paper).toEqual(expect.arrayContaining(['Talleres Ebro, S.L.', 'Total 4.80€']));
    await page.context().close();
});

it('a signed receipt adds up, and its code leads to the tax office', async () => {
    const owner = await followBar(bar.url);
    const { place } = owner.target;
    const { key, certificate } = await testCertificate();
    const fiscal = insert('ADDRESS', { formatted: 'Gran Vía 1, Bilbao, Bizkaia' });
    await owner.sync(
        fiscal,
        insert('PLACEOPT', { place, opkey: 'optionBaiEnabled', value: '1' }),
        insert('PLACELINK', {
            place,
            link: 'pemcert',
            url: null,
            b64: Buffer.from(key + certificate).toString('base64'),
        }),
    );
    // The venue refers to the address by its id, so this has to follow the sync that stored the
    // address.
    await owner.sync(update('PLACE', place!, { taxid: 'B12345678', fiscal: owner.idOf(fiscal) }));

    const { page } = await bar.enter(WAITER, TABLET);
    const [table] = freeTables(owner);
    await new TablesTab(page).card(table).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tap('gilda', 'gilda', 'agua_mineral');
    await menu.finish('prepare');
    const tickets = await new TicketsTab(page).open();
    await tickets.show(table);
    // Counts what this printer has put out so far, so that the slice below leaves only the pages
    // that come after.
    const printed = printedPages(bar.dataDir, owner, 'barra').length;
    await tickets.choose('print');
    const receipts = () => printedPages(bar.dataDir, owner, 'barra').slice(printed);
    await expect.poll(receipts).toHaveLength(1);
    const [receipt] = receipts();
    const lines = textOf(receipt);
    // Takes the amount at the very end of a line: "2 Caña 1.80€ 3.60€" gives 3.6, and "1,234.50€"
    // gives 1234.5. A line that ends otherwise makes the test fail.
    const last = (line: string) => Number(/(-?[\d,]+\.\d\d)€$/.exec(line)![1].replace(',', ''));
    const sumOf = (start: RegExp) => lines.filter(line => start.test(line)).reduce((sum, line) => sum + last(line), 0);
    // Without this check, sums over no lines at all would be 0 and agree with each other.
    expect(sumOf(/^Total /)).toBeGreaterThan(0);
    // Lines that begin with a count are the products. Sums of decimal fractions can differ in the
    // last digits, hence toBeCloseTo.
    expect(sumOf(/^\d+ /)).toBeCloseTo(sumOf(/^Total /));
    expect(sumOf(/^(Base|IVA) /)).toBeCloseTo(sumOf(/^Total /));
    const id = lines.find(line => line.startsWith('TBAI-'));
    // codeOn replaces the content of the page it gets, so it works on a new one. Without a
    // readable code, the URL throws.
    const code = new URL((await codeOn(await page.context().newPage(), receipt))!);
    expect([code.searchParams.get('id'), Number(code.searchParams.get('i'))]).toEqual([id, sumOf(/^Total /)]);
    await page.context().close();
});
