/*
 * Edits the settings of this device together with the print service and printers of the venue, and
 * writes them in one go. PlaceForm holds all settings including the list of printer entries, while
 * DeviceForm holds the one printer whose form is open. Accepting that printer only replaces its
 * entry in the list; the records change in _Save, which compares the list with _printers, the
 * state at the last fill. Refreshes of the venue or its print service ask for a new fill. An open
 * printer form counts as a change of its own.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject, signal } from '@angular/core';
import { AbstractControl, ReactiveFormsModule, ValidationErrors, Validators } from '@angular/forms';
import { merge } from 'rxjs';
import { AppConstants } from '../../../../../app-constants';
import { platformService } from '../../../../../modules/common/platform-service';
import { toastService } from '../../../../../modules/common/toast-service';
import { dataService } from '../../../../../modules/data-service';
import type { Place } from '../../../../../modules/model/place';
import { PrintDevice } from '../../../../../modules/model/print-device';
import type { PrintProduct } from '../../../../../modules/model/print-product';
import type { User } from '../../../../../modules/model/user';
import { printService } from '../../../../../modules/print-service';
import { checkAvailable } from '../../../../common/account-checks';
import { EditForm } from '../../../../common/edit-form';
import { IonIcon } from '../../../../common/staff-icons';
import { UiImage } from '../../../../common/ui-image/ui-image';
import { UiInput } from '../../../../common/ui-input/ui-input';
import { UiPanelBar } from '../../../../common/ui-panel-bar/ui-panel-bar';
import type { ProductLink } from '../../../../model/place/ui-product-select/picked-products';
import { UiProductSelect } from '../../../../model/place/ui-product-select/ui-product-select';
import { ViewMode, deviceForm, deviceValues, printersOf, writeDevice, writePrinting } from './device-form';
import { NEW_PRINTER, PrinterEntry, fillPrinterForm, printerForm, readPrinterForm } from './printer-form';
import { UiPrinterEdit } from './ui-printer-edit';
import { UiPrinterThumbnail } from './ui-printer-thumbnail';
import { UiServiceState } from './ui-service-state';

/**
 * An identifier with this value counts as known, so checkAvailableService does not ask the server
 * about it.
 */
const OLD_SERVICE = '__old__';

/** How this device works in the venue, and what the venue prints on. */
@Component({
    selector: 'ui-tab-device',
    imports: [
        IonIcon,
        NgTemplateOutlet,
        ReactiveFormsModule,
        UiImage,
        UiInput,
        UiPanelBar,
        UiPrinterEdit,
        UiPrinterThumbnail,
        UiProductSelect,
        UiServiceState,
    ],
    templateUrl: './tab-device.html',
    styleUrls: ['../settings-page.css', './tab-device.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabDevice extends EditForm {
    @Input({ required: true }) user!: User;
    @Input({ required: true }) place!: Place;
    /** The person is done, with or without changes. */
    @Output('onClose') readonly closed = new EventEmitter<void>();

    private readonly _data = inject(dataService);
    private readonly _print = inject(printService);
    private readonly _toast = inject(toastService);
    protected readonly platform = inject(platformService);

    readonly PlaceForm = deviceForm();
    /**
     * This form is not part of PlaceForm, so typing in it leaves PlaceForm pristine until the
     * printer is accepted.
     */
    readonly DeviceForm = printerForm();
    protected readonly _form = this.PlaceForm;
    protected readonly controls = this.PlaceForm.controls;
    /** The printer whose form is open. */
    readonly EditDevice = signal<PrinterEntry | null>(null);
    /** What the product picker works on. */
    protected readonly SelectProducts = signal<{ print: PrintDevice; products: ProductLink[] } | null>(null);
    /** The printers as they were when the form was filled. */
    private _printers: readonly PrinterEntry[] = [];
    /** The theme before it was tried out here. */
    private _theme: string | null = null;

    constructor() {
        super();
        this._JoinVote();
        // Angular sets the inputs after the constructor, so place is given as a function that
        // reads it later.
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('PLACE'),
            () => this.Refill(),
        );
        this.FollowHeld(
            () => this.place.printsvc,
            service => service.OnRefresh,
            () => this.Refill(),
        );
        const { OnKiosk, OnTheme } = this.view;
        this.Follow(merge(OnKiosk, OnTheme, this._data.Clock.OnTenSecondTick, this._form.events));
    }

    /**
     * PlaceForm knows nothing of a printer that is being edited. Without the second part its input
     * could be lost without a question.
     */
    override get IsChanged(): boolean {
        return super.IsChanged || this.EditDevice() !== null;
    }

    /**
     * The list in the form and _printers start out as the same entries. Later an entry that is
     * missing from _printers is one that was added or changed. Everything that was being edited is
     * dropped here, including an open printer form and the product picker.
     */
    protected _Fill(): void {
        this._printers = printersOf(this.place);
        const values = deviceValues(this.place, this._data.device, this._shown);
        this.PlaceForm.reset({ ...values, printers: this._printers });
        this.EditDevice.set(null);
        this.SelectProducts.set(null);
        // A theme that was only tried out is put back. After a save _theme is null, so the chosen
        // one stays.
        if (this._theme) this.view.Theme = this._theme;
        this._theme = null;
        const { optionVirtualKeyboard } = this.controls;
        if (this.view.Mobile) {
            optionVirtualKeyboard.setValue(false);
            optionVirtualKeyboard.disable();
        } else optionVirtualKeyboard.enable();
        // Validators and the disabled state do not follow from reset, so both calls have to come
        // after the new values are in.
        this.OnPrintService();
        this.OnLogger();
    }

    private get _shown(): ViewMode {
        return this.view.Mobile ? 'mobile' : 'desktop';
    }

    OnChangeTheme(): void {
        const { optionViewTheme } = this.controls;
        // Only the first theme is remembered: going from light to dark and back to light still
        // leaves light as the one to restore.
        this._theme ??= this.view.Theme;
        this.view.Theme = optionViewTheme.value === 'light' ? 'dark' : 'light';
        optionViewTheme.setValue(this.view.Theme);
        // Setting a value from code does not make a control dirty, and without that the change
        // could not be saved.
        optionViewTheme.markAsDirty();
    }

    /** A campaign that nobody asks for needs no name. */
    OnLogger(): void {
        // A disabled control is left out of the validity of PlaceForm, so a bad name cannot block
        // saving while the logger is off.
        const { optionLoggerEnable, optionLoggerCampaign } = this.controls;
        if (optionLoggerEnable.value) optionLoggerCampaign.enable();
        else optionLoggerCampaign.disable();
    }

    // The print service

    /** Only a service that is used needs its identifier. */
    OnPrintService(): void {
        const { optionPrintService, serviceid } = this.controls;
        serviceid.setValidators(optionPrintService.value ? Validators.required : null);
        serviceid.setAsyncValidators(optionPrintService.value ? control => this.checkAvailableService(control) : null);
        // Changed validators take effect only at the next check. Without this call an old error
        // would keep the form invalid after the service was switched off.
        serviceid.updateValueAndValidity();
    }

    /** The server refuses a taken identifier by itself: this only tells it early. */
    async checkAvailableService({ value }: AbstractControl): Promise<ValidationErrors | null> {
        const isKnown = !value || value === OLD_SERVICE || value === this.place.printsvc?.id;
        // Offline there is nobody to ask, so the identifier passes here.
        if (isKnown || !this.view.IsOnline) return null;
        // While the answer is awaited the control is pending and PlaceForm is not valid, so saving
        // waits for it.
        return checkAvailable(this._print.Available(this.place.objid!, value));
    }

    OnDownloadService(): void {
        const link = document.createElement('a');
        link.href = `${AppConstants.baseURL}printer/local/local.py`;
        link.download = 'local.py';
        link.click();
    }

    // Printers

    OnAddPrinterDevice(): void {
        // NEW_PRINTER itself is not in the list, which is how OnAcceptPrinterDevice knows to
        // append.
        this.OnSetPrinterDevice(NEW_PRINTER);
    }

    OnSetPrinterDevice(entry: PrinterEntry): void {
        fillPrinterForm(this.DeviceForm, entry.values);
        this.MarkUnchanged(this.DeviceForm);
        this.EditDevice.set(entry);
    }

    OnAcceptPrinterDevice(): void {
        // A printer form has to be open when this is called.
        const edited = this.EditDevice()!;
        // A new entry is made and the old one left alone, because _printers still needs the old
        // values to tell what was changed. The record goes along, so that the save can match the
        // two.
        const entry = { printer: edited.printer, values: readPrinterForm(this.DeviceForm) };
        const entries = this.controls.printers.value;
        const isListed = entries.includes(edited);
        // Editing B in [A, B] gives [A, B'] and keeps the order; a new printer goes to the end.
        this._SetPrinters(isListed ? entries.map(other => (other === edited ? entry : other)) : [...entries, entry]);
        this.OnCancelPrinterDevice();
    }

    OnCancelPrinterDevice(): void {
        this.EditDevice.set(null);
        // Records may have been refreshed while the form was open, so filling is tried again now.
        this.Refill();
    }

    /**
     * Takes the printer off the list only. Its record gets its status when the settings are saved,
     * so cancelling brings it back.
     */
    async OnDelPrinterDevice(entry: PrinterEntry): Promise<void> {
        const name = entry.values.name || this.tr('@place_device_printer_noname');
        const message = this.tr('@place_printer_delete_message', [name]);
        if (!(await this._alert.Ask(this.tr('@place_printer_delete_confirm'), message))) return;
        // The list may have been filled anew while the question stood there.
        const isGone = (other: PrinterEntry) => other === entry || (entry.printer && other.printer === entry.printer);
        // Entries of new printers all have null as their record. They are matched by the entry
        // alone, or removing one would remove them all.
        this._SetPrinters(this.controls.printers.value.filter(other => !isGone(other)));
    }

    /** The picker empties and fills the list that it is given. */
    OnShowProducts(): void {
        const { name, products } = this.DeviceForm.getRawValue();
        const print = new PrintDevice(null, this._data, { volatile: true });
        print.name = name;
        // The copy keeps the picker away from the list that the entry shares with the form. For a
        // new printer that would be the list in NEW_PRINTER, from which the next one starts.
        this.SelectProducts.set({ print, products: [...products] });
    }

    /**
     * The choice goes into the open printer form and reaches the list of printers only when that
     * form is accepted.
     */
    OnAddProducts(products: ProductLink[]): void {
        this.DeviceForm.controls.products.setValue(products as PrintProduct[]);
        this.DeviceForm.markAsDirty();
        this.OnHideProducts();
    }

    OnHideProducts(): void {
        this.SelectProducts.set(null);
    }

    private _SetPrinters(entries: readonly PrinterEntry[]): void {
        this.controls.printers.setValue(entries);
        this.controls.printers.markAsDirty();
    }

    // Saving and leaving

    get CanAcceptChanges(): boolean {
        // Switched off, the print service shows no printer whose form could be ended.
        const isEditing = this.controls.optionPrintService.value && this.EditDevice();
        return this.PlaceForm.dirty && this.PlaceForm.valid && !isEditing;
    }

    async AcceptChanges(): Promise<void> {
        // The layout switches by itself as soon as the option is written.
        const restarts = this.controls.optionForceDevice.value !== this._shown;
        if (restarts) this._toast.ShowWait();
        await this.Save();
        if (restarts) location.reload();
    }

    protected _Save(): Promise<boolean> {
        const isZoomed = this.controls.optionZoomLevel.dirty;
        // The tried theme is now the chosen one, so the next fill must not put the old one back.
        this._theme = null;
        writeDevice(this.place, this._data.device, this.PlaceForm);
        // _printers must still be the state from the last fill here, since added, changed and
        // removed printers are found by comparing with it.
        writePrinting(this.place, this.PlaceForm, this._printers);
        this.EditDevice.set(null);
        // From now on the printers that were new are known, or the next save would create them again.
        this._printers = printersOf(this.place);
        // This happens before the commit, so it also holds when the commit is refused: the entries
        // now carry their records, and a second save finds nothing left to create.
        this.controls.printers.setValue(this._printers);
        // The new size applies on the next turn, and what is laid out by size has to be measured after that.
        if (isZoomed) this.Later(0, () => window.dispatchEvent(new Event('resize')));
        return this.place.DoCommit(true);
    }

    override MayClose(): Promise<boolean> {
        if (this.IsChanged) console.log('[TAB DEVICE] confirm changes lost');
        return super.MayClose();
    }

    /** The cross and the cancel button. */
    async CancelChanges(): Promise<void> {
        if (await this.MayClose()) this.closed.emit();
    }
}
