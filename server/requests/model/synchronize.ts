import { ErrorCode } from '@wire/errors';
import { fromServerTime } from '@wire/time';
import { setImmediate as pause } from 'node:timers/promises';
import { Raw, Refusal, type Handler, type SessionCall } from '../../http/answer';
import { isStaff, type Caller } from '../../rights/caller';
import { masked, ownRow, readerOf, type Target } from '../../rights/reading';
import type { Reader } from '../../store/views';
import { answerWith } from '../../sync/answer-text';
import { takeChanges, type News } from '../../sync/take-changes';

/** More than a till gathers in weeks without a network. */
const MOST_RECORDS = 50_000;
/** Everybody waits while a request is taken in, and the largest order of a guest is small beside this. */
const OUTSIDER = { records: 1000, bytes: 1024 * 1024 };

/** Takes the changes of a device and answers with everything that has changed for it, or waits until something has. */
export const synchronize: Handler<SessionCall> = async call => {
    const { caller, query, connections, store, updates } = call;
    if (query.access !== undefined) caller.access = query.access;
    const target: Target = { place: query.place ?? null, table: query.table ?? null };
    const hasLeft = hasLeftStaff(caller, target.place) && call.raw.length > 0;
    if (!hasLeft) readerFor(call, target);
    const records = connections.isLate(caller.session, query.turn) ? [] : recordsOf(call);
    // Whoever was removed meanwhile still brings what they sold: the owner decides about it.
    const goesOn = () =>
        !connections.isLate(caller.session, query.turn) && (hasLeft || readerFor(call, target) !== null);
    const applied = await takeChanges(records, caller, call, heardOf(call), goesOn);
    if (hasLeft && records.length) return textAnswer(answerWith([], heardOf(call), false, applied));

    const connection = connections.find(caller.session);
    const request = connection?.begin(query.turn);
    const since = startOf(call, target);
    const { deadline } = connections;
    for (;;) {
        const reader = readerFor(call, target);
        const until = store.answered();
        const news = updates.since(reader, caller, since);
        const rows = applied.echoes.length ? await withEchoes(call, reader, news, applied) : news;
        const idle = request && since > 0 && records.length === 0 && rows.length === 0;
        if (idle) {
            if (await connection!.changed(request, reader.place, deadline)) continue;
            readerFor(call, target);
        }
        connection?.answered(target, until);
        return textAnswer(answerWith(rows, until, connection === null, applied));
    }
};

const textAnswer = (text: string): Raw => new Raw('application/json; charset=utf-8', text);

const hasLeftStaff = (caller: Caller, place: string | null): boolean =>
    place !== null && caller.roleAt(place) === 'stranger' && isStaff(caller.former().roleAt(place));

function recordsOf({ json, raw, caller }: SessionCall): unknown[] {
    const isGuest = caller.qrcode !== null;
    if (isGuest && raw.length > OUTSIDER.bytes) throw new Refusal(ErrorCode.InvalidParameters);
    const records = json() ?? [];
    if (!Array.isArray(records) || records.length > MOST_RECORDS) throw new Refusal(ErrorCode.InvalidParameters);
    if (records.length > OUTSIDER.records && caller.isOutsider) throw new Refusal(ErrorCode.InvalidParameters);
    return records;
}

/** The rights are asked anew whenever something has changed, for they may have ended while the request waited. */
function readerFor({ sessions, caller, store }: SessionCall, target: Target): Reader {
    const reader = sessions.identify(caller.key) && readerOf(caller, target, store);
    if (!reader) throw new Refusal(ErrorCode.NotAuthorized);
    return reader;
}

/** The stamp up to which the device has all rows. */
const heardOf = ({ query }: Pick<SessionCall, 'query'>): number =>
    (fromServerTime(query.timestamp)?.getTime() ?? 0) / 1000;

/** The stamp from which on the device needs rows; 0 for all of them. */
function startOf({ query, store, connections, caller }: SessionCall, target: Target): number {
    const since = heardOf({ query });
    // A time that this database has not reached comes from before it was restored.
    if (since > store.answered()) return 0;
    // The last answer did not hold the rows of a venue that the device has only now begun to follow.
    const covered = connections.find(caller.session)?.covered;
    const moved = covered && (covered.target.place !== target.place || covered.target.table !== target.table);
    return moved && covered.until === since ? 0 : since;
}

/** Every change that was sent gets its row back, marked with the identifier by which the device knows the object. */
async function withEchoes(
    { updates, caller, store }: SessionCall,
    reader: Reader,
    rows: string[],
    { echoes }: News,
): Promise<string[]> {
    const at = new Map(rows.map((json, index) => [json.slice(0, json.indexOf(',"_actn"')), index]));
    for (const [count, { change, objid, inserted }] of echoes.entries()) {
        // Others are served in between.
        if (count % 1000 === 999) await pause();
        const key = `{"table":"${change.table}","objid":"${objid}"`;
        const index = at.get(key);
        // Another object of the device may be the same row: it needs one of its own.
        at.delete(key);
        const mayRead = () =>
            updates.views.one(reader, change.table, objid) ?? ownRow(caller, change.table, objid, store);
        const row = index === undefined ? mayRead() : null;
        const json = row ? JSON.stringify(masked(reader, row)) : rows[index!];
        if (!json) continue;
        const uuid = change.uuid ? `,"_uuid":${JSON.stringify(change.uuid)}` : '';
        const marked = json.replace(/"_actn":"\w+"/, `"_actn":"${inserted ? 'do_insert' : 'do_update'}"${uuid}`);
        if (index === undefined) rows.push(marked);
        else rows[index] = marked;
    }
    return rows;
}
