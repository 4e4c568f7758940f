import { expect, it, vi } from 'vitest';
import { AlertModalController } from './alert-service';
import { overlayService } from './overlay-service';

function dialog(create: () => Promise<unknown>): AlertModalController {
    return new AlertModalController({ Dialog: create } as unknown as overlayService, { header: 'Sure?' });
}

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
    await alert.present();
    expect((await closed).data).toBeUndefined();
});
