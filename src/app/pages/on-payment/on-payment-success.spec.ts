/*
 * Drives OnPaymentSuccess on a fake clock through three outcomes of the payment request: no
 * network, not yet completed, completed. Each step of 3000 ms sets off the next request, and the
 * page is checked after the opening and after each step.
 */
import { ActivatedRoute, convertToParamMap } from '@angular/router';
import { of, throwError } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { httpService } from '../../modules/common/http-service';
import { openScreen } from '../../../testing/screen';
import { OnPaymentSuccess } from './on-payment-success';

afterEach(() => void vi.useRealTimers());

it('tells that a payment is done once the server says so, also when the phone had no network at first', async () => {
    const payment = { concept: '#12', destination: 'Bar Sol', source: 'a@b.example', amount: 12.5, currency: 'EUR' };
    const answer = (completed: boolean) =>
        of({ errorcode: 0, payment: { ...payment, transaction: completed ? 'T1' : '', completed } });
    const get = vi.fn(() => answer(true) as ReturnType<typeof answer>);
    // The queued values go first, in this order; from the third call on, get falls back to the
    // completed payment.
    get.mockReturnValueOnce(throwError(() => ({ status: 0 }))).mockReturnValueOnce(answer(false));
    const queryParamMap = convertToParamMap({ lang: 'EN', result: 'SUCCESS', payment: 'x', action: 'TICKET' });
    // Faked before the page opens, or its retry timers would run on the real clock.
    vi.useFakeTimers();
    const { part, element, settle } = await openScreen(OnPaymentSuccess, {
        providers: [
            { provide: httpService, useValue: { get } },
            { provide: ActivatedRoute, useValue: { snapshot: { queryParamMap } } },
        ],
    });
    expect(part('paymentcompleted-waiting-info')).not.toBeNull();
    await vi.advanceTimersByTimeAsync(3000);
    await settle();
    expect(element.querySelectorAll('dd')).toHaveLength(3);
    await vi.advanceTimersByTimeAsync(3000);
    await settle();
    expect(part('paymentcompleted-success-info')!.textContent).toContain('€12.50');
    expect(element.querySelectorAll('dd')).toHaveLength(5);
});
