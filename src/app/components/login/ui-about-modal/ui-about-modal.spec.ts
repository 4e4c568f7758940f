/*
 * Opens the about dialog with replaced services and checks which versions it shows and when it
 * offers the Android package. The answer about versions is passed to open, while the network
 * state, the HTTP check and the download are shared stubs that the tests steer. Call counts matter
 * as much as the button, since they show whether the dialog asked for the package at all.
 */
import { TestBed } from '@angular/core/testing';
import { Subject, of, throwError } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppConstants } from '../../../app-constants';
import { downloadService } from '../../../modules/common/download-service';
import { httpService } from '../../../modules/common/http-service';
import { platformService } from '../../../modules/common/platform-service';
import { toastService } from '../../../modules/common/toast-service';
import { updateService } from '../../../modules/update-service';
import { UiAboutModal } from './ui-about-modal';

/**
 * A plain Subject keeps no value, so a dialog hears only what is sent after it has subscribed.
 */
const online = new Subject<boolean>();
const http = { head: vi.fn(() => of(true)), OnOnline: online };
const files = { file: vi.fn(async () => new TextEncoder().encode('package')) };
const toast = { ShowAlert: vi.fn(), ShowWait: vi.fn(), HideWait: vi.fn() };

/**
 * False as info plays the case without an answer.
 */
async function open(info: object | false) {
    TestBed.configureTestingModule({
        providers: [
            { provide: updateService, useValue: { VersionInfo: async () => info } },
            { provide: httpService, useValue: http },
            { provide: downloadService, useValue: files },
            { provide: platformService, useValue: { is: (name: string) => name === 'android' } },
            { provide: toastService, useValue: toast },
        ],
    });
    const dialog = TestBed.createComponent(UiAboutModal);
    await dialog.whenStable();
    const element = dialog.nativeElement as HTMLElement;
    // Looked up anew with each call, because the button may appear only after a later check.
    const button = () => element.querySelector<HTMLButtonElement>('[data-id="about-android-button"]');
    return { dialog, element, button };
}

beforeEach(() => {
    vi.clearAllMocks();
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(AppConstants, 'baseURL', 'get').mockReturnValue('https://bar.example/zbo-server/');
});

const info = { server_version: '2.1', android_url: 'https://bar.example/zbo-server/android/zentabo.apk' };

it('shows the versions, or empty values when there is no answer', async () => {
    const { element } = await open(info);
    expect(element.querySelector('[data-id="about-server-version"]')!.textContent).toBe('2.1');
    // The module has to be reset before open can configure it again; this also destroys the first
    // dialog.
    TestBed.resetTestingModule();
    const values = (await open(false)).element.querySelectorAll('dd');
    expect([...values].map(({ textContent }) => textContent).join('')).toBe('');
});

it.each([
    ['http://bar.example/zentabo.apk', false],
    ['https://elsewhere.example/zentabo.apk', false],
    ['javascript:alert(1)', false],
    ['', false],
    [info.android_url, true],
])('offers the package at "%s": %s', async (android_url, offered) => {
    const { button } = await open({ ...info, android_url });
    // A refused address must not even be asked for: no button goes with 0 requests, and an offered
    // package with exactly 1.
    expect([button() !== null, http.head.mock.calls.length]).toEqual([offered, Number(offered)]);
});

it('asks for the package once more when the network is back, and never for one that is missing', async () => {
    // Status 0 means that no reply came, so another try makes sense once the network is back.
    http.head.mockReturnValueOnce(throwError(() => ({ status: 0 })));
    const { dialog, button } = await open(info);
    online.next(false);
    expect(http.head).toHaveBeenCalledTimes(1);
    online.next(true);
    // The package has been found by now, so this second report adds no request and the count stays
    // at 2.
    online.next(true);
    await dialog.whenStable();
    expect([button() !== null, http.head.mock.calls.length]).toEqual([true, 2]);

    TestBed.resetTestingModule();
    // 404 is a real answer, so coming online brings no new try. The counts run on from above: two
    // requests before and one here make 3.
    http.head.mockReturnValueOnce(throwError(() => ({ status: 404 })));
    await open(info);
    online.next(true);
    expect(http.head).toHaveBeenCalledTimes(3);
});

it('opens no package but the published one', async () => {
    // The stub delivers the bytes of "package", whose SHA-256 cannot be this four-digit value.
    const { button } = await open({ ...info, android_sha256: 'ab12' });
    const opened = vi.spyOn(URL, 'createObjectURL');
    button()!.click();
    // The download is asynchronous. Without waiting for the alert the next check would pass before
    // anything could have been opened.
    await vi.waitFor(() => expect(toast.ShowAlert).toHaveBeenCalled());
    expect(opened).not.toHaveBeenCalled();
});
