import { TicketFlags } from '@wire/flags';
import { readFileSync } from 'node:fs';
import { awaitsPayment, slipBlocks, slipHead, slipMarkup } from '../../src/app/modules/model/order-slip';
import type { PlacePrint } from '../../src/app/modules/model/place-print';
import {
    cutToLength,
    lookOf,
    NO_MARGINS,
    pageText,
} from '../../src/app/modules/model/printed-page';
import type { Ticket } from '../../src/app/modules/model/ticket';
import type { TicketProduct } from '../../src/app/modules/model/ticket-product';
import type { Services } from '../answer';
import { fromHome } from '../home';
import { serviceOf } from '../printing/print-service';
import { slipHeight } from '../printing/slip-height';
import { spoolPage } from '../printing/spool';
import { forgetNewUnits, newUnits, ticketsToPrint } from '../store/new-units';
import type { Store } from '../store/store';
import { openTicket } from './stored-ticket';

/**
 * Prints what guests have ordered. Their phones sleep and lose the network, and a page of theirs could say anything. While
 * the print service is off, the slips wait for it.
 */
export function printNewUnits(ticket: Ticket, services: Services): void {
    const { store } = services;
    const id = ticket.objid!;
    const waiting = new Set(newUnits(store, id).flatMap(({ unit, accepted }) => (accepted ? [unit] : [])));
    if (!waiting.size || (ticket.IsValid && awaitsPayment(ticket))) return;
    const units = ticket.products.filter(({ objid, status }) => status === 'AC' && waiting.has(objid!));
    // Its order was cancelled or merged while they came onto it: they are told where it stands again.
    if (units.length && ticket.IsRecent && !ticket.IsValid) return;
    if (ticket.IsValid && ticket.IsRecent && !printSlips(ticket, units, services)) return;
    forgetNewUnits(store, id);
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
}

/** False when the print service is off. */
function printSlips(ticket: Ticket, toInsert: readonly TicketProduct[], { store, site }: Services): boolean {
    const place = ticket.place!.objid!;
    const service = serviceOf(store, place);
    if (!service) return true;
    if (service.status !== 'ONLINE') return false;
    const printers = (ticket.data.storage.GetByRef('RASPPI', service.objid) as PlacePrint).ActivePrinters;
    const blocks = slipBlocks(ticket, printers, { toInsert, toDelete: [], modified: false });
    const head = slipHead(ticket, new Date());
    const tr = textsFor(store, place);
    // A server that was killed over it prints a slip again, which the spool knows by this name.
    const name = [ticket.objid, toInsert[0]?.objid, toInsert.length].join('-');
    for (const [printer, block] of blocks) {
        const body = slipMarkup(name, head, block, tr);
        const look = lookOf(printer);
        const height = slipHeight(body, look);
        const html = pageText(head.order, body, { ...look, sheet: asset('styles/ticket-print.css') });
        const note = { printer: printer.device!, height: height.toFixed(1), target: printer.type! };
        const page = cutToLength(html, look.margins ?? NO_MARGINS, height);
        const copies = 'copies' in printer ? printer.copies : 1;
        spoolPage(site, `${place}-${printer.device}`, 'server', page, note, copies);
    }
    if (blocks.size && !ticket.printed) {
        const { flags } = store.get('TICKET', ticket.objid)!;
        store.update('TICKET', ticket.objid!, {
            flags: TicketFlags.with(flags as string | null, { NewTicketPrinted: true }),
        });
    }
    return true;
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
