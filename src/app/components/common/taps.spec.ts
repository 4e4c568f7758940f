/*
 * Checks when a second tap is kept from something that has just come under the finger. `under`
 * names the element at that place; changing it plays the part of a redrawn screen, and the fake
 * `elementsFromPoint` reports it to the service. The tests then advance the clock and look at
 * whether the cover is hidden, or at which element can be reached.
 */
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { tapService } from '../../modules/common/tap-service';

const FRAME_MS = 16;

let under: Element;
const cover = () => document.querySelector<HTMLElement>('.zb-cover')!;
/**
 * Browsers give a click from a finger or mouse a `detail` of at least 1, and one from the keyboard
 * 0.
 */
const tapped = (type: string, detail = 1) => under.dispatchEvent(new MouseEvent(type, { detail, bubbles: true }));

beforeEach(() => {
    vi.useFakeTimers();
    document.body.innerHTML = `
        <button id="pay"><b></b><i></i></button><button id="next"></button><div id="around"></div>
        <ui-ticket-select>
            <div><button class="face" id="beers"></button></div>
            <div><button class="face" id="beer"></button><button class="drop" id="bin"></button></div>
        </ui-ticket-select>`;
    // Nothing is laid out here: one thing at a time is under the finger.
    document.elementsFromPoint = () => {
        // In a card the bin lies over the product, so the list is reversed to put the later
        // element on top. An element whose `pointerEvents` is `none` drops out, which leaves the
        // product to be reached.
        const card = under.matches('.drop') ? under.parentElement!.querySelectorAll<HTMLElement>('.drop, .face') : [];
        const inReach = [...card].reverse().filter(({ style }) => style.pointerEvents !== 'none');
        return [...(cover().hidden ? [] : [cover()]), ...(inReach.length ? inReach : [under])];
    };
    // Asking for the service creates it, after the clock, the page and the fake lookup are in
    // place.
    TestBed.inject(tapService);
});
afterEach(() => vi.useRealTimers());

it.each([
    ['another button', '#pay', '#next', true],
    ['what lies around a dialog', '#pay', '#around', true],
    ['the same button, drawn anew', '#pay b', '#pay i', false],
    ['what takes another product away', '#beers', '#bin', true],
    ['a product where its group was, which is tapped by heart', '#beers', '#beer', false],
])('a second tap at once, on %s', (_what, first, second, isCovered) => {
    under = document.querySelector(first)!;
    tapped('click');
    vi.advanceTimersByTime(300);
    under = document.querySelector(second)!;
    // The change comes 300 ms after the tap and one frame lets it be noticed. Where a cover is
    // due, it is still there at 616 ms and gone by 766 ms.
    vi.advanceTimersByTime(FRAME_MS);
    expect(cover().hidden).toBe(!isCovered);
    vi.advanceTimersByTime(300);
    expect(cover().hidden).toBe(!isCovered);
    vi.advanceTimersByTime(150);
    expect(cover().hidden).toBe(true);
});

it('whoever taps four loaves in the corner of their card gets four: the bin there takes no taps until the finger rests', () => {
    const [loaf, bin] = ['#beer', '#bin'].map(id => document.querySelector(id)!);
    const reached = () => document.elementsFromPoint(0, 0)[0];
    under = loaf;
    for (let count = 0; count < 4; count++) {
        loaf.dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }));
        // It comes with the first one.
        under = bin;
        // The taps come 600 ms apart, and after each wait the loaf is still on top. The bin is
        // reached 600 + 1,000 = 1,600 ms after the last tap.
        vi.advanceTimersByTime(600);
        expect(reached()).toBe(loaf);
    }
    vi.advanceTimersByTime(1_000);
    expect(reached()).toBe(bin);
});

it('what comes to a finger in two steps is covered no longer than what comes at once', () => {
    under = document.querySelector('#pay')!;
    tapped('click');
    for (const step of ['#around', '#next']) {
        under = document.querySelector(step)!;
        vi.advanceTimersByTime(300);
        // The first change is still covered after 300 ms. The second one comes at that moment, yet
        // the cover is gone at 600 ms, so it does not start the time anew.
        expect(cover().hidden).toBe(step === '#next');
    }
});

it.each(['pointerdown', 'pointerup'])('what comes before the %s of a second tap is covered, painted or not', moment => {
    under = document.querySelector('#pay')!;
    tapped('click');
    under = document.querySelector('#next')!;
    // No time passes between the change and this event, so no frame can have noticed the change;
    // the event itself has to bring the cover.
    tapped(moment);
    expect(cover().hidden).toBe(false);
});

it('whoever uses the keyboard has no finger on the screen', () => {
    under = document.querySelector('#pay')!;
    tapped('click', 0);
    under = document.querySelector('#next')!;
    vi.advanceTimersByTime(FRAME_MS);
    expect(cover().hidden).toBe(true);
});
