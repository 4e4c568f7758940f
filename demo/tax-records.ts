/*
 * Adds the answers of the tax services to a ticket that is already written. Its change records are
 * collected once and then go to one writer, to both or to none, depending on where the venue
 * reports. Invoice numbers must be filled in before, because the link and the copied submission
 * record take them over.
 */
import { ticketbaiCrc8 } from '@wire/crc8';
import { MINUTE } from './local-time';
import type { Random } from './random';
import type { DemoRow, DemoRows } from './rows';
import type { Venue } from './venue';

const BASE64 = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';

/** What the tax service answered to the records of a ticket, long ago: all accepted. */
export function writeReport(rows: DemoRows, random: Random, venue: Venue, ticket: number): void {
    const changes = rows.tables.TICKETCHANGE.filter(change => change.ticket === ticket && change.reason !== 'T');
    if (venue.reportsTo.includes('BAI')) for (const change of changes) writeDocument(rows, random, venue.taxid, change);
    if (venue.reportsTo.includes('SII')) writeSubmission(rows, changes);
}

function writeDocument(rows: DemoRows, random: Random, taxid: string, change: DemoRow): void {
    const at = timeOf(change);
    const sign = Array.from({ length: 100 }, () => random.pick([...BASE64])).join('');
    // A record created on 2026-11-05 puts 051126 into the identifier.
    const [year, month, day] = change.created.slice(0, 10).split('-');
    const start = `TBAI-${taxid}-${day}${month}${year.slice(2)}-${sign.slice(0, 13)}-`;
    const id = start + ticketbaiCrc8(start);
    const link = `https://tbai.example/qr/?id=${encodeURIComponent(id)}&s=${change.series}&nf=${change.invoice}&i=${change.total}`;
    const isCancellation = change.reason === 'C';
    // A cancellation gets a signature, but neither an identifier nor a link.
    const known = isCancellation ? {} : { id, qr: `${link}&cr=${ticketbaiCrc8(link)}` };
    const answered = at + MINUTE;
    const valid = new Date(answered).toISOString().slice(0, 19).replace('T', ' ');
    rows.add('TICKETBAI', at, { tckchg: change.objid, ...known, sign, valid }, answered);
}

/** The record of a submission stands before the ticket's first record, so that it never counts as the newest. */
function writeSubmission(rows: DemoRows, changes: readonly DemoRow[]): void {
    const first = changes[0];
    const at = timeOf(first);
    const { objid: _objid, created: _created, updated: _updated, ...values } = first;
    // The copy goes to the head of the chain: its own prev is null, and the former first record
    // then points to it. Identity and times are left out of the copied values, so that the new row
    // does not take over those of its model.
    const tckchg = rows.add('TICKETCHANGE', at, { ...values, reason: 'T', prev: null });
    first.prev = tckchg;
    const sent = at + MINUTE;
    const valid = new Date(sent).toISOString().slice(0, 19).replace('T', ' ');
    rows.add('TICKETSII', sent, { tckchg, region: 'ES', sent, valid });
}

function timeOf(row: DemoRow): number {
    return Date.parse(row.created.replace(' ', 'T') + 'Z');
}
