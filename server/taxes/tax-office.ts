import { toServerTime } from '@wire/time';
import type { Books, Changed } from '../books/books';
import type { DataFolder } from '../folder';
import { optionOf } from '../option';
import { readSandbox } from '../upkeep/sandbox';
import type { Row, Store } from '../store/store';
import { unsignedRecords } from '../store/unsigned';

export type Service = 'SII' | 'BAI';

/** How the tickets of a period stand with a tax service: ids, and ids with what the service said. */
export interface Outcome {
    readonly ticketsok: string[][];
    readonly ticketsko: string[][];
}

const KINDS: Readonly<Record<string, string>> = { P: 'UPDATE', D: 'UPDATE', C: 'DELETE' };

/** Stands in for the tax services: keeps what is submitted in a folder, and accepts all but what it is told to refuse. */
export class TaxOffice {
    constructor(
        private readonly _store: Store,
        private readonly _folder: DataFolder,
        private readonly _books: Books,
    ) {}

    /** Submits what a closing's period still lacks, and tells how all its tickets stand. */
    submitPeriod(closing: Row, service: Service): Outcome {
        const outcome: Outcome = { ticketsok: [], ticketsko: [] };
        this._store.write(() => {
            for (const { id, bai } of this._books.periods.ticketsOf(closing)) {
                // Sold while the venue had nothing signed.
                if (service === 'BAI' && bai === null) continue;
                const refusal = service === 'SII' ? this._report(id) : this._present(id);
                if (refusal === null) outcome.ticketsok.push([id]);
                else outcome.ticketsko.push([id, refusal]);
            }
            this._books.count(closing);
        });
        return outcome;
    }

    /**
     * Submits the signed documents that have just arrived, and a period to SII once its till is closed, with what has
     * changed in earlier ones.
     */
    submitNew(changed: readonly Changed[]): void {
        const records = changed.filter(({ table, before }) => table === 'TICKETCHANGE' && !before);
        for (const { objid } of records) this._takeBack(objid);
        const documents = changed
            .filter(({ table }) => table === 'TICKETBAI')
            .map(({ objid }) => this._store.get('TICKETBAI', objid));
        const open = documents.filter(document => document?.xml && !document.valid && !document.error);
        if (open.length > 0) {
            this._store.write(() => {
                open.forEach(document => this._submit(document!));
                // Closings count what was accepted.
                this._books.keep(open as Row[], null);
            });
        }
        for (const { objid } of changed.filter(({ table }) => table === 'AUDITINFO')) {
            const closing = this._store.get('AUDIT', this._store.get('AUDITINFO', objid)?.audit as string);
            const isOn = closing && optionOf(this._store, closing.place as string, 'optionSiiEnabled') === '1';
            if (!isOn) continue;
            this.submitPeriod(closing, 'SII');
            this._submitLate(closing);
        }
    }

    private _submitLate(closing: Row): void {
        const { periods } = this._books;
        this._store.write(() => {
            const late = periods.changedSince(closing);
            for (const id of late) this._report(id);
            const times = late.map(id => this._store.get('TICKET', id)!.paidon as string);
            for (const id of periods.closingsOver(closing.place as string, times)) {
                this._books.count(this._store.get('AUDIT', id)!);
            }
        });
    }

    /** The services don't have the ticket as it stands now. */
    private _takeBack(record: string): void {
        const { ticket, reason } = this._store.get('TICKETCHANGE', record)!;
        const row = this._store.get('TICKET', ticket as string);
        if (reason === 'T' || !row?.sentto || row.sentto === '00') return;
        this._store.write(() => this._store.update('TICKET', row.objid, { sentto: '00' }));
    }

    /** Answers why a ticket's documents are not accepted, or null when they are. */
    private _present(ticket: string): string | null {
        const changes = this._store.find('TICKETCHANGE', { ticket }).filter(({ reason }) => reason !== 'T');
        const documents = changes.flatMap(({ objid }) => this._store.find('TICKETBAI', { tckchg: objid }));
        const isMissing = unsignedRecords(this._store, this._store.get('TICKET', ticket)).length > 0;
        // What was refused is settled by a later record that was accepted.
        const isSettled = Boolean(documents.at(-1)?.valid);
        const open = documents.filter(({ valid, error }) => !valid && !(isSettled && error));
        const refusal = open.map(document => this._submit(document)).at(-1);
        return (isSettled ? null : refusal) ?? (isMissing ? 'Sin documento firmado' : null);
    }

    private _submit({ objid, tckchg }: Row): string | null {
        const change = this._store.get('TICKETCHANGE', tckchg as string)!;
        const error = this._refusal(change) && 'TBAI ERRNO (Factura rechazada por el entorno de pruebas)';
        const now = toServerTime(Date.now());
        this._store.update('TICKETBAI', objid, error ? { error, valid: null } : { error: null, valid: now });
        this._finish(change, 'BAI', error);
        return error;
    }

    /**
     * Reports a ticket to SII. Its state hangs below a copy of the reported record, which stands before the ticket's first
     * record: at the end of the chain, devices would compare their next change with it.
     */
    private _report(ticket: string): string | null {
        const changes = this._store.find('TICKETCHANGE', { ticket });
        const earlier = changes.filter(({ reason }) => reason === 'T').at(-1);
        const records = changes.filter(({ reason }) => reason !== 'T');
        // Two devices that changed a ticket at once have both followed the same record.
        const heads = records.filter(({ objid }) => !records.some(({ prev }) => prev === objid));
        const row = this._store.get('TICKET', ticket)!;
        const isItself = ({ series, invoice }: Row) => series === row.series && invoice === row.invceno;
        const reported = heads.find(isItself) ?? heads.at(-1);
        if (!reported) return 'Sin registro de factura';
        const state = earlier && this._store.find('TICKETSII', { tckchg: earlier.objid })[0];
        const isSame = earlier?.invoice === reported.invoice && earlier?.total === reported.total;
        if (state?.valid && isSame) return null;

        const error = this._refusal(reported);
        const now = toServerTime(Date.now());
        const result = { region: 'ES', sent: now, valid: error ? null : now };
        if (state && isSame) this._store.update('TICKETSII', state.objid, result);
        else {
            const { series, invoice, total, base, rate, taxes, client } = reported;
            const values = {
                ticket,
                prev: earlier?.objid,
                reason: 'T',
                series,
                invoice,
                total,
                base,
                rate,
                taxes,
                client,
            };
            const mark = this._store.insert('TICKETCHANGE', values);
            const first = records.find(({ prev }) => !records.some(({ objid }) => objid === prev));
            if (first) this._store.update('TICKETCHANGE', first.objid, { prev: mark.objid });
            this._store.insert('TICKETSII', { ...result, tckchg: mark.objid });
        }
        this._folder.add(
            'tax',
            'json',
            JSON.stringify({ service: 'SII', sent: now, error, record: reported }, null, 4),
        );
        this._finish(reported, 'SII', error);
        return error;
    }

    private _refusal({ series, invoice }: Row): string | null {
        const { refusedInvoices } = readSandbox(this._folder);
        const names = [String(invoice), `${series}${invoice}`, `${series} ${invoice}`];
        return names.some(name => refusedInvoices.includes(name))
            ? 'Factura rechazada por el entorno de pruebas'
            : null;
    }

    /** Marks the ticket and logs the submission. */
    private _finish(change: Row, service: Service, error: string | null): void {
        const ticket = this._store.get('TICKET', change.ticket as string);
        if (!ticket) return;
        const [sii, bai] = [...((ticket.sentto as string | null) ?? '00')];
        const mark = error ? '0' : '1';
        const sentto = service === 'SII' ? mark + bai : sii + mark;
        if (sentto !== (ticket.sentto ?? '00')) this._store.update('TICKET', ticket.objid, { sentto });
        this._books.activity.add(ticket.place as string, {
            action: `TICKET${service}`,
            event: service === 'SII' ? 'e2' : 'e3',
            date: toServerTime(Date.now()),
            error,
            orderno: ticket.orderno as string | null,
            series: change.series as string,
            invceno: change.invoice as string,
            price: change.total as string,
            change: KINDS[change.reason as string] ?? 'INSERT',
        });
    }
}
