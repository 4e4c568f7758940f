import { TestBed } from '@angular/core/testing';
import { ActivatedRoute, provideRouter } from '@angular/router';
import { SwUpdate } from '@angular/service-worker';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppComponent } from './app.component';
import { alertService } from './modules/common/alert-service';
import { httpService } from './modules/common/http-service';
import { OUTDATED } from './modules/common/insist';
import { languageService } from './modules/common/language-service';
import { viewService } from './modules/view-service';

const HOURS = 60 * 60 * 1000;

const params = new Subject<Record<string, string>>();
const online = new Subject<boolean>();
const view = { SwUpdate: false, OnViewChanged: new Subject(), OnKiosk: new Subject() };
const check = vi.fn<() => Promise<boolean>>();
/**
 * The answer is no, so the component never gets as far as reloading the test's own page.
 */
const Ask = vi.fn(async () => false);
const worker = { isEnabled: true, versionUpdates: new Subject(), checkForUpdate: check };

beforeEach(async () => {
    vi.useFakeTimers();
    view.SwUpdate = false;
    // The reset also drops queued answers and counted calls, on which the next test's numbers
    // depend.
    check.mockReset().mockResolvedValue(false);
    TestBed.configureTestingModule({
        imports: [AppComponent],
        providers: [
            provideRouter([]),
            { provide: ActivatedRoute, useValue: { queryParams: params } },
            { provide: alertService, useValue: { Ask } },
            { provide: httpService, useValue: { OnOnline: online } },
            { provide: viewService, useValue: view },
            { provide: SwUpdate, useValue: worker },
        ],
    });
    // The toolkit's frame loads parts of itself when it is idle, also when the test has ended.
    TestBed.overrideComponent(AppComponent, { set: { template: '', imports: [] } });
    await TestBed.compileComponents();
    // The first change detection runs `ngOnInit`, which subscribes to `params`. A plain Subject
    // keeps nothing, so a value sent before this would be lost.
    TestBed.createComponent(AppComponent).detectChanges();
});

afterEach(() => {
    // Goes before the real timers return: the component's interval is a fake one, and its
    // `clearInterval` must be fake as well.
    TestBed.resetTestingModule();
    vi.useRealTimers();
});

it('applies the language of the address once, not at every change of another parameter', () => {
    const set = vi.spyOn(TestBed.inject(languageService), 'SetLanguage');
    params.next({ lang: 'EN' });
    params.next({ lang: 'EN', token: '_1' });
    params.next({ token: '_1' });
    params.next({ lang: 'ES' });
    // The second `EN` equals the applied one and the third call has no `lang`, so two of the four
    // calls get through.
    expect(set.mock.calls.flat()).toEqual(['EN', 'ES']);
});

it('looks for a new version, also while one waits to be loaded, and never forgets that', async () => {
    await vi.advanceTimersByTimeAsync(0);
    expect(check).toHaveBeenCalledTimes(1);
    check.mockRejectedValueOnce(new Error('no network'));
    await vi.advanceTimersByTimeAsync(4 * HOURS);
    let late!: (found: boolean) => void;
    check.mockReturnValueOnce(new Promise(resolve => (late = resolve))).mockResolvedValueOnce(true);
    // The first return of the network takes the pending answer, the second the `true` that raises
    // the flag.
    online.next(true);
    online.next(true);
    await vi.advanceTimersByTimeAsync(0);
    // The older check ends last and found nothing. It must not lower the flag that the newer one
    // raised.
    late(false);
    await vi.advanceTimersByTimeAsync(12 * HOURS);
    online.next(true);
    // Eight checks: one at the start, the rejected one after four hours, two for the network,
    // three in the twelve hours and one for the last return.
    expect([view.SwUpdate, check.mock.calls.length]).toEqual([true, 8]);
});

it('asks once before a page that has become too old loads anew, and only where there is something to lose', () => {
    const tell = () => window.dispatchEvent(new Event(OUTDATED));
    // No page follows an outlet yet, so nothing is asked. This call must not use up the single
    // question either.
    tell();
    expect(Ask).not.toHaveBeenCalled();
    const screen = document.createElement('div');
    // The router puts a page right after its outlet; the paragraph stands for one.
    screen.innerHTML = '<router-outlet></router-outlet><p>An order</p>';
    document.body.append(screen);
    tell();
    tell();
    screen.remove();
    expect(Ask).toHaveBeenCalledOnce();
});
