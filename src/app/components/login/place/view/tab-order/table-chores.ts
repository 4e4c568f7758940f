/*
 * Adds tables to a place, deletes those with the highest numbers, and downloads a sheet with their
 * codes. Creating and deleting first ask for a number through _askNumber, and a cancelled dialog
 * ends the chore before anything is changed. New tables are committed through the place, deletions
 * inside one transaction. The three chores are arrow functions in fields, so `this` survives when
 * one is passed on as a value, as TabOrder.Ask expects.
 */
import { Injectable, inject } from '@angular/core';
import { AlertInput, alertService } from '../../../../../modules/common/alert-service';
import { languageService } from '../../../../../modules/common/language-service';
import { toastService } from '../../../../../modules/common/toast-service';
import { dataService } from '../../../../../modules/data-service';
import { ServiceRequests } from '../../../../../modules/data/service-requests';
import type { Place } from '../../../../../modules/model/place';
import { QrCode, byNumber } from '../../../../../modules/model/qr-code';
import { toldDownload } from '../../../../common/told-download';

/**
 * Limits a single round of creating, not the number of tables a place may have.
 */
const MOST_AT_ONCE = 25;
const SHEET = 'place/qrcodes.php';
/**
 * Used for both the wait message and the limit of the request, so that the two stay in step.
 */
const SHEET_MS = 60_000;

/** What the owner does with the tables of the venue as a whole. */
@Injectable()
export class TableChores {
    private readonly _alert = inject(alertService);
    private readonly _data = inject(dataService);
    private readonly _lang = inject(languageService);
    private readonly _requests = inject(ServiceRequests);
    private readonly _toast = inject(toastService);
    private readonly _download = toldDownload();

    /** The server gives new tables their final numbers, and their codes. */
    readonly Create = async (place: Place): Promise<void> => {
        const count = await this._askNumber('create', MOST_AT_ONCE);
        if (!count) return;
        // Read once before the loop, so the numbering doesn't depend on what adding a table does
        // to it: first 4 and count 2 give 4 and 5. A fraction counts as a whole table, as 2.5 runs
        // the loop for 0, 1 and 2.
        const first = place.nextTableNo;
        for (let at = 0; at < count; at++) {
            const table = new QrCode(null, this._data);
            Object.assign(table, { place, number: String(first + at), status: 'PA' });
            place.AddTable(table);
        }
        // One commit on the place after the loop, when all new tables have been added to it.
        await place.DoCommit();
    };

    /** The tables with the highest numbers go, with what is drawn of them. */
    readonly Delete = async (place: Place): Promise<void> => {
        // A function, because the tables may change while a dialog is open. The filter makes a new
        // array, so sorting it leaves place.tables in its own order.
        const valid = () => place.tables.filter(({ IsValid }) => IsValid).sort(byNumber);
        const label = this._lang.tr('@place_tables_delete_confirm');
        const count = await this._askNumber('delete', valid().length, { type: 'checkbox', name: 'confirm', label });
        if (!count) return;
        // Rounding up matters: 0.5 passes the check of the dialog, and slice(-0.5) would count as
        // slice(0) and return all tables. With ceil it is the last one.
        const leaving = () => valid().slice(-Math.ceil(count));
        const busy = leaving().filter(({ IsBusy }) => IsBusy);
        if (busy.length && !(await this._confirmBusy(busy))) return;
        await this._data.InTransaction(transaction => {
            // The list is worked out once before the first status changes, so marking a table as
            // deleted can't shift which others are in it. The reversal starts with the highest
            // number.
            for (const table of leaving().reverse()) {
                // The drawing is marked before its table is sent, and gets no SendCommit of its
                // own.
                if (table.draw) table.draw.status = 'DE';
                table.status = 'DE';
                transaction.SendCommit(table);
            }
        });
    };

    /** A sheet with the codes of all tables, to be cut out. */
    readonly PrintQRcodes = async (place: Place): Promise<void> => {
        console.log('[QRCODES] generating stickers..');
        this._toast.ShowWait('@loading_wait', SHEET_MS);
        const params = { place: place.objid! };
        const unreached = '@login_connection_error';
        const answer = await this._requests.AskOrTell(SHEET, { params, limit: SHEET_MS, unreached });
        this._toast.HideWait();
        if (answer) await this._download(String(answer['pdfurl']), `${place.name} - QR.pdf`, 'application/pdf');
    };

    /** Who looks at the tables alone would no longer see what these owe. */
    private _confirmBusy(tables: readonly QrCode[]): Promise<boolean> {
        const numbers = tables.map(({ number }) => number).join(', ');
        const message = this._lang.tr('@place_tables_delete_open_message', [numbers]);
        return this._alert.Ask(this._lang.tr('@place_tables_delete_open_title'), message);
    }

    /** A number from 1 to `most`; nothing when the person changes their mind. */
    private _askNumber(chore: 'create' | 'delete', most: number, confirm?: AlertInput): Promise<number | null> {
        const tr = (key: string, values: readonly number[] = []) =>
            this._lang.tr(`@place_tables_${chore}_${key}`, values);
        const options = {
            header: tr('title'),
            message: tr('message'),
            inputs: [
                { type: 'number', name: 'numtables', placeholder: tr('ph', [most]) },
                ...(confirm ? [confirm] : []),
            ],
            backdropDismiss: false,
        };
        return this._alert.Choose(options, [
            {
                text: this._lang.tr('@continue'),
                // Empty input becomes 0 and other text NaN, and both fail. For creating, 25 passes
                // and 26 doesn't; with no tables to delete, most is 0 and no number passes. The
                // checkbox counts only if one was asked for.
                check: ({ numtables, confirm: isSure }) =>
                    Number(numtables) > 0 && Number(numtables) <= most && (!confirm || isSure),
                answer: ({ numtables }) => Number(numtables),
            },
            { text: this._lang.tr('@cancel'), answer: () => null },
        ]);
    }
}
