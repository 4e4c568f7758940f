import { ErrorCode } from '@wire/errors';
import { timingSafeEqual } from 'node:crypto';
import { Refusal, type Handler } from '../../answer';
import { Limit } from '../../accounts/limits';
import { id, record, text } from '../../input';

const attempts = new Limit(200, 600);
/** Every device of the staff hears of each session. More people than this don't sit down at a table from one network. */
const arrivals = new Limit(40, 600);

/** Opens a session for a guest who has scanned the code of a table. */
export const access: Handler = ({ json, query, from, store, sessions }) => {
    const body = record(json());
    const auth = Buffer.from(text(body.auth));
    attempts.check(from);
    const table = store.get('QRCODE', id(body.table));
    const code = Buffer.from((table?.authorization as string | null) ?? '');
    const venue = store.get('PLACE', table?.place as string);
    const isOpen = table && table.status !== 'DE' && venue?.status === 'AC';
    if (!isOpen || code.length !== auth.length || !timingSafeEqual(code, auth)) {
        attempts.count(from);
        throw new Refusal(ErrorCode.NotAuthorized);
    }
    arrivals.take(`${from} ${table.objid}`);
    return { session: sessions.open(query.device ?? '', { qrcode: table.objid }) };
};
