/*
 * Runs IndexPage with plain objects in place of its services and walks it through two states: the
 * login on opening, then an empty page once the access is taken away.
 */
import { TestBed } from '@angular/core/testing';
import { Title } from '@angular/platform-browser';
import { Subject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { dataService } from '../../modules/data-service';
import { updateService } from '../../modules/update-service';
import { viewService } from '../../modules/view-service';
import { IndexPage } from './index-page';

it('opens the way in for the staff, asks for newer versions, and empties when the session has expired', async () => {
    const view = { Access: null as string | null, OnViewChanged: new Subject<void>() };
    const update = { CheckForUpdates: vi.fn() };
    TestBed.configureTestingModule({
        providers: [
            { provide: viewService, useValue: view },
            { provide: updateService, useValue: update },
            { provide: dataService, useValue: { user: null, place: null } },
        ],
    });
    const page = TestBed.createComponent(IndexPage);
    const entry = () => page.nativeElement.querySelector('login-access');
    // The constructor has already written LOGIN into view; waiting lets the template render it.
    await page.whenStable();
    expect([view.Access, entry() !== null, TestBed.inject(Title).getTitle()]).toEqual(['LOGIN', true, 'Zentabo']);
    expect(update.CheckForUpdates).toHaveBeenCalledTimes(1);
    view.Access = null;
    // Access is a plain field here, so the OnPush page learns of its new value through this event,
    // sent after the write.
    view.OnViewChanged.next();
    await page.whenStable();
    expect(entry()).toBeNull();
});
