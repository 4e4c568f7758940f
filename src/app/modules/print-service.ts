import { Injectable, inject } from '@angular/core';
import { ErrorCode } from '@wire/errors';
import { firstValueFrom } from 'rxjs';
import { AppConstants } from '../app-constants';
import { httpService } from './common/http-service';
import { languageService } from './common/language-service';
import { nativePrint } from './common/native-printer';
import { platformService } from './common/platform-service';
import { toastService } from './common/toast-service';
import { offerFile } from './data/files';
import type { Place } from './model/place';
import type { Ticket } from './model/ticket';
import { browserPrint, htmlHeight } from './print/frames';
import { NO_MARGINS, PageLook, cutToLength, lookOf, pageText, type Printer } from './model/paper/printed-page';
import { RequestParams, syncService } from './sync-service';
import { httpStatus } from './sync/requests';

const STYLES = 'assets/styles/';
const TICKET_STYLE = `${STYLES}ticket-print.css`;
const SHEETS = ['ticket-print', 'menu-print', 'report-clients', 'report-income', 'report-monthly', 'report-product'];
const NOTICE_MS = 2000;
const THIS_DEVICE: Printer = { device: null, type: 'BAR' };

interface Job {
    readonly place: Place | null;
    readonly device: Printer;
    readonly title: string;
    readonly element: Element | null;
    readonly target?: boolean;
    readonly drawer?: boolean;
}

/** Makes printed pages of what screens have rendered, and gets them printed. */
@Injectable({ providedIn: 'root' })
export class printService {
    private readonly _lang = inject(languageService);
    private readonly _http = inject(httpService);
    private readonly _sync = inject(syncService);
    private readonly _toast = inject(toastService);
    private readonly _platform = inject(platformService);

    /** What is being printed where: several screens that show a ticket are all asked to print it. */
    private readonly _underway = new Map<string, Promise<boolean>>();

    constructor() {
        console.info('[PRINT] pre-loading stylesheets..');
        for (const sheet of SHEETS) void this._preload(`${STYLES}${sheet}.css`);
    }

    /** A receipt. What the print service does not take is printed by this device. */
    async SendTicket(
        source: string,
        ticket: Ticket,
        device: Printer,
        elem: Element | null,
        drawer = false,
    ): Promise<void> {
        const title = ticket.orderno ?? '';
        // What a payment and an invoice that follow each other print is not the same.
        await this._once(`receipt ${ticket.objref} ${elem?.innerHTML}`, device, async () => {
            this._log('ticket printing', device, source);
            const html = await this._printed({
                place: ticket.place,
                device,
                title,
                element: elem,
                target: true,
                drawer,
            });
            if (html) this._printHere(title, html);
            return true;
        });
    }

    /** An order slip, for the print service alone. False when it was not printed: then the order must not count as sent. */
    SendChange(
        source: string,
        ticket: Pick<Ticket, 'objref' | 'orderno' | 'place'>,
        device: Printer,
        elem: Element | null,
    ): Promise<boolean> {
        // Another slip of the same ticket is another order: only the very same one is dropped.
        return this._once(`slip ${ticket.objref} ${elem?.innerHTML}`, device, async () => {
            this._log('ticket change printing', device, source);
            const job = { place: ticket.place, device, title: ticket.orderno ?? '', element: elem, target: true };
            return elem !== null && (await this._printed(job)) === null;
        });
    }

    /** A cash count report. A page for no printer of the venue is printed by this device. */
    PrintAudit(place: Place, device: Printer | null, elem: Element | null): Promise<void> {
        console.info(`[PRINT] cash audit printing to device '${device?.device}'..`);
        return this._printPlace(place, device, elem);
    }

    /** The summary invoice of an account. */
    PrintPayment(place: Place, device: Printer | null, elem: Element | null): Promise<void> {
        console.info(`[PRINT] account ticket printing to device '${device?.device}'..`);
        return this._printPlace(place, device, elem);
    }

    /** A report or the printed menu, always by this device. */
    async PrintReport(
        title: string,
        elem: Element | null,
        style: string,
        links: readonly string[] = [],
    ): Promise<void> {
        console.info('[PRINT] report printing..');
        const html = await this.htmlStyleContent(title, elem, style, { links });
        if (html) this._printHere(title, html);
    }

    /** False when this device is no till. */
    async OpenDrawer(source: string, place: Place, device: Printer): Promise<boolean> {
        if (!place.IsPOSDevice) return false;
        await this._once('drawer', device, async () => {
            const sent = await this._request(
                place,
                device,
                { place: place.objid, printer: device.device, drawer: 'true' },
                'drawer',
            );
            this._log('open drawer', device, source);
            if (sent) this._noticeDrawer();
            return sent;
        });
        return true;
    }

    /** Makes a PDF of a guest's receipt and hands it to the guest; fails with the request's failure. */
    async TicketToPdf(ticket: Ticket, elem: Element | null): Promise<boolean> {
        const title = ticket.orderno ?? '';
        const margins = { ...NO_MARGINS, right: 5, left: 5 };
        const html = await this.htmlStyleContent(title, elem, TICKET_STYLE, { margins });
        if (!html) return false;
        const url = `${AppConstants.baseURL}printer/service/export.php?width=80&height=${await htmlHeight(html)}`;
        const headers = { Accept: 'text/html', 'Content-Type': 'text/html' };
        const { utf8 } = httpService.serializer;
        try {
            const pdf = await firstValueFrom(this._http.post<Blob>(url, html, headers, 'blob', utf8));
            offerFile(pdf, `ticket - ${title}.pdf`, true, null);
            return true;
        } catch (error) {
            const status = httpStatus(error);
            if (status) this._toast.ShowAlert('danger', this._lang.tr('@http_request_error', [status]));
            else console.error('[HTTP] status = 0');
            throw error;
        }
    }

    /** Whether no other venue has a print service of this identifier; null when the server could not be asked. */
    async Available(place: string, service: string): Promise<boolean | null> {
        const path = 'printer/service/available.php';
        try {
            await this._sync.DoRequest(path, { place, service });
            return true;
        } catch (error) {
            // The server's answer for one that is taken is a bare `false`.
            if (error === 'no response') return false;
            if (httpStatus(error)) console.error(`[REQUEST] Error [${httpStatus(error)}] in http request '${path}'`);
            return null;
        }
    }

    /** The page around a rendered element, cut to its length; null without an element. */
    async htmlStyleContent(
        title: string,
        elem: Element | null,
        style: string | null,
        look: PageLook,
    ): Promise<string | null> {
        if (!elem) {
            console.warn('[TO HTML] Warning, no content provided!');
            return null;
        }
        const sheet = style && (await this._sheet(style));
        const html = pageText(title, elem.innerHTML, { ...look, sheet });
        return look.margins?.width ? cutToLength(html, look.margins, await htmlHeight(html, look.margins)) : html;
    }

    private async _printPlace(place: Place, printer: Printer | null, element: Element | null): Promise<void> {
        const title = place.name ?? '';
        const device = printer ?? THIS_DEVICE;
        const html = await this._printed({ place, device, title, element });
        if (html) this._printHere(title, html);
    }

    /** Sends a page to the print service. Answers null when nothing is left to do, else the page that it did not take. */
    private async _printed({ place, device, title, element, target, drawer }: Job): Promise<string | null> {
        const look = lookOf(device);
        const html = await this.htmlStyleContent(title, element, TICKET_STYLE, look);
        if (!html) return null;
        const opens = Boolean(drawer && place?.IsPOSDevice);
        const params: RequestParams = {
            place: place?.objid,
            printer: device.device,
            // Its device may be another one by now.
            ...(device.objid ? { record: device.objid } : {}),
            height: await htmlHeight(html, look.margins),
            ...(target ? { target: device.type } : {}),
            ...(opens ? { drawer: 'true' } : {}),
        };
        if (!(await this._request(place, device, params, html))) return html;
        if (opens) this._noticeDrawer();
        return null;
    }

    private async _request(
        place: Place | null,
        device: Printer,
        params: RequestParams,
        body: string,
    ): Promise<boolean> {
        const old = place?.printsvc?.IsOldVersion ?? false;
        if (!device.device && !old) return false;
        if (old) console.info('[PRINT] WARNING! using old service version!');
        const path = old ? 'printing/raspberry/ticket-print.php' : 'printer/service/doprint.php';
        const headers = { Accept: 'text/html', 'Content-Type': 'application/json' };
        try {
            const { utf8 } = httpService.serializer;
            const answer = await this._sync.DoRequest(path, params, body, false, headers, 'json', utf8);
            const { errorcode } = answer;
            // The print server keeps a slip for a printer without paper: whoever ordered goes and tells the kitchen.
            if (answer['waits']) this._toast.ShowAlert('warning', this._lang.tr('@print_change_waits'));
            if (errorcode === ErrorCode.Success) console.info('[PRINT] succesfully sent to print server');
            else console.info(`[PRINT] print server returned errorcode [${errorcode}]`);
            return errorcode === ErrorCode.Success;
        } catch (error) {
            console.error(`[REQUEST] Error [${httpStatus(error)}] in http request '${path}'`);
            return false;
        }
    }

    private _printHere(title: string, html: string): void {
        if (this._platform.is('native')) void nativePrint(title, html);
        else void browserPrint(html);
    }

    /** So that the first page does not wait for it. */
    private async _preload(address: string): Promise<void> {
        if ((await this._sheet(address)) !== null) console.info(`[PRINT] Loaded stylesheet '${address}'`);
    }

    private async _sheet(address: string): Promise<string | null> {
        if (!globalThis.document) return null;
        try {
            const answer = await fetch(new URL(address, document.baseURI));
            if (answer.ok) return await answer.text();
            console.error(`Could not read style sheet @ '${address}' (server error: ${answer.status})`);
        } catch (error) {
            console.error(`Could not read style sheet @ '${address}'`, error);
        }
        return null;
    }

    /** Does a job unless the same one is under way on the printer: then it answers what becomes of that one. */
    private _once(job: string, { objid, device }: Printer, work: () => Promise<boolean>): Promise<boolean> {
        const key = `${objid ?? device} ${job}`;
        const running = this._underway.get(key);
        if (running) return running;
        // A little later, so that who was asked in the same moment finds it still under way.
        const result = work().finally(() => setTimeout(() => this._underway.delete(key)));
        this._underway.set(key, result);
        return result;
    }

    private _noticeDrawer(): void {
        this._toast.ShowAlert('primary', this._lang.tr('@opening_drawer'), NOTICE_MS);
    }

    private _log(job: string, { objid, device }: Printer, source: string): void {
        console.info(`[PRINT] ${job} to device '${device}' (device id ${objid}) from source '${source}'..`);
    }
}
