/*
 * Folds one drawing open and shut, with the editor inside for an owner. It listens to the draft's
 * OnPicked and reacts to its own drawing: the row scrolls into view and carries the picked class
 * for a short time. A delete request from the editor is passed on unchanged.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    Output,
    inject,
    signal,
} from '@angular/core';
import { filter, tap } from 'rxjs';
import { languageSupport } from '../../../../modules/common/language-support';
import type { AreaDraft } from '../../../../modules/floor/area-draft';
import type { DrawItem } from '../../../../modules/model/draw-item';
import { IonIcon } from '../../../common/staff-icons';
import { UiDrawEdit } from './ui-draw-edit';

const FLASH_MS = 300;

/** One thing of the room in the editor's lists: a tap unfolds what can be changed about it. */
@Component({
    selector: 'ui-draw-row',
    imports: [IonIcon, UiDrawEdit],
    template: `
        <button type="button" class="zb-row" [attr.aria-expanded]="open()" (click)="open.set(!open())">
            <ng-content />
            @if (open()) {
                <ion-icon class="zb-icon" name="chevron-down-outline" aria-hidden="true" />
            }
        </button>
        @if (open() && isOwner) {
            <ui-draw-edit [draft]="draft" [draw]="draw" (onDelete)="onDelete.emit($event)" />
        }
    `,
    styleUrl: './ui-draw-row.css',
    host: { '[class.open]': 'open()', '[class.picked]': 'picked()' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiDrawRow extends languageSupport {
    @Input({ required: true }) draft!: AreaDraft;
    @Input({ required: true }) draw!: DrawItem;
    @Input() isOwner = false;

    @Output() readonly onDelete = new EventEmitter<DrawItem>();

    protected readonly open = signal(false);
    protected readonly picked = signal(false);
    private readonly _element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    constructor() {
        super();
        // Rows that share a draft hear the same picks; the filter compares object identity at the
        // moment of the pick, with the drawing the row then holds.
        this.FollowHeld(
            () => this.draft,
            draft =>
                draft.OnPicked.pipe(
                    filter(item => item === this.draw),
                    tap(() => this._show()),
                ),
        );
    }

    /** The thing was caught on the plan: its row comes into view and lights up. */
    private _show(): void {
        // 'nearest' scrolls just as far as needed and leaves a row that is fully visible where it
        // is.
        this._element.scrollIntoView({ block: 'nearest' });
        // A pick marks the row but doesn't unfold it: open stays as it was.
        this.picked.set(true);
        this.Later(FLASH_MS, () => this.picked.set(false));
    }
}
