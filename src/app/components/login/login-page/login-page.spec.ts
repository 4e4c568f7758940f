/*
 * Checks that the login page makes a screen only once its section was seen, and keeps it when
 * another view takes over. The browser's observer is replaced by one that the test fires by hand,
 * and view changes are sent through a plain subject.
 */
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { dataService } from '../../../modules/data-service';
import { viewService } from '../../../modules/view-service';
import { LoginPage } from './login-page';

afterEach(() => vi.unstubAllGlobals());

it('makes each screen when its section is first seen, and keeps it', async () => {
    const observers: (() => void)[] = [];
    class Observer {
        constructor(report: (entries: { isIntersecting: boolean }[]) => void) {
            // Each observer leaves a function here that reports its section as seen, so the test
            // decides when that happens.
            observers.push(() => report([{ isIntersecting: true }]));
        }
        observe() {}
        disconnect() {}
    }
    vi.stubGlobal('IntersectionObserver', Observer);
    const view = { View: 'USER' as string | null, OnViewChanged: new Subject<void>(), OnKiosk: new Subject<void>() };
    // A promise that never settles keeps the stored login from going any further.
    const data = { DoStored: () => new Promise(() => undefined) };
    TestBed.configureTestingModule({
        imports: [LoginPage],
        providers: [
            { provide: viewService, useValue: view },
            { provide: dataService, useValue: data },
        ],
    });
    await TestBed.compileComponents();
    const fixture = TestBed.createComponent(LoginPage);
    const page = fixture.nativeElement as HTMLElement;
    const sections = () => [...page.querySelectorAll('section')].map(section => section.hidden);
    await fixture.whenStable();
    // The section of the current view is already visible, but no observer has reported, so the
    // login form does not exist yet.
    expect([sections(), page.querySelector('ui-login')]).toEqual([[true, false, true], null]);

    observers[0]();
    view.View = 'LOGIN';
    view.OnViewChanged.next();
    await fixture.whenStable();
    const login = page.querySelector('ui-login');
    expect([sections(), login !== null]).toEqual([[false, true, true], true]);

    view.View = 'USER';
    view.OnViewChanged.next();
    await fixture.whenStable();
    // The login section is hidden again, yet its form is still in the page.
    expect([sections(), page.querySelector('ui-login')]).toEqual([[true, false, true], login]);
    // Without a view there is no section at all, not even a hidden one.
    view.View = null;
    view.OnViewChanged.next();
    await fixture.whenStable();
    expect(page.querySelector('section')).toBeNull();
});
