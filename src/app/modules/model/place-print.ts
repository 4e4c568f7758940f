import type { ServiceStatus } from '@wire/statuses';
import { firstValueFrom } from 'rxjs';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { PrintDevice, PrinterType } from './print-device';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

const CHECK = 'printer/client/check.php';
const CHECK_MS = 30_000;

/** A printer of a print service of the old version, which knows its two by fixed names. */
export interface OldPrinter {
    readonly name: null;
    readonly device: string;
    readonly type: PrinterType;
    readonly updates: true;
}

const OLD_PRINTERS: readonly OldPrinter[] = [
    { name: null, device: '__old_BAR', type: 'BAR', updates: true },
    { name: null, device: '__old_KIT', type: 'KIT', updates: true },
];

export interface PlacePrintData {
    place: Place | null;
    /** The identifier that the service shows; "__old__" is a service of the old version. */
    id: string | null;
    status: ServiceStatus | null;
    readonly ping: Date | null;
    readonly version: string | null;
    readonly printers: readonly PrintDevice[];
}

export class PlacePrintData extends DataObject {
    static {
        describe(this, 'RASPPI', { owns: ['printers'] });
    }

    AddPrinter(printer: PrintDevice): void {
        this.AddChild('printers', printer);
    }

    DelPrinter(printer: PrintDevice): void {
        this.DelChild('printers', printer);
    }
}

/** The small computer at the venue that its printers hang on. */
export class PlacePrint extends PlacePrintData {
    private _checked = 0;
    private _reachable: boolean | null = null;
    private _unknown: readonly string[] = [];

    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('RASPPI', objid, data, options);
    }

    override get version(): string | null {
        const version = this.Record.version as string | null;
        return version === '0.0.0.0' ? null : version;
    }

    /** A row of the print service redraws what shows the service, not the whole venue. */
    override UpRefresh(): void {}

    get IsOnline(): boolean {
        return this.status === 'ONLINE';
    }

    get IsOldVersion(): boolean {
        return this.id === '__old__';
    }

    /** The printers that pages may go to. */
    get ActivePrinters(): readonly (PrintDevice | OldPrinter)[] {
        return this.IsOldVersion ? OLD_PRINTERS : this.printers.filter(printer => !printer.IsDeleted);
    }

    /** Where the reports of the till and the invoices of accounts go, and whose drawer the menus open. */
    get MainPrinter(): PrintDevice | OldPrinter | null {
        return this.ActivePrinters.find(({ type }) => type === 'BAR') ?? null;
    }

    /** Whether nobody knows yet if the service can be reached. Reading it asks from time to time. */
    get CheckOnline(): boolean {
        if (this._checked + CHECK_MS < Date.now()) {
            this._checked = Date.now();
            void this._CheckOnline();
        }
        return this._reachable === null;
    }

    get IsActive(): boolean {
        return this.IsOnline && !this.CheckOnline && this._reachable === true;
    }

    /** Whether the service has said that it has no printer of this name. */
    Lacks(device: string | null): boolean {
        return device !== null && this._unknown.includes(device);
    }

    /** Forgets the last answer; the next one comes in its time. */
    ForceCheck(): void {
        this._reachable = null;
    }

    /** Forgets the last answer and asks at the next reading. */
    ResetOnline(): void {
        this._reachable = null;
        this._checked = 0;
    }

    private async _CheckOnline(): Promise<void> {
        await firstValueFrom(this.data.OnRefreshCompleted, { defaultValue: undefined });
        if (!this.objid) {
            // Its settings were saved a moment ago, and nobody was asked yet.
            this._checked = 0;
            return;
        }
        try {
            const { errorcode, online, version, unknown } = await this.data.DoRequest(CHECK, { rasppi: this.objid });
            if (errorcode !== 0) {
                console.error(`[PRINTER] Check online returned errorcode: ${errorcode}`);
                return;
            }
            this._reachable = Boolean(online);
            this._unknown = Array.isArray(unknown) ? unknown : [];
            if (online) this.patchValue(this.Record, 'version', version);
            this.DoRefresh(this.table);
        } catch (error) {
            const status = (error as { status?: number }).status;
            if (status) console.error(`[REQUEST] Error [${status}] in http request '${CHECK}'`);
        }
    }
}
