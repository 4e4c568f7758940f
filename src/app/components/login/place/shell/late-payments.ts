import { inject } from '@angular/core';
import { fromServerTime } from '@wire/time';
import { alertService } from '../../../../modules/common/alert-service';
import { languageService } from '../../../../modules/common/language-service';
import { ServiceRequests } from '../../../../modules/data/service-requests';
import type { Place } from '../../../../modules/model/place';
import { sumCents } from '../../../../modules/model/values/price-parts';
import type { User } from '../../../../modules/model/user';
import { timeText } from '../../../common/date-texts';
import { moneyText } from '../../../common/money-texts';

interface LateTakings {
    readonly closed: string;
    readonly count: number;
    readonly sum: number;
    /** What was given back since then. */
    readonly back: number;
    /** How much more cash there is, or less, by payments that have got another method. */
    readonly cash: number;
}

const takingsOf = ({ audits }: Place): string =>
    (['cash', 'card', 'paypal'] as const)
        .map(method => sumCents(audits, ({ auditinfo }) => auditinfo?.[method] ?? 0))
        .join();

/** For a screen's constructor: tells the owner of what has changed in a till when it had been counted. */
export function latePayments(): (place: Place, user: User | null) => Promise<void> {
    const requests = inject(ServiceRequests);
    const alert = inject(alertService);
    const lang = inject(languageService);
    let isTelling = false;
    let known: string | null = null;

    const paidLine = ({ closed, count, sum }: LateTakings) =>
        lang.tr('@late_payments_closing', [timeText(fromServerTime(closed)), count, moneyText(sum)]);
    const backLine = ({ closed, back }: LateTakings) =>
        lang.tr('@late_refunds_closing', [timeText(fromServerTime(closed)), moneyText(back)]);

    const methodLine = ({ closed, cash }: LateTakings) =>
        lang.tr('@late_methods_closing', [timeText(fromServerTime(closed)), moneyText(cash)]);

    async function tellOf(title: string, message: string, lines: readonly string[]): Promise<void> {
        if (!lines.length) return;
        await alert.Tell(lang.tr(title), [lang.tr(message), ...lines].join('<br>'));
    }

    /** Whether there was something to tell. */
    async function tell(place: Place): Promise<boolean> {
        // Each order renews the venue: only other figures of its closings are worth a question.
        const takings = takingsOf(place);
        if (takings === known) return false;
        const params = { place: place.objid! };
        const answer = await requests.Ask('place/latelst.php', { params });
        if (!answer) return false;
        known = takings;
        const closings = (answer['closings'] ?? []) as LateTakings[];
        if (!closings.length) return false;
        const paid = closings.filter(({ count }) => count).map(paidLine);
        await tellOf('@late_payments_title', '@late_payments_message', paid);
        const given = closings.filter(({ back }) => back).map(backLine);
        await tellOf('@late_refunds_title', '@late_refunds_message', given);
        const changed = closings.filter(({ cash }) => cash).map(methodLine);
        await tellOf('@late_methods_title', '@late_methods_message', changed);
        await requests.AskOrTell('place/late.php', { params: { ...params, last: answer['last'] as number } });
        return true;
    }

    return async (place, user) => {
        if (!place.objid || !place.IsOwner(user) || isTelling) return;
        isTelling = true;
        try {
            // What changes while the owner has yet to read comes after it: the next order may be tomorrow's.
            while (await tell(place));
        } finally {
            isTelling = false;
        }
    };
}
