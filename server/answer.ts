import { ErrorCode } from '@wire/errors';

/** A request that ends with an error code. Everything else that is thrown is a fault of the server's own. */
export class Refusal extends Error {
    constructor(readonly errorcode: ErrorCode) {
        super(`refused with ${errorcode}`);
    }
}

/** What a handler gets to know of its request. */
export interface Call {
    /** The request's own parameters; the last of a repeated name counts. */
    readonly query: Readonly<Record<string, string>>;
    readonly body: unknown;
}

/** Answers one request. `errorcode` 0 is added to an answer that names none. */
export type Handler = (call: Call) => object | Promise<object>;
