/*
 * Checks that the guest service uploads pending changes before it asks for an online payment, and
 * that a failed upload ends the attempt with a warning. The real service runs on mocked sync and
 * requests, and both outcomes go through the same instance in turn.
 */
import { Injector } from '@angular/core';
import { expect, it, vi } from 'vitest';
import { alertService } from '../common/alert-service';
import { languageService } from '../common/language-service';
import { toastService } from '../common/toast-service';
import { ServiceRequests } from '../data/service-requests';
import { dataService } from '../data-service';
import type { Ticket } from '../model/ticket';
import { syncService } from '../sync-service';
import { guestService } from './guest-service';
import { nearByControl } from './near-by-control';

it('an order is paid online only once the server has all of it', async () => {
    const page = { post: 'paypal/sandbox', data: { checkout: 'x' } };
    const sync = { UploadChanges: vi.fn(), Session: { token: 'abc' } };
    const requests = { AskOrTell: vi.fn().mockResolvedValue({ redirect: page }), Warn: vi.fn() };
    // The service injects these as it is created, so each needs a provider, though Checkout itself
    // uses none of them.
    const others = [alertService, dataService, nearByControl, toastService, languageService];
    const injector = Injector.create({
        providers: [
            { provide: guestService },
            { provide: syncService, useValue: sync },
            { provide: ServiceRequests, useValue: requests },
            ...others.map(provide => ({ provide, useValue: {} })),
        ],
    });
    const pay = () => injector.get(guestService).Checkout([{ objid: '7' } as Ticket], {});

    sync.UploadChanges.mockResolvedValue(false);
    expect(await pay()).toBeNull();
    // This has to be checked before the second attempt, which does ask the server.
    expect(requests.AskOrTell).not.toHaveBeenCalled();
    expect(requests.Warn).toHaveBeenCalledOnce();

    sync.UploadChanges.mockResolvedValue(true);
    expect(await pay()).toBe(page);
    // The tickets travel as their ids joined by commas, so a single one is just '7'; the token
    // comes from the session.
    expect(requests.AskOrTell.mock.lastCall![1].params).toMatchObject({ tickets: '7', token: 'abc' });
});
