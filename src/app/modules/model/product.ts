import type { ProductStatus } from '@wire/statuses';
import { isLive } from './base/data-object';
import { PriceParts, pricedParts, toCents } from './values/price-parts';
import { ProductData } from './product-data';
import { ProductSelect } from './product-select';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export { ProductData } from './product-data';

/** Something that a venue sells, or a group of such things. */
export class Product extends ProductData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRODUCT', objid, data, options);
    }

    override get ctgref(): string | null {
        return (this.Record.ctgref as string | null) ?? null;
    }

    override set ctgref(value: string | null) {
        if (this.patchValue(this.Record, 'ctgref', value)) this.FieldChanged('ctgref');
    }

    override get code(): string | null {
        return this.place?.ProductCodes ? (this.Record.code as string | null) : null;
    }

    override set code(value: string | null) {
        if (this.patchValue(this.Record, 'code', value)) this.FieldChanged('code');
    }

    override get status(): ProductStatus | null {
        return this.Record.status as ProductStatus | null;
    }

    /** "DE" is final; a deleted product gives its place back to the item of the shared catalogue that it came from. */
    override set status(value: ProductStatus | null) {
        if (this.status === 'DE') return;
        if (this.IsCatalog && value === 'DE') this.place?.DelProduct(this);
        else if (this.patchValue(this.Record, 'status', value)) this.FieldChanged('status');
        if (value !== 'DE') return;
        if (this.Catalog) this.place?.AddProduct(this.Catalog);
        this.place?.DoRefresh('PRODUCT', true);
        this.parent?.DoRefresh('PRODUCT', true);
    }

    /**
     * The product has its server id, or an editor hands it over: it stands in the venue's list in place of the shared
     * catalogue's item.
     */
    override OnResolve(objid: string | null = null): void {
        const item = this.IsValid ? this.Catalog : null;
        if (item) this.place?.DelProduct(item);
        super.OnResolve(objid);
        if (item) {
            this.place?.AddProduct(this);
            this.data.storage.DelObject(item);
        }
        this.DoRefresh(this.table);
    }

    // State

    get available(): boolean {
        return this.status === 'AC' || this.status === 'OT';
    }

    set available(value: boolean) {
        this.status = value ? 'AC' : 'UN';
    }

    get IsAvailable(): boolean {
        return this.available;
    }

    /** Neither it nor a group above it is switched off. */
    get IsOnSale(): boolean {
        return this.IsAvailable && this.IsInOpenGroup;
    }

    get IsInOpenGroup(): boolean {
        return this.ancestors.every(({ IsAvailable }) => IsAvailable);
    }

    /** In the venue's own catalogue, whether it can be ordered now or not. */
    get IsPurchased(): boolean {
        return this.status === 'AC' || this.status === 'UN';
    }

    get IsValid(): boolean {
        return isLive(this.status);
    }

    get IsProduct(): boolean {
        return !this.generic && !this.IsVarious;
    }

    get IsGroup(): boolean {
        return this.IsProduct && this.isgroup;
    }

    /** Made for one order, and no part of the catalogue. */
    get IsVarious(): boolean {
        return this.status === 'OT';
    }

    get IsGeneric(): boolean {
        return this.generic;
    }

    get HasOptions(): boolean {
        return this.categories.some(category => category.options.some(option => option.IsAvailable));
    }

    /** Ordered without choosing anything. */
    get IsDirect(): boolean {
        return !this.generic && !this.HasOptions;
    }

    // Ready-made choices

    /** Ordering it with no option chosen is one choice among others. */
    private get _CanBePlain(): boolean {
        if (this.isgroup || !this.HasOptions || this.categories.some(category => category.IsRequired)) return false;
        return this.selects.every(select => select.options.length > 0);
    }

    /** The entry that stands for ordering the product with no option chosen; a new one at each reading. */
    get Direct(): ProductSelect | null {
        if (!this._CanBePlain) return null;
        const direct = new ProductSelect(null, this.data, { volatile: true });
        direct.name = this.name;
        direct.description = this.description;
        direct.photo = this.photo;
        direct.base64 = this.base64;
        direct.product = this;
        return direct;
    }

    get directs(): readonly ProductSelect[] {
        const direct = this.Direct;
        return direct ? [...this.selects, direct] : this.selects;
    }

    get HasDirects(): boolean {
        return this.selects.length > 0 || this._CanBePlain;
    }

    // Prices and pictures

    get Price(): PriceParts | null {
        return pricedParts(this.price);
    }

    /** The lowest price for which the product can be ordered. */
    get Starting(): PriceParts | null {
        const added = this.categories.flatMap(category => category.LowestPrice ?? []);
        if (this.price === null && !added.length) return null;
        return pricedParts(toCents(added.reduce((sum, price) => sum + price, this.price ?? 0)));
    }

    get avatar(): string | null {
        return this.photo ?? this.avatarPhoto(this.name);
    }

    get hasPhoto(): boolean {
        return Boolean(this.photo) && !this.isAvatarPhoto(this.photo);
    }

    // The tree of groups

    /** The groups above the product, the nearest first. Groups in a circle come to an end. */
    get ancestors(): readonly Product[] {
        const groups: Product[] = [];
        for (let group = this.parent; group && group !== this && !groups.includes(group); group = group.parent) {
            groups.push(group);
        }
        return groups;
    }

    /** Whether the product lies under the group; everything lies under none. */
    IsChild(group: Product | null): boolean {
        return group === null || this.ancestors.includes(group);
    }

    get Depth(): number {
        return this.ancestors.length;
    }
}
