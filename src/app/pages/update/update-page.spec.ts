/*
 * Tests UpdatePage together with the real UpdateStatus, on a fake clock and with the services
 * replaced by mocks. The statuses array is the script of the server: each poll shifts one entry
 * off it, and the page must follow them to the end. Two further tests cover a refused start and a
 * version check without an answer.
 */
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { storeService } from '../../modules/store-service';
import { syncService } from '../../modules/sync-service';
import { updateService } from '../../modules/update-service';
import { viewService } from '../../modules/view-service';
import { UpdatePage } from './update-page';

type Status = { status: string; tasks: object[] };

const update = {
    ServerCurrent: '3.0',
    ServerVersion: '3.1',
    CheckForUpdates: async () => true,
    ServerCheck: vi.fn<() => Promise<boolean | null>>(),
    ServerUpdate: vi.fn<() => Promise<boolean | null>>(),
    ServerSanitize: vi.fn<() => Promise<boolean | null>>(),
    ServerComplete: vi.fn(),
    Authority: async () => ({ session: 'kept' }),
};
const store = { ForceObsoleteData: vi.fn(async () => undefined) };
let statuses: Status[];
/**
 * Once the script is empty, jsondata is undefined, which UpdateStatus passes over while it goes on
 * polling.
 */
const sync = { DoRequest: vi.fn(async () => ({ errorcode: 0, jsondata: statuses.shift() })) };

let element: HTMLElement;
const find = (id: string) => element.querySelector<HTMLButtonElement>(`[data-id="serviceupdate-${id}"]`);

async function settle(ms = 0): Promise<void> {
    // Runs timers and promises first, then change detection, so that the elements show what the
    // timers changed.
    await vi.advanceTimersByTimeAsync(ms);
    TestBed.tick();
}

async function open(): Promise<void> {
    element = TestBed.createComponent(UpdatePage).nativeElement;
    // Twice, since the page asks from its ngOnInit, during the first change detection, and the
    // answer needs another to be shown.
    await settle();
    await settle();
}

beforeEach(() => {
    vi.useFakeTimers();
    // Forgets the calls but not the mocked results, so each test sets the answers it depends on.
    vi.clearAllMocks();
    statuses = [];
    const values = [
        [updateService, update],
        [storeService, store],
        [syncService, sync],
        [viewService, { Mobile: false, Scrollbar: false }],
    ];
    TestBed.configureTestingModule({ providers: values.map(([provide, useValue]) => ({ provide, useValue })) });
});

afterEach(() => vi.useRealTimers());

it('follows an update to its end and starts the application again', async () => {
    const copy = { name: 'Copy', status: 'running', percent: 40, logs: [{ type: 'ERROR', text: 'slow' }] };
    statuses = [
        { status: 'running', tasks: [copy] },
        { status: 'running', tasks: [{ name: 'Check', status: 'running', percent: 0 }] },
        { status: 'completed', tasks: [{ ...copy, status: 'completed' }] },
    ];
    // The check on opening finds an update, the one after the job finds none; only then does the
    // page go on to ServerComplete.
    update.ServerCheck.mockResolvedValueOnce(true).mockResolvedValue(false);
    update.ServerUpdate.mockResolvedValue(true);
    await open();
    expect(document.title).toBe('Zentabo - updater');
    find('update-button')!.click();
    await settle();
    expect(find('update-button')!.disabled).toBe(true);
    await settle(60);
    // The second answer names only Check, yet Copy stays in the list and before it.
    expect([...element.querySelectorAll('section b')].map(task => task.textContent)).toEqual(['Copy', 'Check']);
    expect(element.querySelectorAll('.zb-progress')).toHaveLength(1);
    expect(element.querySelector('li')!.dataset['colour']).toBe('danger');
    await settle(60);
    // The third poll comes at about 100 ms and sets the farewell for about 1100: at 1020 nothing
    // may have happened, at 1220 it has.
    await settle(900);
    expect(update.ServerComplete).not.toHaveBeenCalled();
    await settle(200);
    expect(update.ServerComplete).toHaveBeenCalledTimes(1);
    expect(sync.DoRequest).toHaveBeenCalledTimes(3);
    expect(store.ForceObsoleteData).toHaveBeenCalledTimes(1);
});

it('shows no job that the server refused', async () => {
    update.ServerCheck.mockResolvedValue(false);
    update.ServerSanitize.mockResolvedValue(false);
    await open();
    find('sanitize-button')!.click();
    await settle(200);
    expect(element.querySelector('update-status')).toBeNull();
    expect(find('sanitize-button')!.disabled).toBe(false);
    expect(store.ForceObsoleteData).not.toHaveBeenCalled();
});

it('never takes silence for a server that is up to date', async () => {
    update.ServerCheck.mockResolvedValue(null);
    await open();
    expect(find('sanitize-button')).toBeNull();
    update.ServerCheck.mockResolvedValue(true);
    find('retry-button')!.click();
    await settle();
    await settle();
    expect(find('update-button')).not.toBeNull();
});
