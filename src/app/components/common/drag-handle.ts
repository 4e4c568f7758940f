/*
 * Draws the grip of a movable row for pointer and keyboard alike. CdkDragHandle, applied to the
 * host element, makes it the place where the surrounding draggable is grabbed, while the arrow
 * keys on the button send a step through onMove. Nothing is reordered here: the parent has to move
 * the row.
 */
import { CdkDragHandle } from '@angular/cdk/drag-drop';
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../modules/common/language-support';
import { IonIcon } from './staff-icons';

/** Where a row is grabbed; with the arrow keys it moves without a pointer. */
@Component({
    selector: 'drag-handle',
    imports: [IonIcon],
    hostDirectives: [CdkDragHandle],
    template: `
        <button
            type="button"
            [attr.aria-label]="tr('@move') + ' ' + name"
            (keydown.arrowUp)="move($event, -1)"
            (keydown.arrowLeft)="move($event, -1)"
            (keydown.arrowRight)="move($event, 1)"
            (keydown.arrowDown)="move($event, 1)"
        >
            <ion-icon class="zb-icon" name="reorder-two-outline" aria-hidden="true" />
        </button>
    `,
    styles: `
        button {
            display: grid;
            place-items: center;
            width: 38px;
            height: 44px;
            padding: 0;
            border: 0;
            background: none;
            color: inherit;
            cursor: grab;
            touch-action: none;
        }
        .zb-icon {
            width: 26px;
            height: 26px;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DragHandle extends languageSupport {
    /** What the row holds. */
    @Input({ required: true }) name = '';
    /** By how many places the row is to move. */
    @Output() readonly onMove = new EventEmitter<number>();

    /**
     * A row at index 3 is asked to go to 2 by -1 or to 4 by 1. The ends of the list are unknown
     * here, so the parent must keep the target in range.
     */
    protected move(event: Event, places: number): void {
        // Otherwise the arrow keys would also scroll.
        event.preventDefault();
        this.onMove.emit(places);
    }
}
