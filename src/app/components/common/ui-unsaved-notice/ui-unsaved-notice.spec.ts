/*
 * Switches the store's unsaved flag on and off and looks for the notice in the page. The store is
 * replaced by an object with that one stream, and the test never asks for change detection itself,
 * so the component has to notice each change on its own.
 */
import { TestBed } from '@angular/core/testing';
import { BehaviorSubject } from 'rxjs';
import { expect, it } from 'vitest';
import { storeService } from '../../../modules/store-service';
import { UiUnsavedNotice } from './ui-unsaved-notice';

it('stands there exactly while changes are not stored', async () => {
    const OnUnsaved = new BehaviorSubject(false);
    TestBed.configureTestingModule({ providers: [{ provide: storeService, useValue: { OnUnsaved } }] });
    const notice = TestBed.createComponent(UiUnsavedNotice);
    const shown = async () => {
        // Lets the pending drawing finish before looking.
        await notice.whenStable();
        return notice.nativeElement.querySelector('[data-id="unsaved-notice"]') !== null;
    };
    expect(await shown()).toBe(false);
    OnUnsaved.next(true);
    expect(await shown()).toBe(true);
    OnUnsaved.next(false);
    expect(await shown()).toBe(false);
});
