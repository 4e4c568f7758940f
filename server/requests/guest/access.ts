import { ErrorCode } from '@wire/errors';
import { timingSafeEqual } from 'node:crypto';
import { Raw, Refusal, type Call, type Handler } from '../../http/answer';
import { Limit } from '../../accounts/limits';
import { id, record, text } from '../../http/input';
import { readerOf, type Target } from '../../rights/reading';
import { answerWith } from '../../sync/answer-text';

/**
 * Every device of the staff hears of each session. A bar may have one code on its counter, and all who come share its
 * network: more than this don't fit in.
 */
const arrivals = new Limit(500, 600);

/** Opens a session for a guest who has scanned the code of a table. Who scans it again goes on with what was ordered and paid. */
export const access: Handler = call => {
    const { json, query, from, store, sessions } = call;
    const body = record(json());
    const auth = Buffer.from(text(body.auth));
    const table = store.get('QRCODE', id(body.table));
    const code = Buffer.from((table?.authorization as string | null) ?? '');
    const venue = store.get('PLACE', table?.place as string);
    const isOpen = table && table.status !== 'DE' && venue?.status === 'AC';
    // Nobody can guess a code, and those who try share their line with the other guests.
    if (!isOpen || code.length !== auth.length || !timingSafeEqual(code, auth)) {
        throw new Refusal(ErrorCode.NotAuthorized);
    }
    const device = query.device ?? '';
    let session = sessions.seatedAt(table.objid, device);
    if (!session) {
        arrivals.take(`${from} ${table.objid}`);
        session = sessions.open(device, { qrcode: table.objid });
    }
    return query.rows === '1' ? withRows(session, table.objid, call) : { session };
};

/** The session, with the answers to what its device would ask next: for the session's own rows, then for its table's. */
function withRows(session: string, table: string, { sessions, store, updates }: Call): Raw {
    const caller = sessions.identify(session)!;
    const until = store.answered();
    const load = (target: Target) =>
        answerWith(updates.since(readerOf(caller, target, store)!, caller, 0), until, false, {
            refused: [],
            undecided: false,
        });
    const first = `{"SESSION":${load({ place: null, table: null })},"QRCODE":${load({ place: null, table })}}`;
    const text = `{"errorcode":0,"session":"${session}","first":${first}}`;
    return new Raw('application/json; charset=utf-8', text, 200, { 'cache-control': 'no-store' });
}
