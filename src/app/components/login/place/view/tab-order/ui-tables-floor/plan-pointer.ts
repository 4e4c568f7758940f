/*
 * Turns pointer, click and key events into moves of an item or taps on the plan. A press asks the
 * plan for a point and an item; if there is one, a PlanDrag starts and follows the pointer until
 * its capture is lost. The click that comes after a press reads _hasMoved, so the end of a drag
 * isn't taken for a tap.
 */
import type { Point } from '../../../../../../modules/floor/floor-fit';
import { PlanDrag } from '../../../../../../modules/floor/plan-drag';
import type { DrawItem } from '../../../../../../modules/model/draw-item';

/** A finger that moves less than this only taps. */
const STILL_PX = 5;
/**
 * Compared with event.code, which names the physical key whatever the keyboard layout.
 */
const TURN_KEY = 'KeyR';

interface TouchedPlan {
    /** Where in the room the pointer is; none where it can mean nothing. */
    PointOf(event: MouseEvent): Point | null;
    /** What can be moved there, and is from now on. */
    Pick(point: Point): DrawItem | null;
    Tap(point: Point): void;
    Moved(): void;
}

/** What fingers and mice do on the plan itself: what lies over it keeps its own taps. */
export class PlanPointer {
    private readonly _gone = new AbortController();
    private _press: PointerEvent | null = null;
    private _drag: PlanDrag | null = null;
    private _hasMoved = false;
    private _isTurning = false;

    constructor(
        private readonly _canvas: HTMLCanvasElement,
        private readonly _plan: TouchedPlan,
    ) {
        const { signal } = this._gone;
        _canvas.addEventListener('pointerdown', event => this._down(event), { signal });
        _canvas.addEventListener('pointermove', event => this._move(event), { signal });
        // Capture is lost on release as well as on cancellation, so this one listener ends the
        // drag in both cases.
        _canvas.addEventListener('lostpointercapture', () => this._up(), { signal });
        _canvas.addEventListener('click', event => this._click(event), { signal });
        window.addEventListener('keydown', ({ code }) => (this._isTurning ||= code === TURN_KEY), { signal });
        window.addEventListener('keyup', ({ code }) => (this._isTurning &&= code !== TURN_KEY), { signal });
        // A key released while another window has the focus sends no keyup here, and turning would
        // stay on.
        window.addEventListener('blur', () => (this._isTurning = false), { signal });
    }

    End(): void {
        // One signal removes all listeners, including those on window, which would outlive the
        // canvas.
        this._gone.abort();
    }

    private _down(event: PointerEvent): void {
        const point = event.isPrimary ? this._plan.PointOf(event) : null;
        const item = point && this._plan.Pick(point);
        // Reset before the early return, or a press on nothing after a drag would lose its click.
        this._hasMoved = false;
        if (!item) return;
        this._press = event;
        this._drag = new PlanDrag(item, point);
        this._canvas.setPointerCapture(event.pointerId);
    }

    private _move(event: PointerEvent): void {
        const press = this._press;
        if (!press || event.pointerId !== press.pointerId) return;
        const way = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY);
        // Measured from the press, not the last event: 3 across and 4 down make 5 and start the
        // drag. Once true it stays so, even if the pointer comes back.
        this._hasMoved ||= way >= STILL_PX;
        const point = this._hasMoved && this._plan.PointOf(event);
        if (!point) return;
        this._drag!.Move(point, this._isTurning);
        this._plan.Moved();
    }

    private _up(): void {
        // _hasMoved is left alone because the click still needs it.
        this._press = this._drag = null;
    }

    private _click(event: MouseEvent): void {
        const point = this._hasMoved ? null : this._plan.PointOf(event);
        if (point) this._plan.Tap(point);
    }
}
