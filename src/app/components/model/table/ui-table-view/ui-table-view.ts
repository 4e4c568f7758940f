/*
 * Shows one table, either as a work sheet for waiting guests or as a form for its prefix and area.
 * RequestDone confirms the money, settles the requests in a transaction and then opens the invoice
 * or checks whether the sheet can close. The form side is filled by _Fill and written by _Save,
 * which also finds a place on the plan when the area changes. _refresh and _closeWhenDone tie both
 * sides together through _called.
 */
import { ChangeDetectionStrategy, Component, Input, inject, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { merge } from 'rxjs';
import { dataService } from '../../../../modules/data-service';
import { planOf } from '../../../../modules/floor/floor-plan';
import { drawingOf } from '../../../../modules/floor/new-item';
import { standIn } from '../../../../modules/floor/stand-in';
import { DrawItem } from '../../../../modules/model/draw-item';
import type { PlaceArea } from '../../../../modules/model/place-area';
import type { QrCode } from '../../../../modules/model/qr-code';
import { Settled, ShownRequest, briefOf, settle } from '../../../../modules/model/orders/table-requests';
import type { Ticket } from '../../../../modules/model/ticket';
import type { PanelRequest } from '../../../../modules/view-service';
import { PanelForm } from '../../../common/panel-form';
import { toldDownload } from '../../../common/told-download';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import { PickerOption, PickerValue } from '../../../common/ui-picker/picker-option';
import { UiPicker } from '../../../common/ui-picker/ui-picker';
import { validAreas } from '../area-avatar';
import { ticketPaying } from '../../ticket/ticket-paying';
import { UiTicketView } from '../../ticket/ui-ticket-view/ui-ticket-view';
import { keepAreas } from '../keep-areas';
import { UiTableCalls } from './ui-table-calls';

/** One table: what its guests ask for, and otherwise its QR code and where it stands. */
@Component({
    selector: 'ui-table-view',
    imports: [ReactiveFormsModule, UiImage, UiInput, UiPanelBar, UiPicker, UiTableCalls, UiTicketView],
    templateUrl: './ui-table-view.html',
    styleUrl: './ui-table-view.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiQrCodeView extends PanelForm {
    @Input({ required: true }) table!: QrCode;

    protected readonly _form = new FormGroup({
        prefix: new FormControl<string | null>(null),
        area: new FormControl<PickerValue | null>(null),
    });
    /** The ticket that lies over the panel. */
    protected readonly ticket = signal<Ticket | null>(null);
    private readonly _data = inject(dataService);
    private readonly _paying = inject(ticketPaying);
    private readonly _download = toldDownload();
    private readonly _mayMove = keepAreas();
    /** Somebody waited at the table when it was last looked at. */
    private _called = false;
    /**
     * The table that the form and _called belong to; _refresh compares with it to tell an update
     * from a switch.
     */
    private _shown: QrCode | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.table,
            table => merge(table.OnRefresh, this.place.OnTargetRefresh('QRCODE')),
            table => this._refresh(table),
        );
    }

    /** The work sheet stays as long as something of it is open. */
    get Attention(): boolean {
        // _called keeps its old value while a booking runs or a ticket is open, so this stays true
        // in between even if nobody waits any more.
        return this._called || this.table.Attention;
    }

    get IsOwner(): boolean {
        return this.place.IsOwner(this.user);
    }

    // What guests ask for

    /** Answers what was on the screen, once the person has confirmed the money. */
    async RequestDone(shown: readonly ShownRequest[]): Promise<void> {
        // The result is empty if the money was not confirmed; then nothing opens and nothing
        // closes.
        const settled = await this._saves.Do(() => this._settle(shown));
        // With an invoice the closing waits until the ticket is put away, when SelectTicket(null)
        // does the check.
        if (settled?.invoice) this.SelectTicket(settled.invoice);
        else if (settled) this._closeWhenDone();
        for (const ticket of settled?.missed ?? []) await this._paying.TellMissed(ticket);
    }

    private async _settle(shown: readonly ShownRequest[]): Promise<Settled | null> {
        if (!(await this._confirm(shown))) return null;
        let settled!: Settled;
        const isSent = await this._data.InTransaction(transaction => {
            settled = settle(shown);
            for (const object of settled.changed) transaction.SendCommit(object);
        });
        // settle has already changed the objects in memory, so a failed send has to take this
        // back.
        if (!isSent) settled.Undo();
        return settled;
    }

    private async _confirm(shown: readonly ShownRequest[]): Promise<boolean> {
        const { amount, torefund } = briefOf(shown);
        // Requests that come to no money are settled without a question.
        if (!amount) return true;
        const message = torefund ? '@place_table_request_confirm_refund' : '@place_table_request_confirm_income';
        const sum = [amount.toFixed(2), this.tr('@currency')];
        return this._alert.Ask(this.tr('@place_table_request_confirm'), this.tr(message, sum));
    }

    OnNewRequest(): void {
        this.onPanel.emit({ main: 'cart', scnd: null, args: { ticket: this.place.CreateTicket(this.table) } });
    }

    /** Without one the panel is there again, unless nobody waits any more. */
    SelectTicket(ticket: Ticket | null): void {
        // The ticket is set first, since _closeWhenDone returns early while one is open.
        this.ticket.set(ticket);
        if (!ticket) this._closeWhenDone();
    }

    /** The ticket may ask for the panel of its table, which is this one. */
    OnPanel(request: PanelRequest): void {
        // Otherwise the ticket would still cover the panel if the request leads back to this same
        // table.
        this.ticket.set(null);
        this.onPanel.emit(request);
    }

    // The table itself

    get PlaceAreas(): PickerOption[] {
        const areas = validAreas(this.place.areas).map(area => ({ value: area, text: area.name ?? '' }));
        // The entry for no area has to stay first: _Fill falls back to it.
        return [{ value: null, text: this.tr('@place_table_display_noarea') }, ...areas];
    }

    protected _Fill(): void {
        const { prefix, area } = this.table;
        // PlaceAreas builds new options on each call, so the match goes by the area they hold. An
        // area that isn't on offer falls back to the first entry.
        const chosen = this.PlaceAreas.find(({ value }) => value === area) ?? this.PlaceAreas[0];
        this._form.setValue({ prefix, area: chosen });
    }

    async OnAccept(): Promise<void> {
        if (await this.Save()) this.ClosePanel();
    }

    protected async _Save(): Promise<boolean> {
        const { table } = this;
        const { prefix, area: chosen } = this._form.getRawValue();
        const area = (chosen?.value ?? null) as PlaceArea | null;
        // Asked before the table is touched, so a refusal leaves it as it was.
        if (!(await this._mayMove([table], area))) return false;
        const drawing = drawingOf(table);
        // A place on the plan is sought when the table moves to another area or has no drawing
        // yet; choosing no area leaves the old drawing alone.
        if (area && (!drawing || table.area !== area)) {
            // Gathered while the table still has its former area, so a table that moves isn't
            // counted among the others.
            const others = planOf(area).tables.map(({ draw }) => draw);
            const drawn = standIn(area, others, drawing ?? new DrawItem(null, this._data));
            if (!drawing) table.draw = drawn;
        }
        // Blanks alone count as no prefix and are stored as null.
        table.prefix = prefix?.trim() || null;
        if (table.area !== area) table.area = area;
        return table.DoCommit();
    }

    OnDownload(): Promise<void> {
        const { number, qrcode } = this.table;
        return this._download(qrcode, `${this.place.name} - ${number} - qrcode.png`, 'image/png');
    }

    private _refresh(table: QrCode): void {
        if (table === this._shown) this.Refill();
        else {
            this._shown = table;
            // A new table starts as not called, so the check below can't close the panel because
            // of guests at the one before.
            this._called = false;
            this.ticket.set(null);
            this.Reset();
        }
        this._closeWhenDone();
    }

    /** Closes the work sheet when nobody waits any more, but not while money is being booked or a ticket is read. */
    private _closeWhenDone(): void {
        // _called isn't updated on this way out, so the change from waiting to not waiting is
        // still noticed by the next call.
        if (this.busy() || this.ticket()) return;
        const wasCalled = this._called;
        this._called = this.table.Attention;
        // Going from true to false closes the panel; from false to false it stays open, so a table
        // where nobody waits can be edited.
        if (wasCalled && !this._called) this.ClosePanel();
    }
}
