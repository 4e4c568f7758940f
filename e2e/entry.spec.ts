/*
 * Checks how the app is entered: by old and new addresses, in a scaled window, without a network
 * and over a failing one. The tests start from a bare `bar.open`, with no login. They look at the
 * page that appears and, where it matters, at the address, the cache headers or the browser's
 * databases.
 */
import { expect, it } from 'vitest';
import { isInstalled } from './support/installed';
import { journey } from './support/journey';

const bar = journey();

// Each row holds the path that is opened, the address it must end at and the page shown there.
// Unknown paths end at the index, queries are kept, and `%26` must stay encoded, or the code would
// be cut off at the ampersand.
it.each([
    ['', '/index', 'index-page'],
    ['zbo-webapp/', '/index', 'index-page'],
    ['nobody/knows?lang=en', '/index?lang=en', 'index-page'],
    ['zbo-webapp/index?lang=en', '/index?lang=en', 'index-page'],
    ['zbo-webapp/update', '/update', 'update-page'],
    ['zbo-webapp/qr-access?code=A1%262', '/qr-access?code=A1%262', 'access-page'],
    ['zbo-webapp/delivery', '/delivery', 'delivery-page'],
    ['zbo-webapp/on-password?result=SUCCESS', '/on-password?result=SUCCESS', 'on-password-update-result-page'],
    ['zbo-webapp/on-activate?lang=ES', '/on-activate?lang=ES', 'on-user-activate-result-page'],
    ['zbo-webapp/on-mailchng', '/on-mailchng', 'on-mail-change-result-page'],
    ['zbo-webapp/on-payment/success?id=7', '/on-payment/success?id=7', 'on-payment-success'],
    ['zbo-webapp/on-payment/failure', '/on-payment/failure', 'on-payment-failure'],
])('leads from "/%s" to "%s"', async (path, address, screen) => {
    const page = await bar.open(path);
    await page.getByTestId(screen).waitFor();
    expect(page.url()).toBe(new URL(address, bar.url).href);
    await page.context().close();
});

it('a page that is drawn smaller fills its window, and nothing beside it could be scrolled to', async () => {
    const page = await bar.open();
    await page.getByTestId('login-submit-button').waitFor();
    const frame = page.getByTestId('index-page');
    // The difference is 0 when the content is no wider than its frame, and positive when something
    // could be scrolled to.
    const room = () => frame.evaluate(({ clientWidth, scrollWidth }) => scrollWidth - clientWidth);
    await page.evaluate(() => {
        // Twice the size at half the scale fills the window exactly: 200% * 0.5 = 100%.
        const scale = { width: '200%', height: '200%', level: '0.5' };
        for (const [name, value] of Object.entries(scale))
            document.documentElement.style.setProperty(`--body-scale-${name}`, value);
    });
    const { width } = (await page.locator('login-access').boundingBox())!;
    expect([await room(), width]).toEqual([0, page.viewportSize()!.width]);
    await page.context().close();
});

it('starts again without a network once it has been opened', async () => {
    const page = await bar.open('index?lang=en');
    await page.getByTestId('index-page').waitFor();
    // The network may go only after the installation is complete, otherwise the pages below would
    // have nothing to be loaded from.
    await isInstalled(page);
    await page.context().setOffline(true);

    for (const address of ['delivery', 'update', '']) {
        await page.goto(bar.url + address);
        // The empty address stands for the index page.
        await page.getByTestId(`${address || 'index'}-page`).waitFor();
    }
    const logo = page.getByRole('img', { name: 'Zentabo' });
    await logo.waitFor();
    const drawn = await logo.evaluate(async (image: HTMLImageElement) => {
        await image.decode();
        // `check` tells whether the font is loaded at that moment, so loading has to be over
        // first.
        await document.fonts.ready;
        return [image.naturalWidth > 0, document.fonts.check('16px "Figtree Variable"')];
    });
    expect(drawn).toEqual([true, true]);
    await page.context().close();
});

it('a phone keeps the code that it has, and asks again only for what may change under its name', async () => {
    const keeps = async (path: string) =>
        (await fetch(bar.url + path)).headers.get('cache-control')!.includes('immutable');
    const page = await (await fetch(`${bar.url}qr-access`)).text();
    // Collects the quoted script and style names from the page. The count checked next keeps the
    // loop from passing over an empty list.
    const code = [...page.matchAll(/"([\w-]+\.(?:js|css))"/g)].map(([, file]) => file);
    expect(code.length).toBeGreaterThan(3);
    // The name is compared together with the answer, so a failure says which file it was.
    for (const file of code) expect([file, await keeps(file)]).toEqual([file, true]);
    // These keep their names when their content changes, so they must not be marked immutable.
    for (const file of ['', 'ngsw-worker.js', 'ngsw.json', 'assets/lang/base/es.json'])
        expect([file, await keeps(file)]).toEqual([file, false]);
});

it.each(['', 'qr-access'])('opens "/%s" although each part of it is lost once on the way', async path => {
    // The manifest gives a page on this origin without starting the app, so the route is in place
    // before the first script is asked for.
    const page = await bar.open('manifest.webmanifest');
    const lost = new Set<string>();
    await page.route(/\.js$|\/lang\//, (route, request) => {
        // The last two parts of the address tell files of the same name in different folders
        // apart: `lang/base/es.json` counts as `base/es.json`.
        const name = request.url().split('/').slice(-2).join('/');
        // A name that has failed once is let through, so the app gets there only by asking again.
        if (lost.has(name)) return route.continue();
        lost.add(name);
        return route.abort();
    });
    await page.goto(bar.url + path);
    await page.getByTestId(`${path ? 'access' : 'index'}-page`).waitFor();
    // Proves that enough was really lost on the way for the test to mean something.
    expect(lost.size).toBeGreaterThan(3);
    await expect.poll(() => page.locator('body').innerText()).not.toContain('@');
    const databases = () => page.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name));
    await expect.poll(databases).toContain('__zbodb');
    await page.context().close();
});
