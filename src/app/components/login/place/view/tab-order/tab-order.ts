/*
 * Shows the tables of a place as cards or on the plan of a chosen area, with the menus and chores
 * around them. The chosen area in _area decides the view mode and the title. Changing it leads to
 * _show, either directly or through the sync callback of a request on onPanel, in which case the
 * receiver decides when the plan changes. Chores on tables are passed to Ask, which marks a dialog
 * as open for as long as they run.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject, signal } from '@angular/core';
import { GenericUtils } from '../../../../../modules/common/generic-utils';
import { languageSupport } from '../../../../../modules/common/language-support';
import { dataService } from '../../../../../modules/data-service';
import type { Place } from '../../../../../modules/model/place';
import { areaDrafts } from '../../../../../modules/floor/area-drafts';
import { PlaceArea } from '../../../../../modules/model/place-area';
import type { User } from '../../../../../modules/model/user';
import { PanelRequest, viewService } from '../../../../../modules/view-service';
import { IonIcon } from '../../../../common/staff-icons';
import { UiHidden } from '../../../../common/ui-hidden/ui-hidden';
import { UiImage } from '../../../../common/ui-image/ui-image';
import { UiMenu } from '../../../../common/ui-menu/ui-menu';
import { UiPanelBar } from '../../../../common/ui-panel-bar/ui-panel-bar';
import { AreaAvatar, areaAvatar, areaPhoto, validAreas } from '../../../../model/table/area-avatar';
import { TableChores } from './table-chores';
import { UiViewFloorTables } from './ui-tables-floor/ui-tables-floor';
import { UiViewThumbTables } from './ui-tables-thumb/ui-tables-thumb';

/** The tables of the venue, as cards or on the plan of one area. */
@Component({
    selector: 'ui-tab-order',
    imports: [IonIcon, NgTemplateOutlet, UiHidden, UiImage, UiMenu, UiPanelBar, UiViewFloorTables, UiViewThumbTables],
    templateUrl: './tab-order.html',
    styleUrl: './tab-order.css',
    providers: [TableChores],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabOrder extends languageSupport {
    @Input() active = false;
    @Input({ required: true }) user!: User;
    @Input({ required: true }) place!: Place;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    protected readonly chores = inject(TableChores);
    protected readonly normalize = GenericUtils.Normalize;
    protected readonly menu = signal<'options' | 'areas' | null>(null);
    /** A dialog of this tab is open. */
    protected readonly asking = signal(false);
    private readonly _data = inject(dataService);
    private readonly _drafts = inject(areaDrafts);
    private _area: PlaceArea | null = null;

    constructor() {
        super();
        this.Follow(this.view.OnTheme);
        // The place is given as a function because inputs are not yet set while the constructor
        // runs.
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('QRCODE'),
        );
        this.FollowHeld(
            () => this._area,
            area => area.OnRefresh,
        );
        // An area that was never saved is let go here, on a change of the drafts, rather than by a
        // call from the editor.
        this.Follow(this._drafts.OnChanged, () => this._dropUnsaved());
        // The draft is looked up through the function, since _area is still null here and changes
        // later.
        this.FollowHeld(
            () => this._drafts.Of(this._area),
            draft => draft.OnChanged,
        );
    }

    /** An area that was deleted counts as none. */
    get Area(): PlaceArea | null {
        // The field keeps the deleted area and this getter hides it, so ViewMode falls back to the
        // cards without _area being reset. Code that asks what is shown should read Area, not
        // _area.
        return this._area?.IsValid ? this._area : null;
    }

    /**
     * Null while the tab is inactive, so that neither view is chosen; otherwise the plan when an
     * area is chosen, and the cards when none is.
     */
    get ViewMode(): 'FLOOR' | 'TABLE' | null {
        if (!this.active) return null;
        return this.Area ? 'FLOOR' : 'TABLE';
    }

    get Areas(): readonly PlaceArea[] {
        return validAreas(this.place.areas);
    }

    get IsOwner(): boolean {
        return this.place.IsOwner(this.user);
    }

    /** The chosen area stands in its editor. */
    get IsAreaConfig(): boolean {
        // Without a panel the empty object leaves scnd undefined and the answer is false. Areas
        // are compared by identity, so an editor open on another area doesn't count.
        const { scnd, args } = this.view.Panel ?? {};
        return this.Area !== null && scnd === 'area' && args?.area === this.Area;
    }

    protected get isFree(): boolean {
        return this.menu() === null && !this.asking();
    }

    protected get count(): number {
        return this.place.tables.filter(({ IsValid }) => IsValid).length;
    }

    protected get title(): string {
        const area = this.Area;
        if (!area) return this.tr('@place_tables_view_title', [this.count]);
        // While the area has a draft its tables are counted instead of the saved ones, so the
        // title follows edits that are not saved yet.
        const { tables } = this._drafts.Of(area) ?? area;
        return this.tr('@place_tables_area_title', [this.nameOf(area), tables.length]);
    }

    protected nameOf(area: PlaceArea): string {
        return area.name || this.tr('@place_area_newarea');
    }

    protected avatar(area: PlaceArea): AreaAvatar {
        return areaAvatar(area === this.Area, this.view.LightTheme);
    }

    protected photo(area: PlaceArea): string | null {
        return areaPhoto(area, this.nameOf(area), this.avatar(area));
    }

    // The menus

    Toggle(menu: 'options' | 'areas'): void {
        // One signal holds both menus, so they can't be open together: 'areas' while 'options' is
        // open switches over, and 'areas' again closes it.
        this.menu.update(open => (open === menu ? null : menu));
    }

    async Ask(chore: (place: Place) => Promise<void>): Promise<void> {
        this.asking.set(true);
        try {
            await chore(this.place);
        } finally {
            // Reset even when the chore fails, or isFree would stay false from then on. The error
            // itself still reaches the caller.
            this.asking.set(false);
        }
    }

    OnTableExtras(): void {
        this.view.Tab = 'placeextras';
    }

    /** An open editor is asked first, and takes the new area along: plan and editor always show the same one. */
    SetArea(area: PlaceArea | null): void {
        const sync = () => this._show(area);
        // Going back to the cards asks to close the second panel even if none is open, and the
        // cards appear once sync is called. With an area and no editor open, the last branch
        // switches at once and emits nothing.
        if (!area) this.onPanel.emit({ scnd: null, args: null, sync });
        else if (this.view.Panel?.scnd === 'area') this.onPanel.emit({ args: { area }, sync });
        else sync();
    }

    OnAreaCreate(): void {
        const area = new PlaceArea(null, this._data);
        // Nothing is committed here. The area is handed to the editor, and _dropUnsaved forgets it
        // if it is still to be inserted when the editor is gone.
        Object.assign(area, { place: this.place, status: 'AC', width: 0, height: 0 });
        this._configure(area);
    }

    OnAreaConfigure(): void {
        if (this.Area) this._configure(this.Area);
    }

    private _configure(area: PlaceArea): void {
        // The same object goes into args and sync, which is what lets IsAreaConfig recognise the
        // shown area in the open panel.
        this.onPanel.emit({ scnd: 'area', args: { area }, sync: () => this._show(area) });
    }

    private _show(area: PlaceArea | null): void {
        this._area = area;
        // The component is OnPush and _area is a plain field, not a signal, so writing to it
        // doesn't bring the change to the screen by itself.
        this.Redraw();
    }

    /** A new area whose editor has closed without saving it was never there. */
    private _dropUnsaved(): void {
        // Both conditions are needed: a saved area stays chosen after its editor closes, and an
        // unsaved one must stay while its editor is open.
        if (this._area?.ToInsert && !this.IsAreaConfig) this._area = null;
    }
}
