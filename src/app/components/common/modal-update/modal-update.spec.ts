/*
 * Presses the buttons of the update dialog while a fake installer answers in place of the device,
 * and fake timers stand in for the wait before the installer is offered again. The platform
 * answers yes to every question, so the Android fields of `info` are the ones in use.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { platformService } from '../../../modules/common/platform-service';
import { packageInstaller } from '../../../modules/package-installer';
import { modalUpdate, packageName } from './modal-update';

/**
 * The hash is in capitals while the fake installer reports `ab12`, so the plain run passes only
 * because the published hash is lowercased before the comparison.
 */
const info = {
    android_version: '2.1',
    android_url: 'https://bar.example/app.apk',
    android_package: 'app.apk',
    android_sha256: 'AB12',
};

type Progress = (loaded: number, total: number) => void;

const phone = {
    Folder: vi.fn(async (): Promise<string | null> => '/Download/'),
    Download: vi.fn(async (_url: string, _path: string, _progress: Progress) => undefined as void),
    Hash: vi.fn(async () => 'ab12'),
    MayInstall: vi.fn(async () => true),
    Open: vi.fn(async (_path: string) => undefined as void),
};

let dialog: ComponentFixture<modalUpdate>;
const button = (name: string) =>
    (dialog.nativeElement as HTMLElement).querySelector<HTMLButtonElement>(`[data-id="modalupdate-${name}-button"]`);

async function press(name: string, ms = 0): Promise<void> {
    button(name)!.click();
    // Even with 0 ms this lets the promises started by the click run on, so the redraw below shows
    // their result.
    await vi.advanceTimersByTimeAsync(ms);
    dialog.detectChanges();
}

function open(change: object = {}): void {
    dialog = TestBed.createComponent(modalUpdate);
    dialog.componentRef.setInput('info', { ...info, ...change });
    dialog.detectChanges();
}

beforeEach(() => {
    vi.useFakeTimers();
    vi.clearAllMocks();
    vi.spyOn(console, 'error').mockReturnValue();
    TestBed.configureTestingModule({
        providers: [
            { provide: platformService, useValue: { is: () => true } },
            { provide: packageInstaller, useValue: phone },
        ],
    });
});

afterEach(() => vi.useRealTimers());

it('downloads, installs, and offers the installer again', async () => {
    open();
    await press('update', 4_000);
    expect(phone.Download.mock.calls[0].slice(0, 2)).toEqual([info.android_url, '/Download/app.apk']);
    expect(button('update')!.disabled).toBe(true);
    // 4,000 + 1,000 ms reaches the 5,000 ms after which the install button is offered.
    await vi.advanceTimersByTimeAsync(1_000);
    dialog.detectChanges();
    // The refused permission puts the path back without opening it, so the count stays at the one
    // opening that followed the download. The next press makes it two.
    phone.MayInstall.mockResolvedValueOnce(false);
    await press('install');
    expect(phone.Open).toHaveBeenCalledTimes(1);
    await press('install');
    expect(phone.Open).toHaveBeenCalledTimes(2);
});

it('can be tried again after a download that failed at its very end', async () => {
    open();
    // A total of 0 is passed over, and 999 of 1000 rounds to 1, so the failure comes when the
    // progress already looks complete.
    phone.Download.mockImplementationOnce(async (_url, _path, progress) => {
        progress(5, 0);
        progress(999, 1000);
        throw new Error('connection lost');
    });
    await press('update');
    expect(button('update')!.disabled).toBe(false);
});

// The first two cases fail before anything is downloaded; the third fails afterwards, when `ab12`
// is compared with `ffff`.
it.each([
    ['an address without encryption', { android_url: 'http://bar.example/app.apk' }],
    ['a name that is a folder', { android_package: '../..' }],
    ['another package than the published one', { android_sha256: 'ffff' }],
])('opens nothing from %s', async (_case, change) => {
    open(change);
    await press('update');
    expect(phone.Open).not.toHaveBeenCalled();
    expect(button('update')!.disabled).toBe(false);
});

it.each([
    ['../../system/app.apk', 'app.apk'],
    ['a\\b.apk', 'b.apk'],
    ['..', null],
    ['folder/', null],
    [undefined, null],
])('stores the package %s as %s', (sent, name) => {
    expect(packageName(sent)).toBe(name);
});
