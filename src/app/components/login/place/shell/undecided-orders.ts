/*
 * Builds the function that goes through a venue's undecided orders with its owner. The services
 * are injected at once, so it must be called in an injection context, and the returned function
 * shares `asked` and `turn` between its calls. A run fetches the list, asks about the first entry
 * not asked yet, sends the answer and fetches again, until nothing new is left or a question is
 * closed.
 */
import { inject } from '@angular/core';
import { alertService } from '../../../../modules/common/alert-service';
import { languageService } from '../../../../modules/common/language-service';
import { OneAtATime } from '../../../../modules/common/one-at-a-time';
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
    /** Closed without an answer, a question comes again with the next visit. */
    const asked = new Set<string>();
    const turn = new OneAtATime();

    const ask = ({ who, orders }: UndecidedOrders) => {
        // An order without a number shows its price alone: a price of 12.5 gives "12.50€", and
        // with the number 7 it gives "7: 12.50€".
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

    async function decide(place: string): Promise<void> {
        for (;;) {
            const answer = await requests.Ask('place/refusedlst.php', { params: { place } });
            // No answer, or one without the list, counts as an empty list and so ends the loop.
            const waiting = (answer?.['refused'] ?? []) as UndecidedOrders[];
            const next = waiting.find(({ id }) => !asked.has(id));
            if (!next) return;
            const { id } = next;
            // Marked before the question opens, so an entry that is still listed after its answer
            // cannot keep the loop going.
            asked.add(id);
            const accept = await ask(next);
            // Compared with null because 0, the answer for dropping the orders, must still be
            // sent.
            if (accept === null) return;
            await requests.AskOrTell('place/refused.php', { params: { place, id, accept } });
        }
    }

    return async (place, user) => {
        const { objid } = place;
        if (objid && place.IsOwner(user)) await turn.Do(() => decide(objid));
    };
}
