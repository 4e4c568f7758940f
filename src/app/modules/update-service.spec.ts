/*
 * Runs the version comparison and the update service against hand-made fakes on a fake clock. A
 * test puts canned replies into `answers`, keyed by request path, calls the service, then reads
 * the calls that the spies recorded. `syncOf` builds a new server fake before each test, while the
 * toast and dialog spies are shared and only have their calls cleared.
 */
import { Injector, runInInjectionContext } from '@angular/core';
import { Router } from '@angular/router';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppConstants } from '../app-constants';
import { languageService } from './common/language-service';
import { overlayService } from './common/overlay-service';
import { platformService } from './common/platform-service';
import { toastService } from './common/toast-service';
import { storeService } from './store-service';
import { syncService } from './sync-service';
import { isNewer, updateService } from './update-service';
import { viewService } from './view-service';

const version = { errorcode: 0, server_version: '3.1', server_restored: 'A', android_version: '2.0.0.30' };

let answers: Record<string, object | Error>;
let sync: ReturnType<typeof syncOf>;
let online: Subject<boolean>;
let native: boolean;
const toast = { ShowAlert: vi.fn() };
const overlays = { Dialog: vi.fn(async () => ({ present: async () => undefined })) };
let service: updateService;

/**
 * With no open session, `Authority` falls back to the stored login, which is how the session
 * 'kept' gets into the maintenance requests.
 */
function syncOf() {
    return {
        Session: { session: null as string | null },
        OnForgotten: new Subject<void>(),
        GetDeviceId: async () => 'device',
        SetServerVersion: vi.fn(async () => true),
        DoRequest: vi.fn(async (path: string, _params?: object) => {
            // A path without an entry yields undefined, which the service handles like a missing
            // answer; an Error becomes a rejected request.
            const answer = answers[path];
            if (answer instanceof Error) throw answer;
            return answer;
        }),
    };
}

const requests = (path: string) => sync.DoRequest.mock.calls.filter(([asked]) => asked === path);

beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(console, 'log').mockReturnValue();
    vi.spyOn(console, 'error').mockReturnValue();
    // `sync` and `online` must exist before the provider list captures them. `native` is read at
    // each `is` call, so a test can switch it on later; then only 'ios' is denied and the Android
    // version is compared.
    [answers, sync, online, native] = [{ 'common/version.php': version }, syncOf(), new Subject(), false];
    const values = [
        [syncService, sync],
        [storeService, { GetStoredLogin: async () => ({ session: 'kept' }) }],
        [viewService, { OnOnline: online }],
        [languageService, { tr: (key: string) => key }],
        [toastService, toast],
        [platformService, { ready: async () => 'dom', is: (name: string) => native && name !== 'ios' }],
        [overlayService, overlays],
        [Router, {}],
    ];
    const injector = Injector.create({ providers: values.map(([provide, useValue]) => ({ provide, useValue })) });
    service = runInInjectionContext(injector, () => new updateService());
});

afterEach(() => {
    // Cancels the planned check while the fake clock that issued its timer is still installed.
    service.ngOnDestroy();
    vi.clearAllMocks();
    vi.useRealTimers();
});

it.each([
    ['2.0.0.31', true],
    ['2.0.1', true],
    ['10.0.0.0', true],
    ['2.0.0', false],
    ['2.0.0.30', false],
    ['1.99.0.0', false],
    ['', false],
    [undefined, false],
])('finds a published %s newer than 2.0.0.30: %s', (published, newer) => {
    expect(isNewer(published, '2.0.0.30')).toBe(newer);
});

it('hands the version of the server on, and only a real one', async () => {
    await service.VersionCheck();
    expect(sync.SetServerVersion).toHaveBeenCalledWith('3.1', 'A');
    // A failed request, a refusal, and a success without a server version must each leave the
    // stored version alone.
    for (const bad of [new Error('500'), { errorcode: 7 }, { errorcode: 0 }]) {
        answers['common/version.php'] = bad;
        await service.VersionCheck();
    }
    expect(sync.SetServerVersion).toHaveBeenCalledTimes(1);
});

it('checks again by itself on the phone only, one check at a time', async () => {
    online.next(true);
    await vi.advanceTimersByTimeAsync(400_000);
    expect(requests('common/version.php')).toHaveLength(1);
    sync.OnForgotten.next();
    await vi.advanceTimersByTimeAsync(400_000);
    expect(requests('common/version.php')).toHaveLength(2);
    native = true;
    // Each check clears the timer of the one before, so three checks leave one timer, and one
    // interval later exactly one more request follows.
    for (let times = 0; times < 3; times++) await service.CheckForUpdates();
    await vi.advanceTimersByTimeAsync(AppConstants.isProduction ? 300_000 : 30_000);
    expect(requests('common/version.php')).toHaveLength(2 + 3 + 1);
});

it('opens one dialog for a newer application, and asks no more', async () => {
    native = true;
    answers['common/version.php'] = { ...version, android_version: '2.0.0.31' };
    // Both checks pass the first guard, as neither has its answer yet. The second finds the dialog
    // flag set after its own wait and stops, and no timer is planned.
    await Promise.all([service.VersionCheck(), service.VersionCheck()]);
    await vi.advanceTimersByTimeAsync(400_000);
    expect(overlays.Dialog).toHaveBeenCalledTimes(1);
    expect(requests('common/version.php')).toHaveLength(2);
});

it('tells a server that is up to date from one that gave no answer', async () => {
    const path = 'update/has_update.php';
    answers[path] = { errorcode: 0, current: '3.0', version: '3.1', update: true };
    expect(await service.ServerCheck()).toBe(true);
    answers[path] = { errorcode: 2 };
    expect(await service.ServerCheck()).toBeNull();
    expect(toast.ShowAlert).toHaveBeenCalledWith('danger', '@service_request_error_2');
    answers[path] = new Error('offline');
    expect(await service.ServerCheck()).toBeNull();
    // The refusal and the failure keep the versions from the first answer.
    expect([service.ServerCurrent, service.ServerVersion]).toEqual(['3.0', '3.1']);
});

it('runs maintenance for the remembered user, and tells a refusal from silence', async () => {
    // The last column is the result when the request fails: null where it stays unknown whether
    // the job began, false for `ServerPrevious`, which has no third state.
    const jobs = [
        ['update/run_update.php', () => service.ServerUpdate(), null],
        ['update/run_sanitize.php', () => service.ServerSanitize(), null],
        ['update/force_previous.php', () => service.ServerPrevious(), false],
    ] as const;
    for (const [path, run, silence] of jobs) {
        answers[path] = { errorcode: 0 };
        expect(await run()).toBe(true);
        expect(requests(path)[0][1]).toEqual({ session: 'kept' });
        answers[path] = { errorcode: 7 };
        expect(await run()).toBe(false);
        answers[path] = new Error('504');
        expect(await run()).toBe(silence);
    }
});
