import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { updateService } from '../../modules/update-service';
import { viewService } from '../../modules/view-service';
import { IndexPage } from './index-page';

it('opens the way in for the staff and asks for newer versions', () => {
    const view = { Access: null };
    const update = { CheckForUpdates: vi.fn() };
    TestBed.configureTestingModule({
        providers: [
            { provide: viewService, useValue: view },
            { provide: updateService, useValue: update },
        ],
    });
    const page = TestBed.createComponent(IndexPage).nativeElement as HTMLElement;
    expect(page.querySelector('[data-id="index-page"] img')?.getAttribute('alt')).toBe('Zentabo');
    expect(view.Access).toBe('LOGIN');
    expect(update.CheckForUpdates).toHaveBeenCalledTimes(1);
});
