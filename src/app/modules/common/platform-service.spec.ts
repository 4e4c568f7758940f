// @vitest-environment jsdom
import { Injector, runInInjectionContext } from '@angular/core';
import { Router } from '@angular/router';
import { BehaviorSubject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { browserName } from './device';
import { platformService } from './platform-service';

const COMPUTER = 'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0 Safari/537.36';
const PHONE =
    'Mozilla/5.0 (Linux; Android 15) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0 Mobile Safari/537.36';
/**
 * Differs from the phone's agent by the one word " Mobile", so nothing else can decide between the
 * two rows.
 */
const TABLET = PHONE.replace(' Mobile', '');
const PAD =
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1 (KHTML, like Gecko) Version/18 Safari/605.1';

let queryParams: BehaviorSubject<Record<string, string>>;
/**
 * Resolves the promise of the latest `navigate` call, so a test decides when the navigation ends.
 */
let finishNavigation: () => void;
const navigate = vi.fn(() => new Promise<void>(resolve => (finishNavigation = resolve)));

beforeEach(() => {
    queryParams = new BehaviorSubject({});
    navigate.mockClear();
    // The service starts out believing the body's theme is "dark" and removes just that class on a
    // change, so the page must begin with it.
    document.body.className = 'dark';
});
afterEach(() => {
    vi.unstubAllGlobals();
    history.replaceState(null, '', '/');
});

/**
 * Builds a service for one device. The globals are stubbed first because its field initialisers
 * read the device, and the address is set before `_initialise` reads it. The constructor queued
 * that step before `ready()` is awaited here, so the layout is settled on return.
 */
async function on(userAgent: string, touch: boolean, query = ''): Promise<platformService> {
    vi.stubGlobal('navigator', { userAgent });
    vi.stubGlobal('matchMedia', () => ({ matches: touch }));
    history.replaceState(null, '', `/index${query}`);
    const router = { navigate, routerState: { root: { queryParams } } };
    const injector = Injector.create({ providers: [{ provide: Router, useValue: router }] });
    const platform = runInInjectionContext(injector, () => new platformService());
    await platform.ready();
    return platform;
}

it.each([
    ['a computer', COMPUTER, false, 'desktop', 'desktop'],
    ['a computer with a touch screen', COMPUTER, true, 'desktop', 'desktop'],
    ['a phone', PHONE, true, 'mobile', 'android,mobile'],
    ['a tablet', TABLET, true, 'desktop', 'android,tablet'],
    ['a tablet that presents itself as a computer', PAD, true, 'desktop', 'ios,tablet'],
])('gives %s the layout of its kind', async (_name, userAgent, touch, layout, platforms) => {
    const platform = await on(userAgent, touch);
    expect([platform._isMobile, platform._isDesktop]).toEqual([layout === 'mobile', layout === 'desktop']);
    expect(platform.platforms().join()).toBe(platforms);
    // Only a computer takes the kiosk setting; on phones and tablets the setter drops it, and the
    // getter stays false.
    platform._isKiosk = true;
    expect(platform._isKiosk).toBe(userAgent === COMPUTER);
});

it('takes the layout from the address, and no other word than the two', async () => {
    // The mode is compared in lower case, so "Mobile" counts. "watch" is ignored, which leaves the
    // computer its own desktop layout.
    expect((await on(COMPUTER, false, '?mode=Mobile'))._isMobile).toBe(true);
    expect((await on(COMPUTER, false, '?mode=watch'))._isDesktop).toBe(true);
});

it('changes the layout when asked, also after the login wrote into the address', async () => {
    const platform = await on(COMPUTER, false);
    // These first non-empty parameters carry no mode and end the service's subscription to the
    // address. A later change must therefore work without it.
    queryParams.next({ token: 'x' });
    const changed = vi.fn();
    platform.OnLayoutChanged.subscribe(changed);
    // Desktop is in force already, so this must not navigate.
    platform._viewMode = 'desktop';
    expect(navigate).not.toHaveBeenCalled();
    history.replaceState({ layers: 1 }, '');
    platform._viewMode = 'MOBILE';
    // Back still closes the open layer: there is no further entry, and this one keeps its mark.
    const options = { queryParamsHandling: 'merge', replaceUrl: true, state: { layers: 1 } };
    expect(navigate).toHaveBeenCalledWith([], { queryParams: { mode: 'mobile' }, ...options });
    // Until now the navigation is pending. The flags change only after it settles, some promise
    // steps later, hence the wait.
    finishNavigation();
    await vi.waitFor(() => expect(platform._isMobile).toBe(true));
    expect(platform._isDesktop).toBe(false);
    expect(changed).toHaveBeenCalledOnce();
});

it('changes theme, scroll bars, keyboard and zoom, and announces each change', async () => {
    const platform = await on(COMPUTER, false);
    const events: string[] = [];
    platform.OnThemeChanged.subscribe(() => events.push('theme'));
    platform.OnKioskChanged.subscribe(() => events.push('kiosk'));
    // Three assignments give one event: the second repeats the theme and the third is no known
    // theme.
    platform._theme = 'light';
    platform._theme = 'light';
    platform._theme = 'pink';
    expect(document.body.className).toBe('light');
    platform._isKiosk = true;
    platform._isKiosk = true;
    // The scroll bars are off already, yet this setter announces without comparing, which gives
    // the second "theme".
    platform._scrollbar = false;
    expect(events).toEqual(['theme', 'kiosk', 'theme']);

    platform._zoomLevel = 0.8;
    const style = document.documentElement.style;
    expect(style.getPropertyValue('--body-scale-width')).toBe('125%');
    expect(style.getPropertyValue('--body-scale-level')).toBe('0.8');
    // (1 - 0.8) * 100 in floating point, not a round 20.
    expect(style.getPropertyValue('--body-zoom-height')).toBe('19.999999999999996%');
});

// An agent may name several browsers, so the rows pin which name wins: OPR over Chrome, Chrome
// over Safari. An agent with no known name gives null.
it.each([
    ['Chrome Safari', 'Chrome'],
    ['Safari', 'Safari'],
    ['Chrome Safari OPR', 'Opera'],
    ['Gecko Firefox', 'Firefox'],
    ['rv:130 Firefox', 'IE'],
    ['curl', null],
])('reads %j as %s', (userAgent, name) => expect(browserName(userAgent)).toBe(name));
