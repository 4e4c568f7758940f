/*
 * Shows an offer applied to an order and lets its price be changed for this order alone. The form
 * is the draft: Price reads it, _charge spreads it over the units, and Products groups these into
 * rows that are cached until something changes. Nothing reaches the order before OnUpdate writes
 * the draft to the ticketoffer and refreshes the ticket. Refreshes of the offer and of the order
 * drop the cached rows, and the view closes itself when the offer is no longer valid.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, ValidationErrors } from '@angular/forms';
import { languageSupport } from '../../../../modules/common/language-support';
import { toastService } from '../../../../modules/common/toast-service';
import { kilograms } from '../../../../modules/model/values/kilograms';
import type { Offer } from '../../../../modules/model/offer';
import type { Place } from '../../../../modules/model/place';
import { pricedParts } from '../../../../modules/model/values/price-parts';
import type { Ticket } from '../../../../modules/model/ticket';
import type { TicketOffer } from '../../../../modules/model/ticket-offer';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import type { PanelRequest } from '../../../../modules/view-service';
import { printedMoney } from '../../../common/money-texts';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiInput } from '../../../common/ui-input/ui-input';
import { priceText } from '../../../common/ui-keyboard/entry-text';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import { OfferRow, offerRows } from './offer-row';

/** An offer as it applies to an order: what is in it, what it saves, and another price for this once. */
@Component({
    selector: 'ui-offer-view',
    imports: [IonIcon, ReactiveFormsModule, UiAmount, UiImage, UiInput, UiPanelBar],
    templateUrl: './ui-offer-view.html',
    styleUrl: './ui-offer-view.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiOfferView extends languageSupport {
    @Input({ required: true }) place!: Place;
    /** The order that is being composed. */
    @Input({ required: true }) ticket!: Ticket;
    @Input({ required: true }) ticketoffer!: TicketOffer;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();
    @Output() readonly onClose = new EventEmitter<void>();

    /**
     * The price is kept as text. '0' is a filled field and passes, so an offer can be given a
     * price of zero; null and an empty text do not pass.
     */
    readonly RepriceForm = new FormGroup(
        {
            reprice: new FormControl(false, { nonNullable: true }),
            invite: new FormControl(false, { nonNullable: true }),
            price: new FormControl<string | null>(null),
        },
        // A field that is hidden must not hold up the button.
        ({ value }): ValidationErrors | null =>
            value.reprice && !value.invite && !value.price ? { required: true } : null,
    );
    private readonly _toast = inject(toastService);
    /**
     * Null means that the rows must be worked out again. Whatever changes the form, the units or
     * the offer has to reset it, or old prices stay on the screen.
     */
    private _rows: readonly OfferRow[] | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.ticketoffer,
            offer => offer.OnRefresh,
            offer => this._show(offer),
        );
        // The end of an offer is looked for when the order refreshes, apart from the refresh of
        // the offer itself.
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
            () => this._check(),
        );
    }

    get Offer(): Offer | null {
        return this.ticketoffer.offer;
    }

    /**
     * Units that are no longer valid are left out, so that counts and savings match what is
     * charged.
     */
    get Products(): readonly OfferRow[] {
        return (this._rows ??= offerRows(
            this.ticketoffer.products.filter(({ IsValid }) => IsValid),
            unit => this._charge(unit),
        ));
    }

    /** What the offer costs as the form stands. */
    get Price(): number {
        // Without reprice the typed price is ignored and the list price of the offer counts. An
        // invitation is 0 whatever the field says, and so is an empty field.
        const { reprice, invite, price } = this.RepriceForm.getRawValue();
        if (!reprice) return this.Offer?.price ?? 0;
        return invite ? 0 : Number(price ?? 0);
    }

    LoadRepriceForm(): void {
        const { fixed, price } = this.ticketoffer;
        // A fixed price of 0 or null is shown as an invitation, with the list price in the field.
        // An offer saved at '0' thus opens with invite ticked.
        const shown = fixed && price ? price : this.Offer?.price;
        // reset also leaves the form pristine, so that opening the view does not count as a
        // change.
        this.RepriceForm.reset({ reprice: fixed, invite: fixed && !price, price: shown?.toFixed(2) ?? null });
        this._priced();
    }

    OnPriceChange(): void {
        const { price } = this.RepriceForm.controls;
        const text = priceText(price.value);
        // Written back only when the text was altered, so that an entry that is already in order
        // is left alone.
        if (text !== price.value) price.setValue(text);
        this._priced();
    }

    OnOfferInvite(): void {
        // Taking the invitation back puts the list price in the field, also over a price typed
        // before.
        if (!this.RepriceForm.value.invite) this._listPrice();
        this._priced();
    }

    OnOfferReprice(): void {
        // Unlike above, a price that is already there is kept; the list price only fills an empty
        // field.
        if (!this.RepriceForm.value.price) this._listPrice();
        this._priced();
    }

    /** The order is worked out anew with the new price, and sent when it is. */
    OnUpdate(): void {
        const { reprice } = this.RepriceForm.value;
        this.ticketoffer.fixed = reprice ?? false;
        // Null gives up a price of its own. Both values must be set before DoRefresh, as the order
        // is worked out from them.
        this.ticketoffer.price = reprice ? this.Price : null;
        this.ticket.DoRefresh('OFFER', true);
        this.OnClose();
    }

    OnCancel(): void {
        this.OnClose();
    }

    OnClose(): void {
        // Empties the second panel first, then tells a parent that listens for the closing.
        this.onPanel.emit({ scnd: null, args: null });
        this.onClose.emit();
    }

    /**
     * The offer that the form was last loaded for.
     */
    private _shown: TicketOffer | null = null;

    private _show(offer: TicketOffer): void {
        this._rows = null;
        // A refresh of the same offer must not load the form again, or it would wipe a price that
        // is being typed. The rows are dropped before this, since the units may have changed all
        // the same.
        if (offer === this._shown) return;
        this._shown = offer;
        this.LoadRepriceForm();
    }

    /** A happy hour may end, or another device take a unit back, while its price is being changed. */
    private _check(): void {
        this._rows = null;
        if (this.ticketoffer.IsValid) return;
        this._toast.ShowAlert('warning', this.tr('@ticket_offer_ended'));
        this.OnClose();
    }

    private _listPrice(): void {
        this.RepriceForm.controls.price.setValue(this.Offer?.price?.toFixed(2) ?? null);
    }

    private _priced(): void {
        this._rows = null;
        this.Redraw();
    }

    /**
     * The draft price is passed on when the form asks for one, and also when the order still holds
     * a fixed price that the form has just given up: Price is then the list price. With neither,
     * null is passed.
     */
    private _charge(unit: TicketProduct): number {
        const { reprice } = this.RepriceForm.value;
        // For nothing means that options are free as well.
        if (reprice && !this.Price) return 0;
        return unit.OfferCharge(reprice || this.ticketoffer.fixed ? this.Price : null);
    }

    // Texts of the rows

    protected amount(value: number): string {
        return printedMoney(value) + this.tr('@currency');
    }

    /**
     * Null for a product that is not sold by weight, so that callers can fall back to a count. A
     * missing weight counts as 0.
     */
    protected kilograms({ product, weight }: TicketProduct, units = 1): string | null {
        if (!product?.IsWeighted) return null;
        return kilograms(units * (weight ?? 0)) + this.tr('@kilograms');
    }

    /**
     * The units of a row share product and weight, so the first one speaks for all: two portions
     * of 0.25 are shown as 0.5 kilograms.
     */
    protected count({ requested }: OfferRow): string {
        return this.kilograms(requested[0], requested.length) ?? String(requested.length);
    }

    protected unitPrice({ product, market }: TicketProduct): string {
        // A product with a market price takes the price noted on the unit, others that of the
        // product. Without any price the text is '0.00'.
        const price = pricedParts(product?.MarketPrice ? market : product?.price)?.Str ?? '0.00';
        return price + this.tr('@currency') + (product?.IsWeighted ? `/${this.tr('@kilograms')}` : '');
    }

    protected added(price: number | null): string {
        const { Str, Neg } = pricedParts(price ?? 0)!;
        // The sign is put in front by hand and a minus within the text removed, so that a
        // reduction does not show two. No price counts as 0 and gets a plus.
        return (Neg ? '-' : '+') + Str.replace('-', '') + this.tr('@currency');
    }
}
