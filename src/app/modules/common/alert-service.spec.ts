/*
 * Tests the alert controller and alertService against hand-made dialogs, without rendering
 * anything. The first two tests cover AlertModalController, whose dialog is created
 * asynchronously: an early dismissal and a failed creation. The last one runs alertService.Choose
 * from the buttons to the answer it returns.
 */
import { Injector, runInInjectionContext } from '@angular/core';
import { expect, it, vi } from 'vitest';
import { AlertData, AlertDetail, AlertModalController, AlertOptions, alertService } from './alert-service';
import { languageService } from './language-service';
import { overlayService } from './overlay-service';

function dialog(create: () => Promise<unknown>): AlertModalController {
    return new AlertModalController({ Dialog: create } as unknown as overlayService, { header: 'Sure?' });
}

// dismiss is called without waiting for present. The fake's settle exists only after its
// onDidDismiss was called, so the dismissal has to wait for the created dialog, and the order of
// shown proves that it came second.
it('hands over what it was closed with, also when that came before it was shown', async () => {
    let settle!: (detail: unknown) => void;
    const shown: string[] = [];
    const alert = dialog(async () => ({
        present: async () => shown.push('present'),
        dismiss: async (data: unknown) => (shown.push('dismiss'), settle({ data })),
        onDidDismiss: () => new Promise(resolve => (settle = resolve)),
    }));
    const closed = alert.onDidDismiss();
    void alert.present();
    void alert.dismiss('yes');
    expect(await closed).toEqual({ data: 'yes' });
    expect(shown).toEqual(['present', 'dismiss']);
});

it('lets nobody wait for a dialog that can not be shown', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const alert = dialog(() => Promise.reject(new Error('offline')));
    const closed = alert.onDidDismiss();
    // present must resolve although the dialog could not be created; a rejection would end the
    // test here. Whoever waits for the dismissal then gets a detail without data.
    await alert.present();
    expect((await closed).data).toBeUndefined();
});

// The row with null as its button stands for a dialog that is closed without pressing any; it
// gives null, just as Cancel does.
it.each([
    ['Accept', '12'],
    ['Cancel', null],
    [null, null],
])('gives what the pressed button makes of the fields: %s', async (pressed, answer) => {
    const Dialog = async (_name: string, { componentProps }: { componentProps: { options: AlertOptions } }) => {
        let close!: (detail: AlertDetail) => void;
        const closed = new Promise<AlertDetail>(resolve => (close = resolve));
        const { buttons } = componentProps.options;
        // The handler gets the field values, as if 12 had been entered. Pressing does not settle
        // closed by itself; that takes a call of dismiss.
        const press = () => buttons!.find(({ text }) => text === pressed)!.handler!({ amount: 12 });
        // The button is pressed as soon as the dialog is presented, so the test needs no timing of
        // its own.
        const present = async () => void (pressed ? press() : close({}));
        return { present, dismiss: async (data: unknown) => close({ data }), onDidDismiss: () => closed };
    };
    const injector = Injector.create({
        providers: [
            { provide: overlayService, useValue: { Dialog } },
            { provide: languageService, useValue: {} },
        ],
    });
    // inject works only within an injection context, so the service is created inside one that
    // knows the two fakes.
    const alert = runInInjectionContext(injector, () => new alertService());
    const choices = [
        { text: 'Accept', answer: ({ amount }: AlertData) => String(amount) },
        { text: 'Cancel', answer: () => null },
    ];
    expect(await alert.Choose({ header: 'How much?' }, choices)).toBe(answer);
});
