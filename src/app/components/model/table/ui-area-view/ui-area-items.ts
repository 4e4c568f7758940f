/*
 * Shows the loose items of an area draft, ordered by type, and adds new ones of a chosen type. The
 * draft holds the items; the component itself keeps just the flag for choosing, and works out the
 * list and the counts from the draft on demand.
 */
import { ChangeDetectionStrategy, Component, Input, signal } from '@angular/core';
import { compareTexts } from '../../../../modules/common/compare-texts';
import { languageSupport } from '../../../../modules/common/language-support';
import type { AreaDraft } from '../../../../modules/floor/area-draft';
import { ITEM_TYPES, ItemType, itemPhoto } from '../../../../modules/floor/floor-items';
import type { DrawItem } from '../../../../modules/model/draw-item';
import { IonIcon } from '../../../common/staff-icons';
import { UiDrawRow } from './ui-draw-row';

/** Everything in the area beside its tables and walls. */
@Component({
    selector: 'ui-area-items',
    imports: [IonIcon, UiDrawRow],
    templateUrl: './ui-area-items.html',
    styleUrl: './ui-area-section.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAreaItems extends languageSupport {
    @Input({ required: true }) draft!: AreaDraft;
    @Input() isOwner = false;

    protected readonly choosing = signal(false);
    protected readonly ItemTypes = ITEM_TYPES;
    protected readonly ItemPhoto = itemPhoto;

    constructor() {
        super();
        // Items are added inside the same draft object, so the input reference stays equal and an
        // OnPush view needs the draft's own signal.
        this.FollowHeld(
            () => this.draft,
            draft => draft.OnChanged,
        );
    }

    get AreaItems(): readonly DrawItem[] {
        // Sorting works in place, so it is done on a copy and the draft keeps its own order.
        return [...this.draft.items].sort((one, other) => compareTexts(one.type, other.type));
    }

    ItemSize(type: ItemType): number {
        return this.draft.items.filter(item => item.type === type).length;
    }

    OnAddItem(type: ItemType): void {
        this.choosing.set(false);
        this.draft.AddItem(type);
    }
}
