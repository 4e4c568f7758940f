import { ErrorCode } from '@wire/errors';
import { toServerTime } from '@wire/time';
import { Limit } from '../../accounts/limits';
import {
    bare,
    Raw,
    Refusal,
    type AccountCall,
    type Handler,
    type PlaceCall,
    type SessionCall,
} from '../../http/answer';
import { text } from '../../http/input';
import { optionOf } from '../../option';
import { printSlips } from '../../orders/slips';
import { renderPdf } from '../../printing/chromium';
import { serviceOf } from '../../printing/print-service';
import { sealed, withPictures } from '../../printing/sealed-page';
import type { Printed } from '../../printing/printers';
import { isSlip, spoolPage, trayOf } from '../../printing/spool';
import { textPdf } from '../../printing/text-pdf';
import { mayLeave } from '../../rights/share';
import type { Row, Store } from '../../store/store';

const LARGEST_PAGE = 4 * 1024 * 1024;
/** Anybody may send a receipt, and reading it keeps the others waiting. */
const LARGEST_RECEIPT = 1024 * 1024;
const OLD_SERVICE = '__old__';
const OLD_PRINTERS = ['__old_BAR', '__old_KIT'];

/** The owner names the devices that may open the drawer. */
function isTill(store: Store, place: string, device: string): boolean {
    return (optionOf(store, place, 'optionPosTerminal') ?? '').split('|').includes(device);
}

/** Prints a page, or opens the cash drawer of a printer. */
export const doPrint: Handler<PlaceCall> = call => {
    const service = serviceOf(call.store, call.place);
    if (service?.status !== 'ONLINE') throw new Refusal(ErrorCode.NotConnected);
    const { record } = call.query;
    // What guests have ordered, and somebody takes off now, comes first.
    printSlips(call);
    const device = text(call.query.printer, 200);
    const printers = call.store.find('PRINTER', { rasppi: service.objid, status: 'AC' });
    // A printer that broke has been replaced while the page was waiting for it.
    const printer = printers.find(({ objid }) => objid === record) ?? printers.find(entry => entry.device === device);
    if (!printer) throw new Refusal(ErrorCode.NotFound);
    return print(call, printer.device as string, printer);
};

/** The same for a print service of the first generation, which knows its two printers by fixed names. */
export const oldPrint: Handler<PlaceCall> = call => {
    const service = serviceOf(call.store, call.place);
    if (service?.status !== 'ONLINE' || service.id !== OLD_SERVICE) throw new Refusal(ErrorCode.NotConnected);
    const device = text(call.query.printer, 200);
    if (!OLD_PRINTERS.includes(device)) throw new Refusal(ErrorCode.NotFound);
    return print(call, device, null);
};

async function print(
    { query, raw, caller, place, site, books, store }: PlaceCall,
    device: string,
    printer: Row | null,
): Promise<object> {
    if (raw.length === 0 || raw.length > LARGEST_PAGE) throw new Refusal(ErrorCode.InvalidParameters);
    const page = raw.toString('utf8');
    const isDrawer = page === 'drawer';
    const opens = isDrawer || query.drawer === 'true';
    if (opens && !isTill(store, place, caller.device)) throw new Refusal(ErrorCode.NotAuthorized);
    if (!mayLeave(caller, raw.length)) throw new Refusal(ErrorCode.Unapplicable);
    const { height, target, drawer } = query;
    const folder = `${place}-${device}`;
    const copies = Number(printer?.copies) || 1;
    const notes = { printer: device, height, target, drawer };
    const { printers } = site;
    const isOrder = isSlip(page);
    const isStuck = isOrder && printers?.isStuck(device);
    const kept = isDrawer ? 0 : spoolPage(site, folder, caller.device, page, notes, copies);
    const isKept = isDrawer || kept > 0;
    mayLeave(caller, kept);
    if (printers && isOrder) refuse(await printers.empty(trayOf(folder)));
    else if (printers && isKept && !isDrawer) refuse(await printers.print(device, page, copies));
    if (isDrawer || (isKept && drawer === 'true')) {
        refuse((await printers?.openDrawer(device)) ?? 'printed');
        const date = toServerTime(Date.now());
        const name = (printer?.name as string | null) ?? '';
        const entry = { action: 'DRAWER', event: 'e1', date, session: caller.session, drawer: name } as const;
        store.write(() => books.activity.add(place, entry));
    }
    return (await isStuck) ? { waits: true } : {};
}

function refuse(result: Printed): void {
    if (result === 'unknown') throw new Refusal(ErrorCode.NotFound);
    if (result === 'unreachable') throw new Refusal(ErrorCode.NotConnected);
}

/** Pages wait for each other: each starts a browser. */
let drawing: Promise<unknown> = Promise.resolve();
let waiting = 0;
const MOST_WAITING = 8;
/** Pages that took a browser long, or too much. Who sends more of them gets the words alone: the others wait for each. */
const heavy = new Limit(3, 600);
const HEAVY_MS = 10_000;

async function draw(page: string, from: string): Promise<Buffer | null> {
    if (heavy.isReached(from)) return null;
    const began = performance.now();
    try {
        const pdf = await renderPdf(page);
        if (performance.now() - began > HEAVY_MS) heavy.count(from);
        return pdf;
    } catch (error) {
        console.error('[PRINT] no browser could draw a receipt', error);
        heavy.count(from);
        return null;
    }
}

/** Makes a PDF of a receipt. Guests ask without a session, so the page is drawn where it can reach nothing. */
export const exportPdf: Handler = async ({ query, raw, site, from }) => {
    const [width, height] = [Number(query.width ?? 80), Number(query.height)];
    const isSized = width >= 20 && width <= 500 && height > 0 && height <= 5000;
    if (!isSized || raw.length === 0 || raw.length > LARGEST_RECEIPT) return new Raw('text/plain', '', 400);
    if (waiting >= MOST_WAITING) return new Raw('text/plain', '', 503);
    waiting++;
    try {
        const page = raw.toString('utf8');
        const paper = `<style>@page{size:${width}mm ${height}mm;margin:0}</style>`;
        const whole = sealed(withPictures(page, site.folder), [], { width, height }) + paper;
        const drawn = drawing.then(() => draw(whole, from));
        drawing = drawn;
        return new Raw('application/pdf', (await drawn) ?? (await textPdf(page, width, height)));
    } finally {
        waiting--;
    }
};

/** Whether a venue may give its print service this name: `false` when another venue has it. */
export const available: Handler<AccountCall> = ({ query, store }) => {
    const id = text(query.service, 200);
    const others = store.find('RASPPI', { id }).filter(({ place }) => place !== query.place);
    return id !== OLD_SERVICE && others.length > 0 ? bare(false) : {};
};

/**
 * Whether a print service is connected, and which of the venue's printers it doesn't know. Without a print server pages go
 * to a folder, so it is as long as the venue uses it.
 */
export const check: Handler<SessionCall> = async ({ query, store, caller, site }) => {
    const service = store.get('RASPPI', text(query.rasppi, 20));
    if (!service) throw new Refusal(ErrorCode.NotFound);
    if (caller.roleAt(service.place as string) === 'stranger') throw new Refusal(ErrorCode.NotAuthorized);
    const state = { online: service.status === 'ONLINE', version: service.version ?? '2.4.0' };
    if (!state.online || !site.printers) return state;
    const devices = store.find('PRINTER', { rasppi: service.objid, status: 'AC' }).map(row => String(row.device));
    const unknown = await site.printers.unknown(devices);
    return { ...state, online: unknown !== null, unknown: unknown ?? [] };
};
