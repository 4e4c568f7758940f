import { Injector } from '@angular/core';
import { expect, it, onTestFinished, vi } from 'vitest';
import { announceService } from './announce-service';
import { languageService } from './language-service';
import { DIALOGS, overlayService } from './overlay-service';

it('whoever opens a dialog whose code does not come is told, and can go on', async () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const injector = Injector.create({
        providers: [
            { provide: overlayService },
            { provide: announceService },
            { provide: DIALOGS, useValue: {} },
            { provide: languageService, useValue: { tr: (key: string) => key } },
        ],
    });
    const overlays = injector.get(overlayService);
    const Toast = vi.spyOn(overlays, 'Toast');
    const answer = overlays.Ask(() => new Promise<never>(() => undefined));
    // The service waits 5 s. At 4 s nothing may be said yet; 2 s more bring the clock to 6 s, past
    // the limit.
    await vi.advanceTimersByTimeAsync(4_000);
    expect(Toast).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(2_000);
    expect(await answer).toBeUndefined();
    expect(Toast).toHaveBeenCalledWith(expect.objectContaining({ message: '@dialog_late' }));
});
