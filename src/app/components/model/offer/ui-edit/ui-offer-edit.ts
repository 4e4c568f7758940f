import { ChangeDetectionStrategy, Component, ElementRef, Input, ViewChild, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import type { Offer } from '../../../../modules/model/offer';
import { OfferPeriod } from '../../../../modules/model/offer-period';
import type { OfferProduct } from '../../../../modules/model/offer-product';
import type { PeriodData } from '../../../../modules/model/period-data';
import { IonIcon } from '../../../common/staff-icons';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import { UiTextarea } from '../../../common/ui-textarea/ui-textarea';
import { UiPeriod } from '../../period/ui-period/ui-period';
import type { ProductLink } from '../../place/ui-product-select/picked-products';
import { UiProductSelect } from '../../place/ui-product-select/ui-product-select';
import { UiProductEntry } from '../../product/ui-product-entry/ui-product-entry';
import { TimedEditor } from '../../timed/timed-editor';

/** The products of which a customer gets one. */
type Group = OfferProduct[];

/** An offer or a set menu: one product out of each of its groups, for one price. */
@Component({
    selector: 'ui-offer-edit',
    imports: [
        IonIcon,
        ReactiveFormsModule,
        UiImage,
        UiInput,
        UiPanelBar,
        UiPeriod,
        UiProductEntry,
        UiProductSelect,
        UiTextarea,
    ],
    templateUrl: './ui-offer-edit.html',
    styleUrl: '../../timed/timed-editor.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiOfferEdit extends TimedEditor<Offer> {
    @Input({ required: true }) offer!: Offer;

    @ViewChild(UiProductSelect) private readonly _picker?: UiProductSelect;
    /** The last group's opens below the edge of a phone. */
    @ViewChild('menu') protected set _opened(menu: ElementRef<HTMLElement> | undefined) {
        menu?.nativeElement.scrollIntoView({ block: 'nearest' });
    }
    readonly OfferForm = new FormGroup({
        ...this.controls,
        ismenu: new FormControl(false, { nonNullable: true }),
        products: new FormControl<readonly Group[]>([], {
            nonNullable: true,
            validators: ({ value }) => (value.length && value.every(isFilled) ? null : { required: true }),
        }),
    });
    protected readonly _form = this.OfferForm;
    protected readonly _noPhoto = 'assets/image/offer.png';
    protected readonly _removal = { title: '@place_offer_delete_confirm', message: '@place_offer_delete_message' };
    /** The group that the picker works on. */
    protected readonly SelectProducts = signal<Group | null>(null);
    /** The group whose menu is open. */
    private _menu: number | null = null;

    protected get _given(): Offer {
        return this.offer;
    }

    protected get _all(): readonly Offer[] {
        return this.place.offers;
    }

    override get IsChanged(): boolean {
        return super.IsChanged || (this._picker?.IsChanged ?? false);
    }

    protected override _Fill(): void {
        super._Fill();
        const { ismenu, products } = this.OfferForm.controls;
        ismenu.setValue(this._shown.ismenu);
        products.setValue(groupsOf(this._shown));
        this.OnHideProducts();
        if (this.IsOwner) this.OfferForm.enable();
        else this.OfferForm.disable();
    }

    // Groups

    MenuOptions(group: number | null): boolean {
        return group === null ? this._menu !== null : this._menu === group;
    }

    OnMenuOptions(group: number | null): void {
        this._menu = this._menu === group ? null : group;
    }

    OnShowProducts(group: Group = []): void {
        this.OnMenuOptions(null);
        this.SelectProducts.set(group);
    }

    OnHideProducts(): void {
        this.SelectProducts.set(null);
    }

    /** The picker gives back the list that it was given: a new one becomes the last group. */
    OnAddProducts(links: ProductLink[]): void {
        const group = links as Group;
        const groups = this.OfferForm.controls.products.value;
        this.OnHideProducts();
        this._SetGroups(groups.includes(group) ? [...groups] : [...groups, group]);
    }

    OnDelProducts(group: Group): void {
        this.OnMenuOptions(null);
        this._SetGroups(this.OfferForm.controls.products.value.filter(other => other !== group));
    }

    private _SetGroups(groups: readonly Group[]): void {
        this._SetList(this.OfferForm.controls.products, groups);
    }

    // Saving

    protected _NewPeriod(): PeriodData {
        return new OfferPeriod(null, this._data);
    }

    protected _AddToPlace(copy: Offer): void {
        this.place.AddOffer(copy);
    }

    protected _FollowProducts(): void {
        const { products } = this.OfferForm.controls;
        // A course that has lost all its products stays to be filled: without it the rest would have the same price.
        products.setValue(products.value.map(group => group.filter(link => this._Follows(link))));
    }

    protected _Apply(copy: Offer): void {
        const { ismenu, periods, products } = this.OfferForm.controls;
        copy.ismenu = ismenu.value;
        this._ApplyPeriods(copy, 'offer', periods.value);
        // The lists of the offer change under the hand that walks them.
        const before = [...copy.GetChildren('products')] as OfferProduct[];
        for (const [grouped, group] of products.value.entries()) {
            for (const link of group) copy.AddProduct(Object.assign(link, { offer: copy, grouped }));
        }
        for (const link of before) link.status = 'DE';
        for (const { product } of copy.products) product?.DoRefresh('OFFER');
    }
}

/** Copies of the offer's links, so that a choice that is given up leaves no trace. */
const groupsOf = ({ Courses }: Offer): readonly Group[] => Courses.map(course => course.map(link => link.Copy()));

const isFilled = ({ length }: Group) => length > 0;
