import { TicketFlags } from '@wire/flags';
import { RECENT_MS } from '@wire/time';
import { readFileSync } from 'node:fs';
import { awaitsPayment, slipBlocks, slipHead, slipId, slipMarkup } from '../../src/app/modules/model/paper/order-slip';
import type { PlacePrint } from '../../src/app/modules/model/place-print';
import { asStored, cutToLength, lookOf, NO_MARGINS, pageText } from '../../src/app/modules/model/paper/printed-page';
import type { Ticket } from '../../src/app/modules/model/ticket';
import type { TicketProduct } from '../../src/app/modules/model/ticket-product';
import type { Services } from '../http/answer';
import type { Site } from '../site';
import { fromHome } from '../home';
import { serviceOf } from '../printing/print-service';
import { slipHeight } from '../printing/slip-height';
import { spoolPage } from '../printing/spool';
import { forgetNewUnits, newUnits, ticketsToPrint } from '../store/new-units';
import { leaveLine, lineUp, slipsInLine, type WaitingSlip } from '../store/slip-line';
import type { Row, Store } from '../store/store';
import { openTicket } from './stored-ticket';

const AGAIN_MS = 5_000;

/**
 * Prints what guests have ordered. Their phones sleep and lose the network, and a page of theirs could say anything. From
 * now on the slips say what they say, whatever becomes of the order: what is taken off it is told by whoever does that.
 */
export function printNewUnits(ticket: Ticket, services: Services): void {
    const { store } = services;
    const id = ticket.objid!;
    const waiting = new Set(newUnits(store, id).flatMap(({ unit, accepted }) => (accepted ? [unit] : [])));
    if (!waiting.size || (ticket.IsValid && awaitsPayment(ticket))) return;
    const units = ticket.products.filter(({ objid, status }) => status === 'AC' && waiting.has(objid!));
    // Its order was cancelled or merged while they came onto it: they are told where it stands again.
    if (units.length && ticket.IsRecent && !ticket.IsValid) return;
    store.write(() => {
        if (ticket.IsValid && ticket.IsRecent) makeSlips(ticket, units, store);
        forgetNewUnits(store, id);
    });
    printSlips(services);
}

/** Prints what is new on a ticket by itself: a slip that can't be written keeps nobody else waiting. */
export function printLater(ticket: string, services: Services): void {
    services.afterwards.run(() => {
        printNewUnits(openTicket(services.store.get('TICKET', ticket)!, services).ticket, services);
    });
}

/** Prints what has been waiting for a print service, or for this server to start. */
export function printWaiting(services: Services): void {
    for (const id of ticketsToPrint(services.store)) printLater(id, services);
    services.afterwards.run(() => printSlips(services));
}

/** Tries again and again to print what a printer has not taken. The result ends that. */
export function keepPrinting(services: Services): () => void {
    const timer = setInterval(() => services.afterwards.run(() => printSlips(services)), AGAIN_MS);
    return () => clearInterval(timer);
}

/** One slip for each printer, which from now on counts as told. */
function makeSlips(ticket: Ticket, toInsert: readonly TicketProduct[], store: Store): void {
    const place = ticket.place!.objid!;
    const service = serviceOf(store, place);
    if (!service || !toInsert.length) return;
    const printers = (ticket.data.storage.GetByRef('RASPPI', service.objid) as PlacePrint).ActivePrinters;
    // A waiter who has not heard that it is paid may take the money as well, and tell it.
    const isReleased = ticket.place!.IsPrepay && !ticket.printed;
    const changes = { toInsert, toDelete: [], modified: false, isReleased };
    const blocks = slipBlocks(ticket, printers, changes);
    const head = slipHead(ticket, new Date());
    const own = [ticket.objid, toInsert[0].objid, toInsert.length].join('-');
    for (const [printer, block] of blocks) {
        const name = isReleased ? slipId(ticket, printer, changes) : own;
        lineUp(store, { place, name, made: Date.now(), printer: asStored(printer), head, block });
    }
    if (!blocks.size || ticket.printed) return;
    const { flags } = store.get('TICKET', ticket.objid)!;
    store.update('TICKET', ticket.objid!, {
        flags: TicketFlags.with(flags as string | null, { NewTicketPrinted: true }),
    });
}

/** Prints what is in line. A printer that takes nothing keeps no other one waiting. */
export function printSlips({ store, site }: Services): void {
    const stuck = new Set<string>();
    for (const [id, slip] of slipsInLine(store)) {
        const { place, made, name } = slip;
        // It has been cooked by word of mouth, or never.
        const isLate = made < Date.now() - RECENT_MS;
        const printer = isLate ? null : printerOf(slip, store);
        const tray = `${place}-${printer?.device}`;
        if (!isLate && (!printer || stuck.has(tray))) continue;
        try {
            if (printer) spoolSlip(slip, printer, tray, store, site);
            leaveLine(store, id);
        } catch (error) {
            stuck.add(tray);
            console.error(`[PRINT] slip ${name} waits for ${tray}`, error);
        }
    }
}

/** The printer that the slip goes to by now: a broken one may have been replaced. */
function printerOf({ place, printer }: WaitingSlip, store: Store): { device: string; copies: number } | null {
    const service = serviceOf(store, place);
    if (service?.status !== 'ONLINE') return null;
    // One of the first generation has no record.
    if (!printer.objid) return { device: printer.device!, copies: 1 };
    const printers = store.find('PRINTER', { rasppi: service.objid, status: 'AC' });
    const isSame = ({ device, type }: Row) => device === printer.device && type === printer.type;
    const found = printers.find(({ objid }) => objid === printer.objid) ?? printers.find(isSame);
    return found ? { device: found.device as string, copies: Number(found.copies) } : null;
}

function spoolSlip(
    { place, name, printer, head, block }: WaitingSlip,
    { device, copies }: { device: string; copies: number },
    tray: string,
    store: Store,
    site: Site,
): void {
    const body = slipMarkup(name, head, block, textsFor(store, place));
    const look = lookOf(printer);
    const height = slipHeight(body, look);
    const html = pageText(head.order, body, { ...look, sheet: asset('styles/ticket-print.css') });
    const note = { printer: device, height: height.toFixed(1), target: printer.type! };
    spoolPage(site, tray, 'server', cutToLength(html, look.margins ?? NO_MARGINS, height), note, copies);
}

const assets = new Map<string, string>();

function asset(name: string): string {
    let text = assets.get(name);
    if (text === undefined) assets.set(name, (text = readFileSync(fromHome('public/assets', name), 'utf8')));
    return text;
}

/** The words of the venue's owner, whatever the guest speaks. */
function textsFor(store: Store, place: string): (key: string) => string {
    const owner = store.get('USER', store.get('PLACE', place)?.user as string);
    const language = String(owner?.lang).toLowerCase() === 'en' ? 'en' : 'es';
    const tables = ['base', 'main'].map(name => asset(`lang/${name}/${language}.json`));
    const texts = tables.flatMap(text => JSON.parse(text) as { id: string; tr: string }[]);
    return key => texts.find(({ id }) => id === key)!.tr;
}
