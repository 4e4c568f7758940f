import type { AlertData, alertService } from '../../../../../modules/common/alert-service';
import type { languageService } from '../../../../../modules/common/language-service';

const PRESSED_MS = 100;

function isAmount({ amount }: AlertData): boolean {
    return amount !== null && amount !== '' && Number(amount) >= 0;
}

/** Asks from which sum on guests may pay in some way. Answers the text that was typed, or null. */
export async function askMinimum(
    alert: alertService,
    lang: Pick<languageService, 'tr'>,
    value: string,
): Promise<string | null> {
    const placeholder = lang.tr('@place_option_minimum_amount_ph');
    const close = (answer?: string) => setTimeout(() => void dialog.dismiss(answer), PRESSED_MS);
    const dialog = alert.alert({
        header: lang.tr('@place_option_minimum_amount_header'),
        inputs: [{ type: 'number', name: 'amount', value, placeholder }],
        buttons: [
            { text: lang.tr('@accept'), check: isAmount, handler: ({ amount }) => close(String(amount)) },
            { text: lang.tr('@cancel'), handler: () => close() },
        ],
        backdropDismiss: false,
    });
    const closed = dialog.onDidDismiss<string>();
    await dialog.present();
    return (await closed).data ?? null;
}
