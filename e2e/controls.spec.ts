/*
 * Exercises the form controls on a page of their own, `/controls`, instead of inside the app's
 * screens. The controls are built once before the tests, and each test then opens a fresh page
 * through `Controls.open`, so nothing typed in one is left for the next. `Controls` finds fields
 * by their accessible name and reads amounts as drawn, while the kiosk tests go through
 * `terminal`, which first switches the page to on-screen keys. Photos, charts, addresses and lazy
 * panels are checked by what the browser ends up showing, down to single pixels.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Page } from 'playwright-core';
import { beforeAll, describe, expect, it } from 'vitest';
import { isAccessible } from './support/accessible';
import { buildControls } from './support/controls-build';
import { DESKTOP, PHONE, journey } from './support/journey';

// The build may take up to five minutes, far beyond the usual limit for a hook.
beforeAll(buildControls, 300_000);
const bar = journey('controls');

class Controls {
    constructor(readonly page: Page) {}

    static async open(device = DESKTOP): Promise<Controls> {
        const page = await bar.open('/controls', device);
        // Without this wait a test could reach for controls that are not drawn yet.
        await page.getByTestId('controls-page').waitFor();
        return new Controls(page);
    }

    field(name: string) {
        // The exact match keeps a field whose name merely contains the wanted one out of the
        // result.
        return this.page.getByRole('textbox', { name, exact: true });
    }

    /** What a person reads in the field: an amount stands over the digits that make it. */
    async amount(name: string): Promise<string> {
        // The formatted amount is an element beside the input, so the input's own value would not
        // tell what is seen.
        return (await this.page.locator('ui-input', { hasText: name }).locator('.amount').innerText()).trim();
    }

    async keys(...keys: string[]): Promise<void> {
        // The keys are tapped one after the other, each tap awaited, so the order of the arguments
        // is the order of the input.
        for (const key of keys) await this.page.getByTestId(`kiosk-key-${key}`).tap();
    }

    focused(): Promise<string | null> {
        // Gives the `data-id` of the focused element, or null where it has none, as when the focus
        // has fallen back to the body.
        return this.page.evaluate(() => document.activeElement!.getAttribute('data-id'));
    }
}

describe('typed on a keyboard', () => {
    it('an amount is its cents, and a number has its comma', async () => {
        const controls = await Controls.open();
        await controls.field('Precio').first().click();
        // Selecting everything first lets the digits replace the amount that is already there.
        await controls.page.keyboard.press('Control+a');
        await controls.page.keyboard.type('950');
        await expect.poll(() => controls.amount('Precio')).toBe('9.50');
        // The arrow must not move the place of typing: Backspace takes the last digit of 950 and
        // leaves 95, which is 0.95. With the caret before the 0 it would have taken the 5 and left
        // 0.90.
        await controls.page.keyboard.press('ArrowLeft');
        await controls.page.keyboard.press('Backspace');
        await expect.poll(() => controls.amount('Precio')).toBe('0.95');

        const minimum = controls.field('Importe mínimo');
        await minimum.click();
        // This field is a plain number: the comma is typed by hand and shown as a point, and no
        // digits are shifted into cents.
        await controls.page.keyboard.type('9,50');
        await expect.poll(() => minimum.inputValue()).toBe('9.50');
        await controls.page.keyboard.press('Home');
        // The x is dropped and the 1 lands in front. The 2 typed next has to follow it, giving
        // 129.50, which shows that the caret stays where it was although the text was rewritten.
        await controls.page.keyboard.type('1x');
        await expect.poll(() => minimum.inputValue()).toBe('19.50');
        await controls.page.keyboard.type('2');
        await expect.poll(() => minimum.inputValue()).toBe('129.50');
        // Leaving the field and coming back makes the next input replace the content: 12 stands
        // alone and is not added to 129.50.
        await controls.field('Precio').first().click();
        await minimum.click();
        await controls.page.keyboard.type('12');
        await expect.poll(() => minimum.inputValue()).toBe('12');
    });

    it('an amount that is pasted is the amount it reads', async () => {
        const controls = await Controls.open();
        await controls.field('Precio').first().click();
        // The paste is dispatched as an event with its own data, so the test needs neither the
        // system clipboard nor permission to use it.
        await controls.page.evaluate(() => {
            const clipboardData = new DataTransfer();
            clipboardData.setData('text', '12,5 €');
            const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
            document.activeElement!.dispatchEvent(event);
        });
        await expect.poll(() => controls.amount('Precio')).toBe('12.50');
        // After the paste the amount goes on as digits: 12.50 is 1250, a 3 behind it makes 12503,
        // and that reads 125.03.
        await controls.page.keyboard.type('3');
        await expect.poll(() => controls.amount('Precio')).toBe('125.03');
    });

    it('a phone asks for its number keys', async () => {
        const controls = await Controls.open(PHONE);
        const price = controls.page.locator('ui-input', { hasText: 'Precio' }).getByTestId('keyboard-price');
        await price.tap();
        // The attribute is polled after the tap, as it may be set only once the field is in use.
        await expect.poll(() => price.getAttribute('inputmode')).toBe('numeric');
        await price.press('5');
        await expect.poll(() => controls.amount('Precio')).toBe('0.05');
    });
});

describe('on a terminal without a keyboard', () => {
    // Playwright refuses `tap` in a context without touch, so the desktop size is combined with it
    // here.
    const TERMINAL = { ...DESKTOP, hasTouch: true };

    async function terminal(): Promise<Controls> {
        const controls = await Controls.open(TERMINAL);
        await controls.page.getByTestId('controls-kiosk').tap();
        // The switch exchanges the fields for their kiosk form, and a locator used before that
        // could still meet the old ones.
        await controls.page.getByTestId('kbkiosk-text').first().waitFor();
        return controls;
    }

    it('the keys on the screen type into the field, which keeps the focus', async () => {
        const controls = await terminal();
        const minimum = controls.field('Importe mínimo');
        await minimum.tap();
        await controls.keys('9', ',', '5', '0');
        await expect.poll(() => minimum.inputValue()).toBe('9.50');
        // BK takes one character of the text, so 9.50 becomes 9.5 and is not formatted back to two
        // decimals.
        await controls.keys('BK');
        await expect.poll(() => minimum.inputValue()).toBe('9.5');
        await expect.poll(() => controls.focused()).toBe('kbkiosk-number');
        await controls.keys('RT');
        // `and` joins two conditions on the same element, so this waits until the field itself has
        // lost the focus. Only then are the keys expected to go.
        await minimum.and(controls.page.locator(':not(:focus)')).waitFor();
        await controls.page.getByTestId('kiosk-key-9').waitFor({ state: 'hidden' });
    });

    it('who types fast loses no key, although fingers overlap', async () => {
        const controls = await terminal();
        const name = controls.field('Nombre');
        await name.tap();
        await controls.page.getByTestId('kiosk-clear-button').tap();
        // A normal `tap` lifts the finger before the next one comes down. Overlapping touches have
        // to be sent as raw events through the DevTools protocol.
        const screen = await controls.page.context().newCDPSession(controls.page);
        const finger = async (key: string, id: number) => {
            const { x, y, width, height } = (await controls.page.getByTestId(`kiosk-key-${key}`).boundingBox())!;
            // The touch aims at the middle of the key. The id comes from the letter's index in the
            // pair, which tells the two fingers apart.
            return { x: x + width / 2, y: y + height / 2, id };
        };
        for (const pair of ['ca', 'la']) {
            const touchPoints = await Promise.all([...pair].map(finger));
            // The first finger lands alone, then the list with both tells that the second has
            // joined while the first is still down. The empty list at the end lifts both, so for
            // "ca" the c has to count before the a.
            await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: touchPoints.slice(0, 1) });
            await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
            await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
        }
        await expect.poll(() => name.inputValue()).toBe('cala');
        await expect.poll(() => controls.focused()).toBe('kbkiosk-text');
    });

    it('letters follow the language, and a password stays unseen', async () => {
        const controls = await terminal();
        const name = controls.field('Nombre');
        await name.tap();
        // The field starts with a text of its own, which would otherwise stand before what is
        // typed.
        await controls.page.getByTestId('kiosk-clear-button').tap();
        await controls.page.getByTestId('kiosk-caps-button').tap();
        await controls.keys('Ñ');
        // Capitals stay on until the button is tapped again, hence the second tap before the small
        // o.
        await controls.page.getByTestId('kiosk-caps-button').tap();
        await controls.keys('o');
        await controls.page.getByTestId('kiosk-space-button').tap();
        await controls.page.getByTestId('kiosk-signs-button').tap();
        await controls.keys('€');
        await expect.poll(() => name.inputValue()).toBe('Ño €');
        await controls.page.getByTestId('kiosk-signs-button').tap();

        await controls.page.locator('input[type=password]').tap();
        await controls.keys('q', 'w');
        // The kiosk shows its own copy of the value above the keys. It must hold one dot for each
        // of the two letters and not the letters.
        await expect.poll(() => controls.page.getByTestId('kiosk-value').innerText()).toBe('••');
    });

    it('what is typed into stays in sight above the keys', async () => {
        const { page } = await terminal();
        const fields = page.getByTestId('kbkiosk-text').locator('visible=true');
        // The last visible field is taken because the keys come up from below and would cover it
        // first.
        const last = fields.last();
        await last.tap();
        const keys = page.getByTestId('kiosk-close-button');
        // Measures from the top of the field to the top of the close button. Both positions are
        // read anew on each poll, since the page may still be moving.
        const room = async () => (await keys.boundingBox())!.y - (await last.boundingBox())!.y;
        await expect.poll(room).toBeGreaterThan(40);
        await keys.tap();
        // Closing the keys has to give the page its full 900 pixels back.
        await expect.poll(() => page.getByTestId('controls-page').boundingBox()).toMatchObject({ height: 900 });
    });

    it('a list over the screen is searched in the same way', async () => {
        const controls = await terminal();
        await controls.page.getByTestId('picker-show-option').first().tap();
        await controls.page.getByTestId('picker-search-bar').getByRole('textbox').tap();
        await controls.keys('i', 'n', 'g');
        // The three letters rule out this language but leave others. The fourth key then leaves no
        // match at all, which brings up the card for an empty result.
        await controls.page.getByTestId('picker-espanol_(espana)-option').waitFor({ state: 'detached' });
        await controls.keys('a');
        await controls.page.getByTestId('picker-empty-card').getByText('No hay resultados').waitFor();
        await isAccessible(controls.page);
    });
});

describe('a choice', () => {
    it('counts however the list is left', async () => {
        const { page } = await Controls.open();
        const field = page.getByTestId('picker-show-option').nth(1);
        await field.click();
        await page.getByTestId('picker-mesa_2-option').uncheck();
        // Escape must keep the change just as the close button does further down.
        await page.keyboard.press('Escape');
        await page.getByTestId('picker-close-button').waitFor({ state: 'detached' });
        await expect.poll(() => field.innerText()).not.toContain('Mesa 2');

        await field.click();
        await page.getByTestId('picker-search-bar').getByRole('textbox').fill('a 31');
        await page.getByTestId('picker-mesa_31-option').check();
        // The search has to be cleared first: "a 31" does not occur in "Mesa 1", so that option
        // would not be in the list.
        await page.getByTestId('search-clear').last().click();
        await page.getByTestId('picker-mesa_1-option').check();
        await page.getByTestId('picker-close-button').click();
        // The names stand in the order in which they were chosen, not by number: 4 was there
        // before, then 31, then 1.
        await field.getByText('Mesa 4, Mesa 31, Mesa 1').waitFor();
    });
});

/** A photo of 1200 x 800, red on its left half and blue on its right, held so that the left side was up. */
async function lyingPhoto(page: Page): Promise<Buffer> {
    // The picture is drawn in the page because the browser brings a canvas and a JPEG encoder
    // along. Only the part behind the comma of the data URL is base64.
    const data = await page.evaluate(() => {
        const canvas = document.createElement('canvas');
        [canvas.width, canvas.height] = [1200, 800];
        const surface = canvas.getContext('2d')!;
        surface.fillStyle = 'red';
        surface.fillRect(0, 0, 600, 800);
        surface.fillStyle = 'blue';
        surface.fillRect(600, 0, 600, 800);
        return canvas.toDataURL('image/jpeg').split(',')[1];
    });
    const photo = Buffer.from(data, 'base64');
    const exif = 'ffe10022457869660000' + '4d4d002a00000008' + '0001' + '011200030000000100060000' + '00000000';
    // The block is put right behind the two bytes that open a JPEG. The pixels stay lying, and
    // only this block tells how the photo was held.
    return Buffer.concat([photo.subarray(0, 2), Buffer.from(exif, 'hex'), photo.subarray(2)]);
}

it('a photo is turned upright once, cropped and made small', async () => {
    const { page } = await Controls.open();
    const file = { name: 'photo.jpg', mimeType: 'image/jpeg', buffer: await lyingPhoto(page) };
    await page.getByTestId('image-fileupload-file').setInputFiles(file);
    const source = page.locator('.ngx-ic-source-image');
    await source.waitFor();
    const size = await source.evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight]);
    // Upright, 1200 x 800 becomes 800 x 1200. Scaled to a height of 1024 the width is 800 * 1024 /
    // 1200 = 682.7, rounded to 683. Without the turn the sides would be the other way round.
    expect(size).toEqual([683, 1024]);
    await page.locator('.ngx-ic-cropper').waitFor();
    await page.getByTestId('cropper-submit').click();

    // The selector asks for JPEG data, so the placeholder that stands there before the crop cannot
    // be measured by mistake.
    const picture = page.getByTestId('controls-photo').locator('img[src^="data:image/jpeg"]');
    const seen = await picture.evaluate(async (image: HTMLImageElement) => {
        // Drawing needs decoded pixels, and an image that is merely in the document may not have
        // them yet.
        await image.decode();
        const canvas = document.createElement('canvas');
        const { naturalWidth: width, naturalHeight: height } = image;
        [canvas.width, canvas.height] = [width, height];
        const surface = canvas.getContext('2d')!;
        surface.drawImage(image, 0, 0);
        // One pixel in the middle column is enough. The limit of 200 leaves room for JPEG, which
        // does not keep pure red at exactly 255.
        const isRed = (y: number) => surface.getImageData(width / 2, y, 1, 1).data[0] > 200;
        return { width, height, top: isRed(5), bottom: isRed(height - 5) };
    });
    // Red was the left half and has to be on top now. A second turn would have moved it away from
    // there.
    expect(seen).toEqual({ width: 200, height: 200, top: true, bottom: false });
});

it('a picture that cannot be had stops asking for patience', async () => {
    const { page } = await Controls.open();
    // The image has to leave the document once its source fails, so that nothing goes on looking
    // as if it were loading.
    await page.getByTestId('controls-missing').locator('img').first().waitFor({ state: 'detached' });
});

it('a chart follows its data, also when they come late, and is a picture where it is printed', async () => {
    const { page } = await Controls.open();
    await page.getByTestId('chart-image').waitFor();
    // The length of the encoded canvas stands for what is drawn on it: more lines and colours make
    // a longer text. It is cheap to compare, though it does not say what the chart looks like.
    const seen = (name: string) =>
        page
            .getByTestId(name)
            .getByTestId('chart-screen')
            .evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL().length);
    const [week, late] = [await seen('controls-week'), await seen('controls-late')];
    await page.getByTestId('action-exec-button').first().click();
    // A thousand characters more than before means that a chart has appeared, not just a small
    // change in the drawing.
    await expect.poll(() => seen('controls-late')).toBeGreaterThan(late + 1000);
    expect(await seen('controls-week')).not.toBe(week);
});

it('a file that is no picture is refused aloud and changes nothing', async () => {
    const { page } = await Controls.open();
    // A JSON file goes in under the name and type of a photo, so only its content can give it
    // away.
    const buffer = readFileSync(join(import.meta.dirname, '../package.json'));
    await page
        .getByTestId('image-fileupload-file')
        .setInputFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer });
    await page.getByText('No se puede leer el fichero').waitFor();
    await page.getByTestId('controls-photo').locator('img[src$="product.png"]').waitFor();
    // `count` does not wait, so it is asked after the message has appeared and the decision has
    // been made.
    expect(await page.getByTestId('cropper-submit').count()).toBe(0);
});

it('an address is taken as it was typed where there is no map', async () => {
    const { page } = await Controls.open(PHONE);
    const field = page.getByTestId('address-show-option');
    await field.tap();
    await page.getByTestId('address-street-text').getByRole('textbox').fill('Calle Ledesma');
    await page.getByTestId('address-locality-text').getByRole('textbox').fill('48009 Bilbao');
    await page.getByTestId('address-number-text').getByRole('textbox').fill('5');
    await page.getByTestId('address-door-text').getByRole('textbox').fill('2º B');
    // Submitting is offered only after the address has been validated, even when all fields are
    // filled.
    expect(await page.getByTestId('address-submit-button').count()).toBe(0);
    await page.getByTestId('address-validate-button').tap();
    await page.getByTestId('address-submit-button').tap();
    await field.getByText('Calle Ledesma, 5, 48009 Bilbao, Bizkaia, España').waitFor();
    const { x, width } = (await field.boundingBox())!;
    // The long address must not push the field over the right edge of the phone at 390 pixels.
    expect(x + width).toBeLessThan(390);
    const record = JSON.parse(await page.getByTestId('controls-address').innerText());
    // Without a map nothing is located, so both coordinates stay 0, while the time zone is filled
    // in all the same.
    expect(record).toMatchObject({ number: '5', door: '2º B', timezone: 'Europe/Madrid', latitude: 0, longitude: 0 });
});

it('a costly panel is asked for when it comes into view', async () => {
    const { page } = await Controls.open();
    const seen = page.getByTestId('controls-seen');
    // This has to be seen before scrolling, or the later `true` would prove nothing.
    await expect.poll(() => seen.innerText()).toBe('false');
    await seen.scrollIntoViewIfNeeded();
    await seen.getByText('true').waitFor();
});
