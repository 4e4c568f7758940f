import { inject } from '@angular/core';
import { alertService } from '../../../../modules/common/alert-service';
import { languageService } from '../../../../modules/common/language-service';
import { ServiceRequests } from '../../../../modules/data/service-requests';
import type { Place } from '../../../../modules/model/place';
import type { User } from '../../../../modules/model/user';

interface UndecidedOrders {
    readonly id: string;
    readonly who: string;
    readonly orders: readonly { readonly number: string | null; readonly price: number }[];
}

/** For a screen's constructor: asks the owner whether what former staff have sold joins the sales. */
export function undecidedOrders(): (place: Place, user: User | null) => Promise<void> {
    const requests = inject(ServiceRequests);
    const alert = inject(alertService);
    const lang = inject(languageService);

    const ask = ({ who, orders }: UndecidedOrders) => {
        const lines = orders.map(({ number, price }) => [number, `${price.toFixed(2)}€`].filter(Boolean).join(': '));
        return alert.Choose(
            {
                header: lang.tr('@orders_undecided_title'),
                message: [lang.tr('@orders_undecided_message', [who]), ...lines].join('<br>'),
            },
            [
                { text: lang.tr('@orders_undecided_accept'), answer: () => 1 },
                { text: lang.tr('@orders_undecided_drop'), answer: () => 0 },
            ],
        );
    };

    return async (place, user) => {
        if (!place.objid || !place.IsOwner(user)) return;
        const params = { place: place.objid };
        const answer = await requests.Ask('place/refusedlst.php', { params });
        for (const entry of (answer?.['refused'] ?? []) as UndecidedOrders[]) {
            const accept = await ask(entry);
            // Closed without an answer: the question comes again with the next visit.
            if (accept === null) return;
            await requests.AskOrTell('place/refused.php', { params: { ...params, id: entry.id, accept } });
        }
    };
}
