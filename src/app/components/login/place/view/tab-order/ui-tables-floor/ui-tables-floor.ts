/*
 * Draws the plan of one area on a canvas, and turns taps into panel requests or, while the area
 * has a draft, lets its items be moved. Changes to data, theme, size or inputs end in Refresh,
 * which gathers them into one _draw for the next frame. The component itself is the plan that
 * PlanPointer talks to: PointOf turns an event into a point in the room, and Pick or Tap work on
 * that point. Drawing and pointing share the renderer's fit, which converts between room and
 * canvas.
 */
import {
    AfterViewInit,
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    OnChanges,
    OnDestroy,
    Output,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { merge } from 'rxjs';
import { languageSupport } from '../../../../../../modules/common/language-support';
import { dataService } from '../../../../../../modules/data-service';
import type { AreaDraft } from '../../../../../../modules/floor/area-draft';
import { areaDrafts } from '../../../../../../modules/floor/area-drafts';
import { AreaRenderer } from '../../../../../../modules/floor/area-renderer';
import type { Point } from '../../../../../../modules/floor/floor-fit';
import { FloorPlan, planOf } from '../../../../../../modules/floor/floor-plan';
import { isBarAt, itemAt, tableAt, tableNear } from '../../../../../../modules/floor/hit';
import type { DrawItem } from '../../../../../../modules/model/draw-item';
import type { Place } from '../../../../../../modules/model/place';
import type { PlaceArea } from '../../../../../../modules/model/place-area';
import type { QrCode } from '../../../../../../modules/model/qr-code';
import { PanelRequest, viewService } from '../../../../../../modules/view-service';
import { UiImage } from '../../../../../common/ui-image/ui-image';
import { AreaAvatar, areaAvatar, areaPhoto, validAreas } from '../../../../../model/table/area-avatar';
import { openTable, openTicket } from '../open-table';
import { loadPictures } from './load-pictures';
import { PlanPointer } from './plan-pointer';
import { Spot, spotsOf } from './spots';

/** A finger means a small table as far as this from its middle. */
const FINGER_PX = 24;

/** The plan of one area: it opens what is tapped, or moves it while the area is edited. */
@Component({
    selector: 'ui-tables-floor',
    imports: [UiImage],
    templateUrl: './ui-tables-floor.html',
    styleUrl: './ui-tables-floor.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiViewFloorTables extends languageSupport implements OnChanges, AfterViewInit, OnDestroy {
    @Input({ required: true }) place!: Place;
    @Input() area: PlaceArea | null = null;
    @Input() active = false;

    @Output() readonly onArea = new EventEmitter<PlaceArea>();
    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    protected readonly spots = signal<readonly Spot[]>([]);
    private readonly _drafts = inject(areaDrafts);
    private readonly _canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
    /**
     * Observing also reports once at the start, which asks for a first drawing after the view is
     * ready.
     */
    private readonly _sizes = new ResizeObserver(() => this.Refresh());
    /**
     * Set in ngAfterViewInit, after the first ngOnChanges, so the code that reads it must allow
     * for its absence.
     */
    private _renderer?: AreaRenderer;
    private _pointer?: PlanPointer;
    /**
     * The id of the frame that is waiting, or 0 for none; the browser never gives 0 as an id.
     */
    private _frame = 0;

    constructor() {
        super();
        const refresh = () => this.Refresh();
        this.Follow(merge(this.view.OnViewChanged, this.view.OnTheme, this._drafts.OnChanged), refresh);
        this.Follow(inject(dataService).Clock.OnTenSecondTick, refresh);
        // A payment and an order that is ready change a table's colour as much as the table itself does.
        const colours = (place: Place) =>
            merge(...(['FLOOR', 'QRCODE', 'TICKET'] as const).map(target => place.OnTargetRefresh(target)));
        this.FollowHeld(() => this.place, colours, refresh);
        this.FollowHeld(() => this.place, place => place.OnCartChange, refresh); // prettier-ignore
        this.FollowHeld(() => this.area, area => area.OnRefresh, refresh); // prettier-ignore
        this.FollowHeld(() => this._draft, draft => draft.OnChanged, refresh); // prettier-ignore
    }

    /**
     * Makes up for what was skipped while inactive: Refresh does nothing then, but the switch of
     * active arrives here as a change of input.
     */
    ngOnChanges(): void {
        this.Refresh();
    }

    ngAfterViewInit(): void {
        const canvas = this._canvas().nativeElement;
        this._renderer = new AreaRenderer(canvas);
        this._pointer = new PlanPointer(canvas, this);
        this._sizes.observe(canvas);
        // The plan doesn't wait for the pictures; it is drawn without them and again when they
        // arrive. A failed picture is caught inside loadPictures, so this handler still runs.
        void loadPictures().then(pictures => {
            this._renderer!.pictures = pictures;
            this.Refresh();
        });
    }

    ngOnDestroy(): void {
        this._sizes.disconnect();
        this._pointer?.End();
        // A waiting frame would otherwise draw after the component is gone. With 0 the call does
        // nothing.
        cancelAnimationFrame(this._frame);
    }

    get Areas(): readonly PlaceArea[] {
        return validAreas(this.place.areas);
    }

    protected avatar(area: PlaceArea): AreaAvatar {
        return areaAvatar(area === this.area, this.view.LightTheme);
    }

    protected photo(area: PlaceArea): string | null {
        return areaPhoto(area, this.nameOf(area), this.avatar(area));
    }

    protected nameOf(area: PlaceArea): string {
        return area.name || this.tr('@place_area_newarea');
    }

    /** Draws the plan anew, once for all that has changed until the next frame. */
    Refresh(): void {
        // While a frame is waiting, its id is kept and no other is requested, so three changes
        // before the next frame cost one drawing.
        if (this.active) this._frame ||= requestAnimationFrame(() => this._draw());
    }

    private _draw(): void {
        // Cleared first, even if there is nothing to draw; otherwise the old id would keep Refresh
        // from ever requesting a frame again.
        this._frame = 0;
        const renderer = this._renderer;
        const plan = this._plan;
        if (!renderer || !plan) return;
        renderer.Draw(plan);
        // The fit is read after Draw. An edited plan gets no spots, so nothing lies over the
        // canvas to catch the presses that start a drag.
        this.spots.set(plan.isEdited || !renderer.fit ? [] : spotsOf(this, plan, renderer.fit));
    }

    private get _draft(): AreaDraft | null {
        return this._drafts.Of(this.area);
    }

    private get _plan(): FloorPlan | null {
        // A draft takes precedence over the saved area, so the plan shows edits before they are
        // saved. Without an area there is no plan.
        return this._draft ?? (this.area && planOf(this.area));
    }

    // What the pointer does

    PointOf(event: MouseEvent): Point | null {
        const canvas = this._canvas().nativeElement;
        const { left, top, width } = canvas.getBoundingClientRect();
        // The whole page may be zoomed.
        const zoom = width / canvas.clientWidth;
        // Event positions include the zoom, while the fit works in the canvas's own pixels: a
        // canvas 400 wide that appears 800 wide has zoom 2, and a click 100 from its left edge
        // becomes 50.
        const point = { x: (event.clientX - left) / zoom, y: (event.clientY - top) / zoom };
        const fit = this.active ? this._renderer?.fit : null;
        // A finger that means a table at the wall may fall beside the room, where nothing can be moved to.
        return fit && (fit.Holds(point) || !this._draft) ? fit.ToRoom(point) : null;
    }

    Pick(point: Point): DrawItem | null {
        // Without a draft the result is null, so PlanPointer starts no drag and the press can
        // still end as a tap.
        const item = this._draft && itemAt(this._draft, point);
        if (item) this._draft!.OnPicked.next(item);
        return item;
    }

    Moved(): void {
        // The constructor follows this signal of the draft, so each step of a drag leads to
        // Refresh.
        this._draft?.OnChanged.next();
    }

    Tap(point: Point): void {
        const plan = this._plan;
        if (!plan || plan.isEdited) return;
        // The order settles overlaps: a table hit exactly comes first, then the bar, and last a
        // table close by. A tap on the bar beside a small table therefore opens the bar.
        const hit = tableAt(plan, point);
        if (!hit && isBarAt(plan, point)) return this.SelectTable(null);
        // The distance is turned from pixels into room units: at scale 40, 24 pixels are 0.6. The
        // fit exists here because PointOf gives no point without one. If no table is near, the tap
        // does nothing.
        const meant = hit ?? tableNear(plan, point, FINGER_PX / this._renderer!.fit!.scale);
        if (meant) this.SelectTable(meant.table);
    }

    /** Without a table: the bar. */
    SelectTable(table: QrCode | null): void {
        this.onPanel.emit(table ? openTable(this.place, table) : openTicket(this.place, null));
    }
}
