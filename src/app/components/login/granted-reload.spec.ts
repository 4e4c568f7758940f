/*
 * Checks that a reload is granted at once for an untouched order, and only after a question for an
 * edited one. The question is answered with no, so the refusal must come back as the result.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { alertService } from '../../modules/common/alert-service';
import { languageService } from '../../modules/common/language-service';
import { openBar } from '../../modules/model/testing/test-bar';
import { viewService } from '../../modules/view-service';
import { grantedReload } from './granted-reload';

it('asks before the page loads anew while an order was not sent', async () => {
    const bar = openBar();
    const Ask = vi.fn(async () => false);
    TestBed.configureTestingModule({
        providers: [
            { provide: alertService, useValue: { Ask } },
            { provide: languageService, useValue: { tr: (text: string) => text } },
            { provide: viewService, useValue: { GrantViewChange: async () => true } },
        ],
    });
    // The function injects its services when called, which works only inside an injection context.
    const mayReload = TestBed.runInInjectionContext(grantedReload);
    const order = bar.place.CreateTicket(null);
    expect(await mayReload(bar.place)).toBe(true);
    // One product in the order makes it count as edited.
    order.CartAdd(order.ToCart(bar.sell(2), []));
    expect([await mayReload(bar.place), Ask.mock.calls.length]).toEqual([false, 1]);
});
