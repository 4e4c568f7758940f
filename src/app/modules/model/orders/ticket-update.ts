import type { Extra } from '../extra';
import type { Offer } from '../offer';
import { OfferMatcher, PricedItem, priced } from './offer-matcher';
import { sumCents, toCents } from '../values/price-parts';
import type { Place } from '../place';
import type { Ticket } from '../ticket';
import { TicketExtra } from '../ticket-extra';
import { TicketOffer } from '../ticket-offer';
import type { TicketProduct } from '../ticket-product';

interface Choice {
    readonly offer: Offer;
    readonly applied: readonly TicketProduct[];
}

/** The offers and supplements that could be had at a moment. */
export interface Terms {
    readonly offers: readonly Offer[];
    readonly extras: readonly Extra[];
}

/** What could be had at a moment that has passed. */
export function termsAt({ offers, extras }: Place, time: Date): Terms {
    const wasActive = (source: Offer | Extra) => Number(source.created) <= time.getTime() && source.IsActiveAt(time);
    return { offers: offers.filter(wasActive), extras: extras.filter(wasActive) };
}

/** Rows that one save has written may name seconds that follow each other. */
const SAVE_MS = 2000;

/**
 * Whether a supplement was saved in the place of an older one, which a ticket keeps: it would charge that a second time.
 * It has the name of the old one, or was made when that ended.
 */
function isSuccessor({ name, created }: Extra, old: Extra): boolean {
    const sinceEnd = Math.abs(Number(created) - Number(old.updated));
    return created! > old.created! && (name === old.name || sinceEnd <= SAVE_MS);
}

const dishesOf = (items: readonly TicketProduct[]): string =>
    items
        .map(({ product }) => product?.objref)
        .sort()
        .join();

/** Works out the offers and supplements of a ticket, what each of them costs, and the ticket's total. */
export class TicketUpdate {
    /** What the ticket's offers and supplements were chosen from last. */
    Terms: Terms | null = null;
    /** What it has was ordered with it, and stays when its hours are over. */
    IsOrdered = false;

    /** What each applied offer was made up of last: a unit that is taken off may leave no trace. */
    private readonly _dishes = new WeakMap<TicketOffer, string>();

    constructor(private readonly _ticket: Ticket) {}

    OnUpdate(): void {
        const ticket = this._ticket;
        if (ticket.place) {
            // What is paid keeps the offers that it was paid with.
            const isChosen = ticket.isopen && !ticket.IsPaid;
            const terms = isChosen ? this._ChooseTerms(ticket.place) : null;
            if (terms) this._ApplyOffers(terms.offers);
            this.ChargeUnits();
            for (const offer of ticket.offers) {
                offer.charge = offer.ChargePrice;
                offer.refund = offer.RefundPrice;
            }
            if (terms) this._ApplyExtras(terms.extras);
            for (const extra of ticket.extras) {
                extra.charge = extra.ChargePrice;
                extra.refund = extra.RefundPrice;
            }
        }
        this._SumUp();
    }

    private _ChooseTerms({ offers, extras }: Place): Terms {
        if (this._ticket.isagreed && this.Terms) return this.Terms;
        const isActive = ({ IsActive }: Offer | Extra) => IsActive;
        return (this.Terms = { offers: offers.filter(isActive), extras: extras.filter(isActive) });
    }

    /** Which offers these units make up: again and again the one that saves the customer most. */
    private _ChooseOffers(offers: readonly Offer[], units: readonly TicketProduct[]): Choice[] {
        const matchers = offers.map(offer => new OfferMatcher(offer));
        const chosen: Choice[] = [];
        let items: PricedItem<TicketProduct>[] = priced(units);
        for (;;) {
            let best: (Choice & { savings: number }) | null = null;
            for (const matcher of matchers) {
                const match = matcher.Match(items);
                if (!match || match.savings < 0) continue;
                const more = match.savings - (best?.savings ?? -1);
                const dearer = (matcher.offer.price ?? 0) > (best?.offer.price ?? 0);
                if (more > 0 || (more === 0 && dearer)) best = { offer: matcher.offer, ...match };
            }
            if (!best) return chosen;
            const taken = new Set(best.applied);
            items = items.filter(({ item }) => !taken.has(item));
            chosen.push(best);
        }
    }

    private _ApplyOffers(offers: readonly Offer[]): void {
        const ticket = this._ticket;
        const unused = new Set(ticket.offers.filter(applied => applied.IsValid));
        const belongs = new Map<TicketProduct, TicketOffer>();
        for (const holder of unused) {
            const { offer, products } = holder;
            // What was ordered keeps its offer when that is saved anew, which takes in other records of the products.
            const isWhole = products.length > 0 && products.every(({ status }) => status === 'AC');
            const dishes = dishesOf(products);
            // What has never left the cart leaves no trace there when it is taken out.
            const isOfCart = ticket.CopyOf ? !holder.CopyOf : ticket.status === 'PR';
            const isLess = isOfCart && dishes !== (this._dishes.get(holder) ?? dishes);
            if (!isWhole || isLess || !this._IsKept(holder, offer, offers)) continue;
            this._dishes.set(holder, dishes);
            unused.delete(holder);
            for (const item of products) belongs.set(item, holder);
        }
        const free = ticket.products.filter(item => item.status === 'AC' && !belongs.has(item));
        const choices = this._ChooseOffers(offers, free);
        const known = this._Reused(choices, unused);
        for (const choice of choices) {
            const holder = known.get(choice) ?? this._AddOffer(choice.offer);
            this._dishes.set(holder, dishesOf(choice.applied));
            for (const item of choice.applied) belongs.set(item, holder);
        }
        // A unit that is gone would take a share of the offer's price with it.
        for (const item of ticket.products) item.offer = belongs.get(item) ?? null;
        for (const applied of unused) applied.status = 'DE';
    }

    /** What was agreed stays when it is saved anew or its hours are over. Guests have agreed when they send their order. */
    private _IsKept<T extends Offer | Extra>(
        applied: TicketOffer | TicketExtra,
        source: T | null,
        active: readonly T[],
    ): boolean {
        const { status, data } = this._ticket;
        if (source?.status === 'DE') return status !== 'PR' || data.IsStaff;
        return source !== null && !active.includes(source) && (this.IsOrdered || applied.CopyOf !== null);
    }

    ChargeUnits(): void {
        for (const item of this._ticket.products) {
            if (item.status !== 'DE' && !item.fixed) item.charge = item.ChargePrice;
        }
    }

    /**
     * The applied offers to use again, which leave `unused`. A price that was set by hand stays for as long as there is a
     * menu of the same dishes, whichever of them was taken off.
     */
    private _Reused(choices: readonly Choice[], unused: Set<TicketOffer>): ReadonlyMap<Choice, TicketOffer> {
        const reused = new Map<Choice, TicketOffer>();
        const held = (holder: TicketOffer, { applied }: Choice) =>
            applied.filter(({ offer }) => offer === holder).length;
        const dishes = (holder: TicketOffer) => this._dishes.get(holder) ?? dishesOf(holder.products);
        const isSame = (holder: TicketOffer, choice: Choice) => held(holder, choice) === choice.applied.length;
        const rules = [
            (holder: TicketOffer, choice: Choice) => holder.fixed && isSame(holder, choice),
            (holder: TicketOffer, { applied }: Choice) => holder.fixed && dishes(holder) === dishesOf(applied),
            isSame,
            () => true,
        ];
        for (const suits of rules) {
            for (const choice of choices) {
                if (reused.has(choice)) continue;
                const same = [...unused].filter(holder => holder.offer === choice.offer && suits(holder, choice));
                const rank = (holder: TicketOffer) => 2 * held(holder, choice) - Number(holder.fixed);
                const [best] = same.sort((one, other) => rank(other) - rank(one));
                if (best && unused.delete(best)) reused.set(choice, best);
            }
        }
        return reused;
    }

    private _AddOffer(offer: Offer): TicketOffer {
        const applied = new TicketOffer(null, this._ticket.data);
        applied.ticket = this._ticket;
        applied.offer = offer;
        applied.status = 'AC';
        this._ticket.AddOffer(applied);
        return applied;
    }

    private _ApplyExtras(extras: readonly Extra[]): void {
        const ticket = this._ticket;
        const applied = ticket.extras.filter(({ IsValid }) => IsValid);
        const kept = applied.filter(
            known => this._IsKept(known, known.extra, extras) && known.extra!.ApplyToTicket(ticket),
        );
        const unused = new Set(applied.filter(known => !kept.includes(known)));
        const isCharged = (extra: Extra) => kept.some(known => isSuccessor(extra, known.extra!));
        for (const extra of extras) {
            if (!extra.ApplyToTicket(ticket)) continue;
            const known = [...unused].find(known => known.extra === extra);
            if (known) unused.delete(known);
            else if (!isCharged(extra) && this._IsDue(extra)) this._AddExtra(extra);
        }
        for (const known of unused) known.status = 'DE';
    }

    /** Hours that have begun since an order was taken cost nothing for what was on it. */
    private _IsDue(extra: Extra): boolean {
        const { status, products } = this._ticket;
        if (status === 'PR' || extra.allday) return true;
        const covered = products.filter(item => item.status === 'AC' && extra._CheckApplies(item.product));
        return covered.some(({ created }) => extra.IsActiveAt(created ?? new Date()));
    }

    private _AddExtra(extra: Extra): void {
        const applied = new TicketExtra(null, this._ticket.data);
        applied.extra = extra;
        applied.ticket = this._ticket;
        applied.status = 'AC';
        this._ticket.AddExtra(applied);
    }

    /** What the ticket costs, by what is on it. */
    get Price(): number {
        return toCents(this._sum('ChargePrice') + sumCents(this._added, ({ ChargePrice }) => ChargePrice));
    }

    /** The offers and supplements that count. */
    private get _added(): readonly (TicketOffer | TicketExtra)[] {
        return [...this._ticket.offers, ...this._ticket.extras].filter(({ IsValid }) => IsValid);
    }

    /** The sum of the units that no offer takes in. */
    private _sum(price: 'ChargePrice' | 'RefundPrice'): number {
        const single = this._ticket.products.filter(({ InOffer }) => !InOffer);
        return sumCents(single, item => item[price]);
    }

    private _SumUp(): void {
        const ticket = this._ticket;
        const added = this._added;
        ticket.price = toCents(this._sum('ChargePrice') + sumCents(added, ({ charge }) => charge));
        ticket.refund = ticket.IsPaid ? toCents(this._sum('RefundPrice') + sumCents(added, ({ refund }) => refund)) : 0;
    }
}
