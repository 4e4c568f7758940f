import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { Product } from '../../../../modules/model/product';
import { ProductChoice } from '../../../../modules/model/catalogue/product-choice';
import type { ProductOption } from '../../../../modules/model/product-option';
import type { Ticket } from '../../../../modules/model/ticket';
import type { TicketProduct } from '../../../../modules/model/ticket-product';

/** Fields hold amounts as texts, and give back texts. */
const amountText = (amount: number | null) => (amount === null ? null : amount.toFixed(2));
const numberOf = (text: string | null) => (text ? Number(text) : 0);
const field = (value: string | null = null) => new FormControl<string | null>(value, Validators.required);
const box = (isTicked: boolean) => new FormControl(isTicked, { nonNullable: true });

/** Nothing typed, or a zero, is no price and no weight: the unit would go out for nothing. */
const isMissing = (text: string | null) => !(numberOf(text) > 0);

/** A unit of a product as somebody puts it together, before it is on the order. */
export class ProductDraft {
    readonly choice: ProductChoice;
    readonly form = new FormGroup({ market: field(), weight: field() });
    /** A price set by hand, which only a unit that is on the order already can get. */
    readonly reprice: FormGroup<{
        reprice: FormControl<boolean>;
        price: FormControl<string | null>;
        invite: FormControl<boolean>;
    }>;

    constructor(
        readonly product: Product,
        options: Iterable<ProductOption | null>,
        readonly unit: TicketProduct | null,
        public notes: string | null = unit?.comments ?? null,
    ) {
        this.choice = new ProductChoice(product, options);
        const { fixed = false, charge = null } = unit ?? {};
        const price = field(charge ? amountText(charge) : null);
        this.reprice = new FormGroup({ reprice: box(fixed), price, invite: box(fixed && charge === 0) });
        if (fixed) this.ProposePrice();
    }

    get IsComplete(): boolean {
        const { product, form, choice } = this;
        if (product.MarketPrice && isMissing(form.value.market ?? null)) return false;
        if (product.IsWeighted && isMissing(form.value.weight ?? null)) return false;
        if (this._setPrice !== null && !this.IsInvited && !(this._setPrice > 0)) return false;
        return choice.IsComplete;
    }

    get IsRepriced(): boolean {
        return this.unit !== null && this.reprice.controls.reprice.value;
    }

    get IsInvited(): boolean {
        return this.IsRepriced && this.reprice.controls.invite.value;
    }

    /** What a unit will cost; null while something is missing. */
    get Price(): number | null {
        return this.IsComplete ? (this._setPrice ?? this._ownPrice) : null;
    }

    /** What is known so far is the price of a kilogram. */
    get IsUnweighed(): boolean {
        return this.product.IsWeighted && this.Price === null;
    }

    /** Whoever starts to set a price goes on from the one that the unit has, also when it is on the house no longer. */
    ProposePrice(): void {
        const { price, invite } = this.reprice.controls;
        if (invite.value) price.disable();
        else price.enable();
        if (invite.value) price.setValue(amountText(0));
        else if (isMissing(price.value)) price.setValue(amountText(this.unit?.charge || this._ownPrice));
    }

    /** Grams. */
    get Weight(): number {
        return numberOf(this.form.controls.weight.value);
    }

    ToCart(ticket: Ticket): TicketProduct {
        const { product, choice, form } = this;
        const info = {
            fixedp: this._setPrice,
            market: product.MarketPrice ? numberOf(form.controls.market.value) : null,
            weight: product.IsWeighted ? this.Weight : null,
        };
        return ticket.ToCart(product, choice.Options, info, this.notes?.trim() || null);
    }

    /** Puts the unit in place of the one it was made of. What was served stays served, unless it is another dish now. */
    Replace(ticket: Ticket): void {
        const old = this.unit!;
        const unit = this.ToCart(ticket);
        if (old.HasEvent('RD') && isSameDish(old, unit)) unit.AddEvent('RD');
        ticket.CartSet(old, unit);
    }

    private get _ownPrice(): number {
        return this.choice.PriceOf(numberOf(this.form.controls.market.value), this.Weight);
    }

    private get _setPrice(): number | null {
        if (!this.IsRepriced) return null;
        return this.IsInvited ? 0 : numberOf(this.reprice.controls.price.value);
    }
}

function isSameDish(one: TicketProduct, other: TicketProduct): boolean {
    const options = new Set(one.options.map(({ option }) => option));
    return (
        one.product === other.product &&
        one.weight === other.weight &&
        one.comments === other.comments &&
        one.options.length === other.options.length &&
        other.options.every(({ option }) => options.has(option))
    );
}
