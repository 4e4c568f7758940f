import { Directive, inject } from '@angular/core';
import { AbstractControl, FormControl, Validators } from '@angular/forms';
import { toastService } from '../../../modules/common/toast-service';
import { dataService } from '../../../modules/data-service';
import type { Extra } from '../../../modules/model/extra';
import type { ExtraProduct } from '../../../modules/model/extra-product';
import type { Offer } from '../../../modules/model/offer';
import type { OfferProduct } from '../../../modules/model/offer-product';
import type { PeriodData } from '../../../modules/model/period-data';
import { mapOptions, successorOf } from '../../../modules/model/catalogue/product-links';
import { hasName } from '../../common/has-name';
import { PanelForm } from '../../common/panel-form';
import { priceText } from '../../common/ui-keyboard/entry-text';
import { isWindow } from '../period/period-rules';

/** The controls that offers and supplements have in common. */
const timedControls = () => ({
    photo: new FormControl<string | null>(null),
    name: new FormControl<string | null>(null, hasName),
    price: new FormControl<string | null>(null, Validators.required),
    description: new FormControl<string | null>(null),
    allday: new FormControl(true, { nonNullable: true }),
    periods: new FormControl<readonly PeriodData[]>([], { nonNullable: true }),
});

/**
 * Edits an offer or a supplement. A saved one is never changed: the edited copy becomes a record of its own and takes its
 * place, so that the orders that were taken with the old one keep it.
 */
@Directive()
export abstract class TimedEditor<T extends Offer | Extra> extends PanelForm {
    protected readonly _data = inject(dataService);
    private readonly _toast = inject(toastService);
    protected readonly controls = timedControls();
    /** What the rows of the periods reported last. */
    private readonly _reports = new Map<PeriodData, boolean>();
    private _loaded: T | null = null;
    /** Records whose successor was refused: the next one takes their place as well. */
    private _left: T[] = [];
    /** What the venue had when the form was filled. */
    private _known: ReadonlySet<T> = new Set();

    /** The record that the shell handed over. */
    protected abstract get _given(): T;
    /** All records of the kind that the venue has. */
    protected abstract get _all(): readonly T[];
    protected abstract readonly _noPhoto: string;
    protected abstract _NewPeriod(): PeriodData;
    /** Writes the lists of the form into the copy, which is to take the record's place. */
    protected abstract _Apply(copy: T): void;
    protected abstract _AddToPlace(copy: T): void;
    /** Turns what was chosen in the form to the products as they are now, without those that are gone. */
    protected abstract _FollowProducts(): void;
    /** The question before a removal. */
    protected abstract readonly _removal: { readonly title: string; readonly message: string };

    constructor() {
        super();
        this.FollowHeld(
            () => this._given,
            record => record.OnRefresh,
            record => this._show(record),
        );
        this.Follow(this.view.OnTheme);
    }

    /** What the form shows: after a refused save the copy that holds the edits. */
    protected get _shown(): T {
        return this._loaded ?? this._given;
    }

    get IsOwner(): boolean {
        return this.place.IsOwner(this.user);
    }

    get CanRemove(): boolean {
        return this.IsOwner && this._shown.IsValid && !this._shown.ToInsert;
    }

    protected _Fill(): void {
        const { photo, name, price, description, allday, periods } = this.controls;
        const shown = this._shown;
        this._reports.clear();
        photo.setValue(shown.avatar ?? this._noPhoto);
        name.setValue(shown.name);
        price.setValue(shown.price?.toFixed(2) ?? null);
        description.setValue(shown.description);
        allday.setValue(shown.allday);
        periods.setValue(shown.periods.filter(({ IsValid }) => IsValid).map(period => period.Copy()));
        this.OnAlldayChange();
    }

    // Times

    OnAlldayChange(): void {
        const { allday, periods } = this.controls;
        const check = () =>
            periods.value.length && periods.value.every(period => this._isComplete(period)) ? null : { periods: true };
        periods.setValidators(allday.value ? null : check);
        periods.updateValueAndValidity();
        this.Redraw();
    }

    OnAddPeriod(): void {
        this._SetPeriods([...this.controls.periods.value, this._NewPeriod()]);
    }

    OnDelPeriod(period: PeriodData): void {
        this._SetPeriods(this.controls.periods.value.filter(other => other !== period));
    }

    OnPeriodChange(period: PeriodData, valid: boolean): void {
        this._reports.set(period, valid);
        if (valid) this.controls.periods.markAsDirty();
        this.controls.periods.updateValueAndValidity();
    }

    /** A window that never opens is no window: it is not saved, whatever the form hides. */
    protected _isComplete(period: PeriodData): boolean {
        return this._reports.get(period) ?? isWindow(period);
    }

    private _SetPeriods(periods: readonly PeriodData[]): void {
        this._SetList(this.controls.periods, periods);
    }

    protected _SetList<Item>(control: FormControl<readonly Item[]>, items: readonly Item[]): void {
        control.setValue(items);
        control.markAsDirty();
        this.MarkChanged();
    }

    /** A stored period moves to the new record with what was edited; a new one joins it. */
    protected _ApplyPeriods(copy: T, owner: 'offer' | 'extra', periods: readonly PeriodData[]): void {
        const kept = periods
            .filter(period => this._isComplete(period))
            .map((period): PeriodData => {
                const stored = period.CopyOf as PeriodData | null;
                const { ini, end, weekdays, timezone } = period;
                return Object.assign(stored ?? period, { ini, end, weekdays, timezone, [owner]: copy });
            });
        for (const period of kept) copy.AddPeriod(period);
        for (const period of [...copy.periods]) if (!kept.includes(period)) period.status = 'DE';
    }

    OnPriceChange(): void {
        const { price } = this.controls;
        const text = priceText(price.value);
        if (text !== price.value) price.setValue(text);
    }

    // Saving

    async OnAccept(): Promise<void> {
        const given = this._given;
        if ((await this.Save()) && this._given === given) this.ClosePanel();
    }

    protected async _Save(): Promise<boolean> {
        let shown = this._shown;
        let copy: T | null = null;
        const accepted = await this._data.InTransaction(transaction => {
            if (!shown.IsValid) this._TakeOver();
            else this._FollowProducts();
            shown = this._shown;
            // Somebody may have removed it, or what was chosen for it, while this one waited for its turn.
            if (!shown.IsValid || this._form.invalid) return;
            copy = this._Edited(shown);
            shown.status = 'DE';
            for (const old of [...this._left, shown]) if (old.IsChanged && !old.ToInsert) transaction.SendCommit(old);
            copy.CopyOf = null;
            transaction.SendCommit(copy);
            this._AddToPlace(copy);
        });
        if (!copy) {
            this._toast.ShowAlert('danger', this.tr('@changed_elsewhere_error'));
            return false;
        }
        if (accepted) return true;
        this._left.push(shown);
        this._loaded = copy;
        return false;
    }

    /**
     * Somebody has saved the record anew since the form was filled, or one of its products, which does the same. What was
     * edited here goes onto their record, as it does when both come from devices without a network.
     */
    private _TakeOver(): void {
        const { name } = this._shown;
        const next = this._all.findLast(other => other.IsValid && other.name === name && !this._known.has(other));
        if (!next) return;
        const edited = Object.values<AbstractControl>(this._form.controls).filter(({ dirty }) => dirty);
        const values = edited.map(control => [control, control.value] as const);
        this._load(next);
        this._Fill();
        for (const [control, value] of values) control.setValue(value);
        this._FollowProducts();
        this.OnAlldayChange();
    }

    /** Where the products of a link were saved anew, it names the new ones. False for one whose product is gone. */
    protected _Follows(link: OfferProduct | ExtraProduct): boolean {
        const { product } = link;
        const next = product && !product.IsValid ? successorOf(product) : null;
        if (next) link.Follow(next, mapOptions(product!, next));
        return link.IsValid;
    }

    private _Edited(shown: T): T {
        const { photo, name, price, description, allday } = this.controls;
        const copy = shown.Copy() as T;
        dropDeleted(copy);
        copy.photo = photo.value;
        if (!copy.hasPhoto || photo.value === this._noPhoto) copy.photo = copy.base64 = null;
        copy.name = name.value;
        copy.price = Number(price.value);
        copy.description = description.value;
        copy.allday = allday.value;
        this._Apply(copy);
        return copy;
    }

    async OnRemove(): Promise<void> {
        const { title, message } = this._removal;
        const shown = this._shown;
        if (!(await this._alert.Ask(this.tr(title), this.tr(message, [shown.name ?? ''])))) return;
        shown.status = 'DE';
        void shown.DoCommit();
        this.MarkUnchanged();
        this.ClosePanel();
    }

    /** A refresh of the same record only redraws: what is typed stays. */
    private _show(record: T): void {
        if (record === this._loaded || this._left.includes(record)) return;
        this._load(record);
        this._left = [];
        this.Reset();
    }

    private _load(record: T): void {
        this._loaded = record;
        this._known = new Set(this._all);
    }
}

/** What was taken out before stays with the old record: a dead link would also stand in the way of a new one. */
function dropDeleted(copy: Offer | Extra): void {
    for (const list of ['periods', 'tables', 'products']) {
        const gone = copy.GetChildren(list).filter(({ Record }) => Record['status'] === 'DE');
        for (const child of gone) copy.DelChild(list, child);
    }
}
