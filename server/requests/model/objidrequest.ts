import { ErrorCode } from '@wire/errors';
import { isTableName } from '@wire/tables';
import { Refusal, type Handler, type SessionCall } from '../../http/answer';
import { marksReader, masked, readerOf } from '../../rights/reading';
import type { Reader } from '../../store/views';
import { idOf, uuidOf } from '../../sync/records';

/**
 * One row, with the rights of whatever the device follows. Devices ask for sessions in order to see who is online, and
 * by its own identifier for what somebody made there whose answer they have not heard.
 */
export const objidrequest: Handler<SessionCall> = ({ query, caller, store, sessions, updates, connections }) => {
    const { table } = query;
    if (!isTableName(table)) throw new Refusal(ErrorCode.InvalidParameters);
    const objid = idOf(query.objid) ?? store.idOf(table, uuidOf(query.objid) ?? '');
    if (!objid) throw new Refusal(ErrorCode.NotFound);
    if (table === 'SESSION' && objid === caller.session) return { info: updates.ownSession(caller) };

    const followed = connections.find(caller.session)?.covered?.target;
    const place = store.venueOf(table, objid) ?? followed?.place ?? null;
    const readers: (Reader | null)[] = [readerOf(caller, { place: null, table: null }, store)];
    if (caller.qrcode) readers.push(readerOf(caller, { place: null, table: caller.qrcode }, store));
    else if (place)
        readers.push(
            table === 'SESSION' ? marksReader(caller, place) : readerOf(caller, { place, table: null }, store),
        );
    for (const reader of readers) {
        const row = reader && updates.views.one(reader, table, objid);
        if (!row) continue;
        const updated = table === 'SESSION' ? (sessions.lastUse(objid) ?? row.updated) : row.updated;
        return { info: { ...masked(reader, row), updated } };
    }
    throw new Refusal(ErrorCode.NotFound);
};
