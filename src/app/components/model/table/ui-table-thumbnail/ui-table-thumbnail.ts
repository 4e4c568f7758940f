import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { dataService } from '../../../../modules/data-service';
import { TableState, tableState } from '../../../../modules/floor/table-state';
import type { QrCode } from '../../../../modules/model/qr-code';
import { IonIcon } from '../../../common/staff-icons';
import { tableLabel } from '../table-name';
import { TABLE_LOOKS } from '../table-looks';

/** One table as a card: its number, what it needs, and whether a guest is connected. */
@Component({
    selector: 'ui-table-thumbnail',
    imports: [IonIcon],
    templateUrl: './ui-table-thumbnail.html',
    styleUrl: './ui-table-thumbnail.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTableThumbnail extends languageSupport {
    @Input() table: QrCode | null = null;
    /** A card of the room, one to choose among others, or the one that looks a table up by its number. */
    @Input() target: 'view' | 'select' | 'tblno' = 'view';
    @Input() checked = false;
    /** An order was begun here and is still to be sent. */
    @Input() unsent = false;

    @Output() readonly onClick = new EventEmitter<QrCode | null>();

    constructor() {
        super();
        this.FollowHeld(
            () => this.table,
            table => table.OnRefresh,
        );
        // Guests come and go without a word.
        this.Follow(inject(dataService).Clock.OnTenSecondTick);
    }

    get Status(): TableState {
        return tableState(this.table!);
    }

    protected lookOf(state: TableState): { readonly state: string; readonly icon: string } {
        if (this.target !== 'select') return TABLE_LOOKS[state];
        return this.checked ? { state: 'busy', icon: 'checkmark-circle' } : TABLE_LOOKS.free;
    }

    protected get label(): string {
        return tableLabel(this, this.table!);
    }

    /** Whether orders at this table come with a supplement, at one time or another. */
    get HasExtras(): boolean {
        const { table } = this;
        const extras = table?.place?.extras ?? [];
        return extras.some(extra => extra.IsValid && extra.tables.some(link => link.IsValid && link.qrcode === table));
    }

    OnSelect(): void {
        this.onClick.emit(this.table);
    }
}
