/**
 * How to add a request: write one handler in `requests/<its path>`, which returns the answer's fields, throws a `Refusal`
 * for an error code, or returns `Raw` where the answer is no JSON object. Then name it in `requests/index.ts`, inside the
 * declaration of who may ask: `anyone`, `session`, `account`, or, for the venue in the parameter `place`, `visitor`
 * (staff, guest or customer), `staff` or `owner`, with the size of its body where that is more than a few words. Those who
 * may not are answered before the handler runs.
 * Rows are read and written through `call.store`; several writes that belong together go into one `call.store.write`.
 */
import type { ErrorCode } from '@wire/errors';
import type { Readable } from 'node:stream';
import type { Accounts } from '../accounts/accounts';
import type { Sessions } from '../accounts/sessions';
import type { Afterwards } from '../upkeep/afterwards';
import type { Books } from '../books/books';
import type { Maintenance } from '../upkeep/maintenance';
import type { Caller, Role } from '../rights/caller';
import type { Site } from '../site';
import type { Numbers } from '../store/numbers';
import type { Store } from '../store/store';
import type { TaxOffice } from '../taxes/tax-office';
import type { Connections } from '../sync/connections';
import type { Updates } from '../sync/updates';

/** A request that ends with an error code. Everything else that is thrown is a fault of the server's own. */
export class Refusal extends Error {
    constructor(readonly errorcode: ErrorCode) {
        super(`refused with ${errorcode}`);
    }
}

/** An answer that is no JSON object with an `errorcode`: a file, a page, a bare value. */
export class Raw {
    constructor(
        readonly type: string,
        readonly data: string | Buffer | Readable,
        readonly status = 200,
        readonly headers: Readonly<Record<string, string>> = {},
    ) {}
}

/** A JSON value that stands alone, such as a list or `false`. */
export const bare = (value: unknown): Raw => new Raw('application/json; charset=utf-8', JSON.stringify(value));

export const redirect = (url: string): Raw => new Raw('text/plain', '', 302, { location: url });

/** What all handlers work with. */
export interface Services {
    readonly store: Store;
    readonly site: Site;
    readonly sessions: Sessions;
    readonly accounts: Accounts;
    readonly numbers: Numbers;
    readonly books: Books;
    readonly taxOffice: TaxOffice;
    readonly connections: Connections;
    readonly updates: Updates;
    readonly maintenance: Maintenance;
    readonly afterwards: Afterwards;
}

/** What a handler gets to know of its request. */
export interface Call extends Services {
    /** The request's own parameters; the last of a repeated name counts, and the text "null" counts as none. */
    readonly query: Readonly<Partial<Record<string, string>>>;
    /** Reads the JSON body, and refuses the request when it is none. Null without a body. */
    readonly json: () => unknown;
    /** The body as it came. */
    readonly raw: Buffer;
    /** The file that the address names, where the path of the request ends in `:name`. */
    readonly name: string;
    /** The address or network that asks, for limits. */
    readonly from: string;
    readonly caller: Caller | null;
}

export interface SessionCall extends Call {
    readonly caller: Caller;
}

export interface AccountCall extends SessionCall {
    /** The id of the caller's USER row. */
    readonly user: string;
}

export interface PlaceCall extends SessionCall {
    readonly place: string;
    readonly role: Exclude<Role, 'stranger'>;
}

export type Answer = object | Raw;
export type Handler<C extends Call = Call> = (call: C) => Answer | Promise<Answer>;

/** A request with the largest body that it takes, in bytes. */
export type Request = { readonly takes: number } & (
    | { readonly needs: 'nothing'; readonly handler: Handler }
    | { readonly needs: 'session'; readonly handler: Handler<SessionCall> }
    | { readonly needs: 'account'; readonly handler: Handler<AccountCall> }
    | { readonly needs: 'visitor' | 'staff' | 'owner'; readonly handler: Handler<PlaceCall> }
);

/** Enough for names, passwords and ids: bodies are kept in memory while they arrive. */
export const FEW_WORDS = 16 * 1024;

export const anyone = (handler: Handler, takes = FEW_WORDS): Request => ({ needs: 'nothing', handler, takes });
export const session = (handler: Handler<SessionCall>, takes = FEW_WORDS): Request => ({
    needs: 'session',
    handler,
    takes,
});
export const account = (handler: Handler<AccountCall>, takes = FEW_WORDS): Request => ({
    needs: 'account',
    handler,
    takes,
});
export const visitor = (handler: Handler<PlaceCall>, takes = FEW_WORDS): Request => ({
    needs: 'visitor',
    handler,
    takes,
});
export const staff = (handler: Handler<PlaceCall>, takes = FEW_WORDS): Request => ({ needs: 'staff', handler, takes });
export const owner = (handler: Handler<PlaceCall>, takes = FEW_WORDS): Request => ({ needs: 'owner', handler, takes });
