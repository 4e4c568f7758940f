/** What the toolkit and the browser tell about the device. */
export interface DeviceFacts {
    readonly userAgent: string;
    /** Something on the device is touched with a finger. */
    readonly touch: boolean;
    /** The application runs inside the phone's own shell. */
    readonly native: boolean;
}

export type DeviceCheck =
    'native' | 'ios' | 'android' | 'ipad' | 'iphone' | 'tablet' | 'mobile' | 'desktop' | 'phone' | 'computer';

interface Shell {
    Capacitor?: { isNativePlatform?: () => boolean };
}

export function isInShell(): boolean {
    return (globalThis as Shell).Capacitor?.isNativePlatform?.() ?? false;
}

export function thisDevice(): DeviceFacts {
    return {
        userAgent: globalThis.navigator?.userAgent ?? '',
        touch: globalThis.matchMedia?.('(any-pointer: coarse)').matches ?? false,
        native: isInShell(),
    };
}

/** The names that hold for a device, in a fixed order. */
export function checkDevice({ userAgent, touch, native }: DeviceFacts): ReadonlySet<DeviceCheck> {
    // A tablet of this make presents itself as a computer; only its touch screen gives it away.
    const ipad = /iPad/.test(userAgent) || (/Macintosh/.test(userAgent) && touch);
    const iphone = /iPhone|iPod/.test(userAgent);
    const android = /android/i.test(userAgent);
    const tablet = ipad || (android && !/mobile/i.test(userAgent));
    const phone = !tablet && (iphone || android);
    const checks: [DeviceCheck, boolean][] = [
        ['native', native],
        ['ios', ipad || iphone],
        ['android', android],
        ['ipad', ipad],
        ['iphone', iphone],
        ['tablet', tablet],
        ['mobile', touch || native],
        ['desktop', !touch && !native],
        ['phone', phone],
        ['computer', !phone && !tablet],
    ];
    return new Set(checks.filter(([, holds]) => holds).map(([name]) => name));
}

export type BrowserName = 'Safari' | 'Chrome' | 'IE' | 'Opera' | 'Firefox';

export function browserName(userAgent: string): BrowserName | null {
    const has = (text: string) => userAgent.includes(text);
    if (has('Safari') && !has('Chrome')) return 'Safari';
    if (has('Chrome') && !has('OP')) return 'Chrome';
    if (has('MSIE') || has('rv:')) return 'IE';
    if (has('OP')) return 'Opera';
    return has('Firefox') ? 'Firefox' : null;
}
