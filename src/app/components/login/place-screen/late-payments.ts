/*
 * Asks the server which closings received payments afterwards, lists them in one alert and then
 * reports back the `last` value that came with the list. The returned function keeps its state
 * between calls, so that redraws of the same venue don't repeat the question.
 */
import { inject } from '@angular/core';
import { fromServerTime } from '@wire/time';
import { alertService } from '../../../modules/common/alert-service';
import { languageService } from '../../../modules/common/language-service';
import { ServiceRequests } from '../../../modules/data/service-requests';
import type { Place } from '../../../modules/model/place';
import { sumCents } from '../../../modules/model/price-parts';
import type { User } from '../../../modules/model/user';
import { timeText } from '../../common/date-texts';
import { moneyText } from '../../common/money-texts';

interface LateTakings {
    readonly closed: string;
    readonly count: number;
    readonly sum: number;
}

/**
 * Absent amounts count as 0: cash 20 and card 5 without paypal give 25.
 */
const takingsOf = ({ audits }: Place): number =>
    sumCents(audits, ({ auditinfo }) => (auditinfo?.cash ?? 0) + (auditinfo?.card ?? 0) + (auditinfo?.paypal ?? 0));

/** For a screen's constructor: tells the owner of payments that came when their till had been closed and counted. */
export function latePayments(): (place: Place, user: User | null) => Promise<void> {
    // inject() needs Angular's injection context, which is gone when the returned function runs.
    const requests = inject(ServiceRequests);
    const alert = inject(alertService);
    const lang = inject(languageService);
    let isTelling = false;
    // null equals no sum, so the first call asks even when the takings are 0.
    let known: number | null = null;

    const lineOf = ({ closed, count, sum }: LateTakings) =>
        lang.tr('@late_payments_closing', [timeText(fromServerTime(closed)), count, moneyText(sum)]);

    async function tell(place: Place): Promise<void> {
        // Each order renews the venue: only other figures of its closings are worth a question.
        const takings = takingsOf(place);
        if (takings === known) return;
        const params = { place: place.objid! };
        const answer = await requests.Ask('place/latelst.php', { params });
        // `known` stays as it was, so the next call asks again.
        if (!answer) return;
        known = takings;
        const closings = (answer['closings'] ?? []) as LateTakings[];
        if (!closings.length) return;
        const message = [lang.tr('@late_payments_message'), ...closings.map(lineOf)].join('<br>');
        await alert.Tell(lang.tr('@late_payments_title'), message);
        // Sent only after the alert's promise has resolved, so closings whose alert failed aren't
        // reported as told.
        await requests.AskOrTell('place/late.php', { params: { ...params, last: answer['last'] as number } });
    }

    return async (place, user) => {
        if (!place.objid || !place.IsOwner(user) || isTelling) return;
        // Calls that come while one is running are dropped, not queued; `finally` opens the way
        // again after a failure too.
        isTelling = true;
        await tell(place).finally(() => (isTelling = false));
    };
}
