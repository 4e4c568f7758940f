import type { AlertData, alertService } from '../../../../../modules/common/alert-service';
import type { languageService } from '../../../../../modules/common/language-service';

function isAmount({ amount }: AlertData): boolean {
    return amount !== null && amount !== '' && Number(amount) >= 0;
}

/** Asks from which sum on guests may pay in some way. Answers the text that was typed, or null. */
export function askMinimum(
    alert: alertService,
    lang: Pick<languageService, 'tr'>,
    value: string,
): Promise<string | null> {
    const placeholder = lang.tr('@place_option_minimum_amount_ph');
    const options = {
        header: lang.tr('@place_option_minimum_amount_header'),
        inputs: [{ type: 'number', name: 'amount', value, placeholder }],
        backdropDismiss: false,
    };
    return alert.Choose(options, [
        { text: lang.tr('@accept'), check: isAmount, answer: ({ amount }) => String(amount) },
        { text: lang.tr('@cancel'), answer: () => null },
    ]);
}
