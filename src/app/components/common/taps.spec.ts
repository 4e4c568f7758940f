import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { tapService } from '../../modules/common/tap-service';

const FRAME_MS = 16;

let under: Element;
const cover = () => document.querySelector<HTMLElement>('.zb-cover')!;
const tapped = (type: string, detail = 1) => under.dispatchEvent(new MouseEvent(type, { detail, bubbles: true }));

beforeEach(() => {
    vi.useFakeTimers();
    document.body.innerHTML = `
        <button id="pay"><b></b><i></i></button><button id="next"></button><div id="around"></div>
        <ui-ticket-select>
            <button class="face" id="beers"></button><button class="face" id="beer"></button><button id="drop"></button>
        </ui-ticket-select>`;
    // Nothing is laid out here: one thing at a time is under the finger.
    document.elementsFromPoint = () => (cover().hidden ? [under] : [cover(), under]);
    TestBed.inject(tapService);
});
afterEach(() => vi.useRealTimers());

it.each([
    ['another button', '#pay', '#next', true],
    ['what lies around a dialog', '#pay', '#around', true],
    ['the same button, drawn anew', '#pay b', '#pay i', false],
    ['what takes a product away again', '#beer', '#drop', true],
    ['a product where its group was, which is tapped by heart', '#beers', '#beer', false],
])('a second tap at once, on %s', (_what, first, second, isCovered) => {
    under = document.querySelector(first)!;
    tapped('click');
    vi.advanceTimersByTime(300);
    under = document.querySelector(second)!;
    vi.advanceTimersByTime(FRAME_MS);
    expect(cover().hidden).toBe(!isCovered);
    vi.advanceTimersByTime(300);
    expect(cover().hidden).toBe(!isCovered);
    vi.advanceTimersByTime(150);
    expect(cover().hidden).toBe(true);
});

it('what comes to a finger in two steps is covered no longer than what comes at once', () => {
    under = document.querySelector('#pay')!;
    tapped('click');
    for (const step of ['#around', '#next']) {
        under = document.querySelector(step)!;
        vi.advanceTimersByTime(300);
        expect(cover().hidden).toBe(step === '#next');
    }
});

it.each(['pointerdown', 'pointerup'])('what comes before the %s of a second tap is covered, painted or not', moment => {
    under = document.querySelector('#pay')!;
    tapped('click');
    under = document.querySelector('#next')!;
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
