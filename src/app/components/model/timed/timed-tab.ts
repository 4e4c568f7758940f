/*
 * Keeps a sorted list of a place's valid offers or extras and passes one to the subclass when it
 * is picked or created. The subclass says which items there are (_all), how an empty one is made
 * (_New) and what opening one means (OnSelect). The base filters and sorts them into _shown on a
 * refresh of the target given to the constructor, and list only returns that stored result.
 */
import { Directive, EventEmitter, Input, Output, inject } from '@angular/core';
import { compareTexts } from '../../../modules/common/compare-texts';
import { languageSupport } from '../../../modules/common/language-support';
import { dataService } from '../../../modules/data-service';
import type { Extra } from '../../../modules/model/extra';
import type { Offer } from '../../../modules/model/offer';
import type { Place } from '../../../modules/model/place';
import type { User } from '../../../modules/model/user';
import { PanelRequest, viewService } from '../../../modules/view-service';

/** The tabs with the venue's offers and supplements, in the order of their names. */
@Directive()
export abstract class TimedTab<T extends Offer | Extra> extends languageSupport {
    @Input() active = false;
    @Input({ required: true }) user!: User;
    @Input({ required: true }) place!: Place;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly _data = inject(dataService);
    protected readonly view = inject(viewService);
    private _shown: readonly T[] = [];

    constructor(target: 'OFFER' | 'EXTRA') {
        super();
        // The place is read through a function because inputs are not yet set while the
        // constructor runs. filter makes a new array, so the sort leaves _all in its own order.
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh(target),
            () => (this._shown = this._all.filter(({ IsValid }) => IsValid).sort(byName)),
        );
        this.Follow(this.view.OnTheme);
    }

    protected abstract get _all(): readonly T[];
    abstract OnSelect(item: T): void;
    protected abstract _New(): T;

    protected get list(): readonly T[] {
        return this._shown;
    }

    get IsOwner(): boolean {
        return this.place.IsOwner(this.user);
    }

    /** It joins the venue only when its editor saves it. */
    OnCreate(): void {
        // Object.assign writes into the item that _New made, so OnSelect receives that same
        // instance.
        this.OnSelect(Object.assign(this._New(), { place: this.place, status: 'AC' }));
    }
}

function byName(one: Offer | Extra, other: Offer | Extra): number {
    // Equal names compare as 0 and fall through to the creation time, lower first.
    return compareTexts(one.name, other.name) || Number(one.created) - Number(other.created);
}
