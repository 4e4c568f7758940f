/*
 * Lets the user tick tables for the host, without changing any table. ngOnChanges takes the start
 * choice from the tables input, OnSelect swaps Selected for a new array and marks it changed, and
 * OnCancel asks first if something was changed.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, OnChanges, Output, inject } from '@angular/core';
import { alertService } from '../../../../modules/common/alert-service';
import { backCloses } from '../../../../modules/common/back-service';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Extra } from '../../../../modules/model/extra';
import type { Place } from '../../../../modules/model/place';
import type { PlaceArea } from '../../../../modules/model/place-area';
import { type QrCode, byNumber } from '../../../../modules/model/qr-code';
import { viewService } from '../../../../modules/view-service';
import { askToLose } from '../../../common/ask-to-lose';
import { IonIcon } from '../../../common/staff-icons';
import { UiSoon } from '../../../common/ui-soon/ui-soon';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';
import { UiTableThumbnail } from '../ui-table-thumbnail/ui-table-thumbnail';

/** Chooses tables of the venue, for an area or for a supplement. Its host applies the choice. */
@Component({
    selector: 'ui-table-select',
    imports: [IonIcon, UiSoon, UiTableThumbnail, UiTitleBar],
    templateUrl: './ui-table-select.html',
    styleUrl: './ui-table-select.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTableSelect extends languageSupport implements OnChanges {
    @Input({ required: true }) place!: Place;
    @Input() extra: Extra | null = null;
    @Input() area: PlaceArea | null = null;
    @Input() tables: readonly QrCode[] = [];

    @Output() readonly onAccept = new EventEmitter<readonly QrCode[]>();
    @Output() readonly onCancel = new EventEmitter<void>();

    protected readonly view = inject(viewService);
    private readonly _alert = inject(alertService);
    protected Selected: readonly QrCode[] = [];
    /** The choice holds changes that would be lost. */
    IsChanged = false;

    constructor() {
        super();
        // Going back takes the same path as cancelling, so a changed choice isn't dropped without
        // the question.
        backCloses(
            () => true,
            () => this.OnCancel(),
        );
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('QRCODE'),
        );
    }

    /**
     * Runs when any bound input gets a new value, not just tables, and then drops the ticks made
     * so far. The host therefore has to keep its inputs steady while the user chooses; UiAreaEdit
     * holds its list in the SelectTables signal.
     */
    ngOnChanges(): void {
        this.Selected = this.tables;
        this.IsChanged = false;
    }

    protected get title(): string {
        // The supplement takes precedence if both are given, and an empty name falls back to the
        // text for a new one.
        if (this.extra) return this.extra.name || this.tr('@place_extra_newextra');
        return this.area?.name || this.tr('@place_area_newarea');
    }

    get Tables(): readonly QrCode[] {
        // filter yields a new array, so sorting it leaves the order of place.tables alone.
        return this.place.tables.filter(({ IsValid }) => IsValid).sort(byNumber);
    }

    IsChecked(table: QrCode): boolean {
        return this.Selected.includes(table);
    }

    OnSelect(table: QrCode): void {
        const others = this.Selected.filter(chosen => chosen !== table);
        // If leaving the table out made the list shorter, it was chosen before and is now removed:
        // with A and B chosen, B leaves A, and C gives A, B, C. Selected is replaced, not altered,
        // because it starts as the host's own array.
        this.Selected = others.length < this.Selected.length ? others : [...others, table];
        this.IsChanged = true;
    }

    async OnCancel(): Promise<void> {
        if (!this.IsChanged || (await askToLose(this._alert, this))) this.onCancel.emit();
    }
}
