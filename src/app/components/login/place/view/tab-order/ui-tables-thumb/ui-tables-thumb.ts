/*
 * Keeps the valid tables of a place sorted and turns a choice among them into a panel request for
 * the parent. News of the place's QRCODE rows rebuilds the tables and, from these, the calls that
 * are still open; the one-minute tick then only thins out the calls. A chosen table, a number that
 * was found and the bar's ticket all leave through the same output, so no panel is opened here.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { languageSupport } from '../../../../../../modules/common/language-support';
import { OneAtATime } from '../../../../../../modules/common/one-at-a-time';
import { overlayService } from '../../../../../../modules/common/overlay-service';
import { dataService } from '../../../../../../modules/data-service';
import { hasUnsent } from '../../../../../../modules/floor/table-state';
import type { AskWaiter } from '../../../../../../modules/model/ask-waiter';
import type { Place } from '../../../../../../modules/model/place';
import { type QrCode, byNumber } from '../../../../../../modules/model/qr-code';
import { PanelRequest, viewService } from '../../../../../../modules/view-service';
import { IonIcon } from '../../../../../common/staff-icons';
import { UiSoon } from '../../../../../common/ui-soon/ui-soon';
import { UiTableThumbnail } from '../../../../../model/table/ui-table-thumbnail/ui-table-thumbnail';
import { openTable, openTicket } from '../open-table';

/**
 * The dynamic import keeps the dialog out of this module's static imports: its code is fetched
 * once this function is called.
 */
const loadSearch = () =>
    import('../../../../../model/place/ui-modal-searchno/ui-modal-searchno').then(file => file.UiSearchNumberModal);

/** All tables of the venue as cards, after the bar's order and the search by number. */
@Component({
    selector: 'ui-tables-thumb',
    imports: [IonIcon, UiSoon, UiTableThumbnail],
    templateUrl: './ui-tables-thumb.html',
    styleUrl: './ui-tables-thumb.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiViewThumbTables extends languageSupport {
    @Input({ required: true }) place!: Place;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    private readonly _overlays = inject(overlayService);
    protected readonly hasUnsent = hasUnsent;
    protected tables: readonly QrCode[] = [];
    /** Calls that their tables still show. */
    private _calls: readonly AskWaiter[] = [];
    private readonly _dialogs = new OneAtATime();

    constructor() {
        super();
        this.Follow(this.view.OnTheme);
        this.Follow(inject(dataService).Clock.OnOneMinuteTick, () => this._dropOldCalls());
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('QRCODE'),
            place => this._list(place),
        );
        this.FollowHeld(
            () => this.place,
            place => place.OnCartChange,
        );
    }

    private _list({ tables }: Place): void {
        // The filter makes a new array, so sorting it leaves the place's own list in its order.
        this.tables = tables.filter(({ IsValid }) => IsValid).sort(byNumber);
        // Only tables with status AC contribute, and only calls that are open at this moment, so
        // the tick has few to look through.
        this._calls = this.tables
            .filter(({ status }) => status === 'AC')
            .flatMap(({ requests }) => requests.filter(isOpen));
    }

    /** Time alone makes a call old: no row arrives that would redraw its table. */
    private _dropOldCalls(): void {
        // The refresh has to come before the filter below, which forgets the expired calls. Each
        // one therefore refreshes its table once, not again with every minute.
        for (const call of this._calls) if (!isOpen(call)) call.qrcode?.DoRefresh('ASKWAITER');
        this._calls = this._calls.filter(isOpen);
    }

    OnSelect(table: QrCode): void {
        this.onPanel.emit(openTable(this.place, table));
    }

    BarTicket(): void {
        this.onPanel.emit(openTicket(this.place, null));
    }

    async OnNoSearch(): Promise<void> {
        const inputs = { place: this.place, target: 'tbl' } as const;
        const options = { cssClass: 'modal-searchno', backdropDismiss: false };
        const found = await this._dialogs.Do(() => this._overlays.Ask(loadSearch, inputs, options));
        // A dialog that ends without a table emits nothing; a table that was found takes the same
        // way as a tapped one.
        if (found?.qrcode) this.OnSelect(found.qrcode);
    }
}

function isOpen(call: AskWaiter): boolean {
    return call.IsValid && call.IsRecent;
}
