/*
 * Derives the platform names and the layout from device facts read once at construction, and
 * announces later changes through subjects. Right after construction a queued step takes a mode
 * from the address, sets the two layout flags and begins to follow the router's query parameters.
 * A forced mode outranks what the device suggests, and every layout change ends in `_applyLayout`,
 * which alone writes the flags. Theme and zoom are written to the document where there is one;
 * without it the values are still kept.
 */
import { Injectable, inject } from '@angular/core';
import { Params, Router } from '@angular/router';
import { NEVER, Observable, Subject, fromEvent, takeWhile } from 'rxjs';
import { changeAddress } from './change-address';
import { BrowserName, DeviceFacts, browserName, checkDevice, thisDevice } from './device';

export type PlatformName = 'native' | 'ios' | 'android' | 'mobile' | 'tablet' | 'desktop';
export type LayoutMode = 'mobile' | 'desktop';
export type Theme = 'dark' | 'light';

/** Knows on what the application runs, and how it is laid out: phone or desktop, theme, zoom, keyboard. */
@Injectable({ providedIn: 'root' })
export class platformService {
    readonly OnKioskChanged = new Subject<void>();
    /** The theme or the scroll bars changed. */
    readonly OnThemeChanged = new Subject<void>();
    /** The layout flags changed. */
    readonly OnLayoutChanged = new Subject<void>();
    /**
     * Without a window this neither emits nor completes, so subscribers need no check of their
     * own.
     */
    readonly resize: Observable<unknown> = globalThis.window ? fromEvent(window, 'resize') : NEVER;

    /**
     * Both flags are false until the first `_applyLayout`; after that exactly one is true. Await
     * `ready()` before reading them.
     */
    _isMobile = false;
    _isDesktop = false;

    /**
     * The order of these fields matters: the checks need the device, and `_identify` needs the
     * checks.
     */
    private readonly _device: DeviceFacts = thisDevice();
    private readonly _checks = checkDevice(this._device);
    private readonly _platforms = this._identify();
    private readonly _router = globalThis.document ? inject(Router) : null;
    /**
     * Resolved from the start. The constructor attaches `_initialise` first, so whoever awaits
     * `ready()` runs after it.
     */
    private readonly _ready = Promise.resolve('dom');
    private _browser?: BrowserName | null;
    /**
     * Null while the device decides. Once set it can change to the other mode, but nothing here
     * clears it.
     */
    private _forced: LayoutMode | null = null;
    private _kiosk = false;
    private _bodyTheme: Theme = 'dark';
    private _zoom = 1;
    private _scrollbars = false;

    constructor() {
        void this._ready.then(() => this._initialise());
    }

    /**
     * Falls back to the user agent for "android" and "ios" alone, so it can be true for a name
     * that `platforms()` does not list.
     */
    is(name: PlatformName): boolean {
        if (this._platforms.includes(name)) return true;
        const { userAgent } = this._device;
        if (name === 'android') return userAgent.toLowerCase().includes('android');
        return name === 'ios' && /iPad|iPhone|iPod/.test(userAgent);
    }

    ready(): Promise<string> {
        return this._ready;
    }

    platforms(): readonly PlatformName[] {
        return this._platforms;
    }

    get Browser(): BrowserName | null {
        return (this._browser ??= browserName(this._device.userAgent));
    }

    /**
     * The tablet check goes first: a device that has it counts as mobile only if the iPhone check
     * holds as well.
     */
    get LegacyMobile(): boolean {
        if (this._checks.has('tablet')) return this._checks.has('iphone');
        return this._checks.has('mobile') && this._isMobileSystem;
    }

    get LegacyTablet(): boolean {
        if (this.LegacyMobile || this._checks.has('desktop')) return false;
        return this._checks.has('tablet') && this._isMobileSystem;
    }

    /**
     * Tablets count as desktop too, so this and `LegacyTablet` can both be true.
     */
    get LegacyDesktop(): boolean {
        return !this.LegacyMobile;
    }

    /**
     * Only records the wish; the flags follow at the next `_applyLayout`. An unknown word leaves
     * an earlier wish in place.
     */
    ForceMode(mode: string): void {
        const asked = mode.toLowerCase();
        if (asked === 'desktop' || asked === 'mobile') this._forced = asked;
    }

    /** Asks for a layout; the address keeps it for the next start. */
    set _viewMode(mode: unknown) {
        if (typeof mode !== 'string') return;
        const asked = mode.toLowerCase();
        if (asked !== 'mobile' && asked !== 'desktop') return;
        // Compares with the layout in force by `_forced`, not with the flags, so asking again
        // while the navigation is under way does nothing.
        if (this._layout() === asked) return;
        this.ForceMode(asked);
        console.log(`[FORCE MODE] forcing to '${asked}' and reloading`);
        const moved = this._router && changeAddress(this._router, { mode: asked });
        // Whatever became of the address: the layout that was asked for holds.
        void Promise.resolve(moved).finally(() => this._applyLayout());
    }

    get _isKiosk(): boolean {
        return this._kiosk && !this.HasOwnKeyboard;
    }

    /**
     * Ignored on phones and tablets, without an event, since they bring their own keyboard.
     */
    set _isKiosk(kiosk: boolean) {
        if (this.HasOwnKeyboard || kiosk === this._kiosk) return;
        this._kiosk = kiosk;
        this.OnKioskChanged.next();
        console.log(`[KIOSK] using ${kiosk ? 'virtual' : 'phisical'} keyboard`);
    }

    /** The keyboard on the screen stands on the desktop layout only: elsewhere fields call the system's. */
    get HasScreenKeyboard(): boolean {
        return this._isDesktop && this._isKiosk;
    }

    get _theme(): Theme {
        return this._bodyTheme;
    }

    set _theme(theme: string) {
        if ((theme !== 'dark' && theme !== 'light') || theme === this._bodyTheme) return;
        const classes = globalThis.document?.body.classList;
        // Takes away only the theme's own class, so other classes on the body survive.
        classes?.remove(this._bodyTheme);
        classes?.add(theme);
        this._bodyTheme = theme;
        this.OnThemeChanged.next();
    }

    get _zoomLevel(): number {
        return this._zoom;
    }

    /**
     * The scale sizes are the inverse of the zoom, so that scaled content can fill the same space:
     * 0.8 gives 125% wide, and 125% * 0.8 is 100% again. The zoom must not be 0, because it is
     * divided by.
     */
    set _zoomLevel(zoom: number) {
        if (zoom === this._zoom) return;
        this._zoom = zoom;
        const style = globalThis.document?.documentElement.style;
        style?.setProperty('--body-scale-width', `${(1 / zoom) * 100}%`);
        style?.setProperty('--body-scale-height', `${(1 / zoom) * 100}%`);
        style?.setProperty('--body-scale-level', `${zoom}`);
        style?.setProperty('--body-zoom-level', `${zoom * 100}%`);
        style?.setProperty('--body-zoom-width', '100%');
        style?.setProperty('--body-zoom-height', `${(1 - zoom) * 100}%`);
    }

    get _scrollbar(): boolean {
        return this._scrollbars;
    }

    /**
     * Announces even when the value stays the same, unlike the theme and the kiosk setting.
     */
    set _scrollbar(shown: boolean) {
        this._scrollbars = shown;
        this.OnThemeChanged.next();
    }

    private get _isMobileSystem(): boolean {
        return this._checks.has('ios') || this._checks.has('android');
    }

    get HasOwnKeyboard(): boolean {
        return this.LegacyMobile || this.LegacyTablet;
    }

    /** Known from the start: requests that leave before the toolkit is ready ask for "native". */
    private _identify(): PlatformName[] {
        // The order here is the order of `platforms()`. Here "mobile" comes from the phone check
        // and "desktop" from the computer check.
        const names: [PlatformName, boolean][] = [
            ['native', this._checks.has('native')],
            ['ios', this._checks.has('ios')],
            ['android', this._checks.has('android')],
            ['mobile', this._checks.has('phone')],
            ['tablet', this._checks.has('tablet')],
            ['desktop', this._checks.has('computer')],
        ];
        return names.filter(([, holds]) => holds).map(([name]) => name);
    }

    private _initialise(): void {
        console.log(`[DEVICE] running on browser: [${this.Browser}]`);
        console.log(`[DEVICE] identified platforms ${[...this._checks]}`);
        // Read before the first `_applyLayout`, so that the first layout event already respects
        // the address.
        const mode = new URLSearchParams(globalThis.location?.search ?? '').get('mode');
        if (mode) this.ForceMode(mode);
        this._logPlatforms();
        this._applyLayout();
        // Empty parameters pass, and the first non-empty set is let through as the last one. After
        // {} and then { token: 'x' } the subscription is over, so a mode written later by
        // `_viewMode` does not come back this way.
        this._router?.routerState.root.queryParams
            .pipe(takeWhile(params => Object.keys(params).length === 0, true))
            .subscribe(params => this._followMode(params));
    }

    private _followMode({ mode }: Params): void {
        if (typeof mode !== 'string') return;
        this.ForceMode(mode);
        this._logPlatforms();
        this._applyLayout();
    }

    private _logPlatforms(): void {
        if (this._forced) console.log(`[DEVICE] platform forced to ${this._forced}`);
        else console.log(`[DEVICE] running on platforms ${this._platforms}`);
    }

    private _layout(): LayoutMode {
        return this._forced ?? (this.LegacyMobile ? 'mobile' : 'desktop');
    }

    private _applyLayout(): void {
        const layout = this._layout();
        // Before the first run neither flag is set and the comparison is with null, so the first
        // call always announces. Both flags are written before the event, so listeners never see a
        // mixture.
        if (layout === (this._isMobile ? 'mobile' : this._isDesktop ? 'desktop' : null)) return;
        this._isMobile = layout === 'mobile';
        this._isDesktop = layout === 'desktop';
        this.OnLayoutChanged.next();
    }
}
