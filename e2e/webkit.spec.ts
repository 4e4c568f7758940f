/*
 * Takes a guest's order from the table's link to the request for the bill in WebKit, over a line
 * that spoils files. The phone goes through `line.url`, while the owner follows the venue directly
 * at `demo.url`, so only the guest suffers from the line. The ticket that the owner receives at
 * the end decides whether it all worked.
 */
import { expect, it, onTestFinished } from 'vitest';
import { openDemo } from './support/demo';
import { poorLine } from './support/poor-line';
import { followBar, freeTables, linkOf, positionOf } from './support/tables';
import { WebKit, hasWebKit } from './support/webkit';

/** How often the page has asked the server for a session. */
const ARRIVALS = `return performance.getEntriesByType('resource').filter(({ name }) => name.includes('access.php')).length`;
/**
 * An arrow function has no `arguments` of its own, so `arguments[0]` is the position handed to the
 * script. The timeout lets the call return before the answer comes, as with a real device.
 */
const TELL_POSITION = `const tell = done => void setTimeout(done, 0, { coords: arguments[0], timestamp: Date.now() });
    Object.assign(navigator.geolocation, { getCurrentPosition: tell, watchPosition: tell });`;
/** On the page that stands in for PayPal. */
const CANCEL = `const button = document.querySelector('[value=cancel]'); button?.click(); return !!button`;

it.skipIf(!hasWebKit())(
    'a guest with an iPhone orders, and asks to pay after a look at PayPal, although files are lost once',
    async () => {
        const demo = await openDemo();
        onTestFinished(() => demo.close());
        const phone = await WebKit.launch();
        // What WebKit announces looks like an import, but is not remembered as one.
        const line = await poorLine(demo.url, 'cut', path => /\.(js|css|json)$/.test(path), false);
        const owner = await followBar(demo.url);
        const [table] = freeTables(owner);
        await phone.open(line.url + linkOf(owner, table));
        await phone.run(TELL_POSITION, positionOf(owner));
        await phone.tap('guest-make-order');
        // Lost files must not have made the page start over and ask for a second session.
        expect(await phone.run(ARRIVALS)).toBe(1);
        // The 7.20 on the ticket at the end is for these three pieces.
        for (let count = 0; count < 3; count++) {
            await phone.tap('order-product-gilda-thumbnail', 'productview-add-button');
        }
        await phone.tap('order-submit-ticket', 'modal-alert-button-ok');
        await phone.tap('guest-pay-bill', 'payment-show-button', 'paypal-button');
        // While the pages change, the script may fail. The error then becomes text, which is not
        // `true`, and the poll tries again.
        await expect.poll(() => phone.run(CANCEL).catch(String)).toBe(true);
        await phone.tap('paymentcancel-done-button');
        // That loads the page anew, which would forget what it was told too early.
        await phone.sees('guest-pay-bill');
        await phone.run(TELL_POSITION, positionOf(owner));
        await phone.tap('guest-pay-bill', 'payment-show-button', 'payment-cash-button');
        await phone.tap('modal-alert-button-ok', 'ticketcash-submit-button');
        await expect
            .poll(async () => (await owner.catchUp(), owner.all('TICKET').at(-1)))
            .toMatchObject({ status: 'PP', price: '7.20' });
        // Shows that the line really did harm; otherwise the test could pass over a good one.
        expect(line.spoilt.size).toBeGreaterThan(40);
        line.close();
    },
);
