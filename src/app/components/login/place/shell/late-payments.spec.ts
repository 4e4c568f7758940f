/*
 * Tests how an owner is told of late changes to counted tills, with the server, the alerts and the
 * translations replaced by fakes. A helper builds one venue with one closing of 20.00 in cash and
 * scripts the server's answers in order. The tests then call the teller as a screen would on each
 * order, and move money between cash and card to make the venue's figures differ.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { alertService } from '../../../../modules/common/alert-service';
import { languageService } from '../../../../modules/common/language-service';
import { ServiceRequests } from '../../../../modules/data/service-requests';
import type { AuditInfo } from '../../../../modules/model/audit-info';
import { TestSurroundings } from '../../../../modules/model/testing/test-surroundings';
import type { Place } from '../../../../modules/model/place';
import type { User } from '../../../../modules/model/user';
import { latePayments } from './late-payments';

function venue(answers: (object | null)[]) {
    const data = new TestSurroundings();
    data.Apply(
        { table: 'AUDITINFO', objid: '1', audit: '1', cash: '20.00' },
        { table: 'AUDIT', objid: '1', place: '1', created: '2027-01-01 23:00:00', auditinfo: ['1'] },
        { table: 'PLACE', objid: '1', user: '1', status: 'AC', audits: ['1'] },
    );
    const [place, owner] = [data.Get<Place>('PLACE', '1'), data.Get<User>('USER', '1')];
    // Answers are used up in order, a null among them standing for a failed request; after the
    // last one the server has no closings to report.
    const Ask = vi.fn(async () => (answers.length ? answers.shift() : { closings: [], last: 0 }));
    const AskOrTell = vi.fn(async () => ({}));
    const Tell = vi.fn(async (_title: string, _message: string) => undefined);
    // Joins the key and its values with blanks, so that the tests can look for ' 2 23,00' as count
    // and sum.
    const tr = (key: string, values: readonly unknown[] = []) => [key, ...values].join(' ');
    TestBed.configureTestingModule({
        providers: [
            { provide: ServiceRequests, useValue: { Ask, AskOrTell } },
            { provide: alertService, useValue: { Tell } },
            { provide: languageService, useValue: { tr } },
        ],
    });
    // latePayments calls inject, so it has to run in an injection context, after the providers are
    // set.
    const tell = TestBed.runInInjectionContext(latePayments);
    /** Its sum stays. */
    const pay = (cash: number) => (data.Get<AuditInfo>('AUDITINFO', '1').Data = { cash, card: 20 - cash } as never);
    return { place, owner, Ask, AskOrTell, Tell, tell, pay };
}

/**
 * The zeros keep a closing out of all three messages; each test sets just the figures it wants
 * told.
 */
const late = (changed: object) => ({ closed: '2027-01-01 23:00:00', count: 0, sum: 0, back: 0, cash: 0, ...changed });

it('tells the owner once of what came into a counted till, and asks again only when its figures change', async () => {
    const { place, owner, Ask, AskOrTell, Tell, tell, pay } = venue([
        null,
        { closings: [late({ count: 2, sum: 23, back: 4.5, cash: -7 })], last: 7 },
    ]);
    // The first question gets no answer, and is asked again.
    for (let order = 0; order < 4; order++) await tell(place, owner);
    expect(Tell.mock.calls).toEqual([
        ['@late_payments_title', expect.stringContaining(' 2 23,00')],
        ['@late_refunds_title', expect.stringContaining(' 4,50')],
        ['@late_methods_title', expect.stringContaining(' -7,00')],
    ]);
    expect(AskOrTell).toHaveBeenCalledExactlyOnceWith('place/late.php', { params: { place: '1', last: 7 } });
    expect(Ask).toHaveBeenCalledTimes(2);

    // Cash goes from 20 to 13 and card to 7. The total is the same, but the methods are compared
    // one by one, so a third question follows.
    pay(13);
    await tell(place, owner);
    await tell(place, null);
    expect(Ask).toHaveBeenCalledTimes(3);
});

it('tells also of what was given back while the owner had yet to read of a payment', async () => {
    const { place, owner, Tell, tell, pay } = venue([
        { closings: [late({ count: 1, sum: 8.5 })], last: 1 },
        { closings: [late({ back: 9.5 })], last: 2 },
    ]);
    // Runs while the first message is open. The inner call returns at once because telling is
    // under way; the outer loop then sees the new figures and asks again, which brings the refund.
    Tell.mockImplementationOnce(async () => {
        pay(13);
        await tell(place, owner);
    });
    await tell(place, owner);
    expect(Tell.mock.calls.map(([title]) => title)).toEqual(['@late_payments_title', '@late_refunds_title']);
});
