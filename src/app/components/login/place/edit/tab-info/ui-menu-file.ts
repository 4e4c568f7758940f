/*
 * Keeps the venue's menu file in a form control it is handed, and separately prints a menu drawn
 * from the template. Choosing and removing a file both go through one setter, which changes the
 * control and marks it dirty; nothing is sent to the server here. Printing never reads that
 * control.
 */
import { ChangeDetectionStrategy, Component, Input, inject, viewChild } from '@angular/core';
import type { FormControl } from '@angular/forms';
import { languageSupport } from '../../../../../modules/common/language-support';
import { toastService } from '../../../../../modules/common/toast-service';
import type { Place } from '../../../../../modules/model/place';
import { printService } from '../../../../../modules/print-service';
import { IonIcon } from '../../../../common/staff-icons';
import { toldDownload } from '../../../../common/told-download';
import { PlaceMenu } from '../../../../model/place/ui-place-menu/ui-place-menu';
import { UiPrintHost } from '../../../../reports/common/ui-print-host/ui-print-host';
import { VenueFile, chosenFile } from './venue-file';

const PDF = 'application/pdf';

/** The menu that guests can open as a page to print. */
@Component({
    selector: 'ui-menu-file',
    imports: [IonIcon, PlaceMenu, UiPrintHost],
    templateUrl: './ui-menu-file.html',
    styleUrl: './file-row.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiMenuFile extends languageSupport {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) control!: FormControl<VenueFile | null>;

    private readonly _paper = viewChild.required(UiPrintHost);
    private readonly _print = inject(printService);
    private readonly _toast = inject(toastService);
    private readonly _download = toldDownload();

    constructor() {
        super();
        // Inputs are not set yet while the constructor runs, so the control is passed as a
        // function to be read later.
        this.FollowHeld(
            () => this.control,
            control => control.events,
        );
    }

    async OnPdfMenuUpload(event: Event): Promise<void> {
        // A string is the reason for a refusal: over 10 MiB, or no '%PDF-' anywhere in the bytes.
        // Null means that nothing was chosen or reading failed, and the control then keeps its old
        // value.
        const file = await chosenFile(event, '%PDF-');
        if (typeof file === 'string') this._toast.ShowAlert('danger', this.tr(file));
        else if (file) this._set(file);
    }

    async OnPdfMenuView(): Promise<void> {
        // The control must hold a file here, as destructuring null would throw.
        const { url, base64 } = this.control.value!;
        // A file that was just chosen has a null url, so it is opened from its own bytes as a data
        // URL.
        await this._download(url || `data:${PDF};base64,${base64}`, `${this.place.name} -  menu.pdf`, PDF);
    }

    OnPdfMenuDelete(): void {
        this._set(null);
    }

    /** Drawn anew each time, with the prices of the moment. */
    async OnPrintPdfMenu(): Promise<void> {
        const page = await this._paper().Print();
        await this._print.PrintReport(this.place.name ?? '', page, 'assets/styles/menu-print.css');
    }

    private _set(file: VenueFile | null): void {
        this.control.setValue(file);
        // setValue alone would leave the control pristine.
        this.control.markAsDirty();
    }
}
