import type { overlayService } from '../../../../modules/common/overlay-service';

const load = () => import('./ui-amount-modal').then(file => file.UiAmountModal);

/** How many units a person wants; undefined when they have changed their mind. */
export async function askAmount(overlays: overlayService): Promise<number | undefined> {
    return (await overlays.Ask(load, {}, { cssClass: 'modal-amount', backdropDismiss: false }))?.amount;
}
