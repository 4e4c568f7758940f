import { ErrorCode } from '@wire/errors';
import { fromServerTime, toServerTime } from '@wire/time';
import { Raw, Refusal, type Handler, type PlaceCall, type SessionCall } from '../../http/answer';
import { id } from '../../http/input';
import { isStaff, type Role } from '../../rights/caller';
import { COLUMNS } from '../../store/activity';
import { Reports, type Span } from '../../store/reports';

const MOST_IDS = 20_000;

/** Rows are kept as JSON, so they are put together without reading them. */
function written(field: string, rows: readonly string[], timestamp?: number): Raw {
    const rest = timestamp === undefined ? '' : `,"timestamp":${timestamp}`;
    return new Raw('application/json; charset=utf-8', `{"errorcode":0,"${field}":[${rows.join()}]${rest}}`);
}

/** Times come in seconds and may have a fraction; rows have whole seconds. */
function spanOf({ query }: SessionCall): Span {
    const [since, until] = [query.dateini, query.dateend].map(text => {
        const seconds = Math.ceil(Number(text ?? NaN));
        if (!(seconds >= 0 && seconds < 1e11)) throw new Refusal(ErrorCode.InvalidParameters);
        return toServerTime(seconds * 1000);
    });
    return { since, until };
}

/** A rising number; the answer that gave it was complete up to that change. */
function stampOf({ query }: SessionCall): number {
    const stamp = Number(query.timestamp ?? 0);
    return Number.isSafeInteger(stamp) && stamp > 0 ? stamp : 0;
}

export const ticketList: Handler<PlaceCall> = call => {
    const timestamp = call.store.answered();
    const by = call.query.updated === 'true' ? 'updated' : 'created';
    return written('tickets', new Reports(call.store).tickets(call.place, spanOf(call), by, stampOf(call)), timestamp);
};

export const ticketDetails: Handler<SessionCall> = call => {
    const tickets = idsIn(call);
    allow(call, 'TICKET', tickets, isStaff);
    return written('updates', new Reports(call.store).ticketDetails(tickets));
};

export const productList: Handler<PlaceCall> = call => {
    const timestamp = call.store.answered();
    const [reports, span, stamp] = [new Reports(call.store), spanOf(call), stampOf(call)];
    const products = reports.products(call.place, span, stamp);
    // Who has no list yet holds nothing that could have to go.
    return { products, unsold: stamp > 0 ? reports.unsold(call.place, span, stamp) : [], timestamp };
};

export const productDetails: Handler<SessionCall> = call => {
    const products = idsIn(call);
    const [place] = allow(call, 'PRODUCT', products, role => role === 'owner');
    const span = spanOf(call);
    return written('updates', place ? new Reports(call.store).productDetails(place, products, span) : []);
};

export const activityLog: Handler<PlaceCall> = ({ query, place, books }) => {
    const { ini, end } = query;
    if (!ini || !end || !fromServerTime(ini) || !fromServerTime(end)) throw new Refusal(ErrorCode.InvalidParameters);
    return { header: COLUMNS, reglog: books.activity.between(place, ini, end) };
};

function idsIn({ json }: SessionCall): string[] {
    const body = json();
    if (!Array.isArray(body) || body.length > MOST_IDS) throw new Refusal(ErrorCode.InvalidParameters);
    return body.map(id);
}

/** Refuses the request unless the caller's role fits at the venue of every row; answers the venues. */
function allow(
    { store, caller }: SessionCall,
    table: 'TICKET' | 'PRODUCT',
    ids: readonly string[],
    fits: (role: Role) => boolean,
): string[] {
    const places = new Set(ids.map(entry => store.venueOf(table, entry)).filter(place => place !== null));
    if (![...places].every(place => fits(caller.roleAt(place)))) throw new Refusal(ErrorCode.NotAuthorized);
    return [...places];
}
