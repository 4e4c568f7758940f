/*
 * Takes a request to its handler and turns the outcome into a reply. answer() has callOf() gather
 * what handlers work with, lets run() check the caller's rights and start the handler, then sends
 * the result. Whatever is thrown on the way, by a check or by a handler, ends in the catch there
 * and becomes an error code.
 */
import { ErrorCode } from '@wire/errors';
import SQLite from 'better-sqlite3';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { Raw, Refusal, type Answer, type Call, type Request, type Services } from './answer';
import { readBody } from './body';
import { packed } from './compression';
import { networkOf } from './network';
import { askingSession, readQuery } from './query';
import { isStaff } from '../rights/caller';

/** Checks who asks, runs the handler, and brings what it returns or throws into the form that the applications read. */
export async function answer(
    path: string,
    entry: Request,
    request: FastifyRequest,
    reply: FastifyReply,
    services: Services,
) {
    try {
        const result = await run(entry, callOf(request, services));
        if (!(result instanceof Raw)) {
            // Some answers hold keys, which must not stay in the memory of a browser.
            reply.header('cache-control', 'no-store');
            // The result is spread last, so an errorcode of its own would replace Success.
            return await reply.send({ errorcode: ErrorCode.Success, ...result });
        }
        const data = typeof result.data === 'string' ? await packed(result.data, request, reply) : result.data;
        return await reply.code(result.status).headers(result.headers).type(result.type).send(data);
    } catch (error) {
        // A refusal is an expected outcome and leaves no trace in the log.
        if (error instanceof Refusal) return reply.send({ errorcode: error.errorcode });
        // The address stays out of the log: its parameters hold session ids and password codes.
        console.error(`[SERVER] ${path}`, error);
        return reply.send({ errorcode: error instanceof SQLite.SqliteError ? ErrorCode.Database : ErrorCode.Generic });
    }
}

function callOf(request: FastifyRequest, services: Services): Call {
    const url = request.raw.url ?? '';
    const caller = services.sessions.identify(askingSession(url));
    // A missing body becomes an empty buffer, so raw can be used without a check.
    const raw = Buffer.isBuffer(request.body) ? request.body : Buffer.alloc(0);
    return {
        ...services,
        query: readQuery(url),
        raw,
        name: (request.params as { name?: string }).name ?? '',
        from: networkOf(request.ip),
        caller,
        json: () => readBody(raw, caller),
    };
}

/**
 * Falls through from the weakest need to the strongest, handing on more at each step. What gets
 * past "account" concerns a place.
 */
function run(entry: Request, call: Call): Answer | Promise<Answer> {
    if (entry.needs === 'nothing') return entry.handler(call);
    const caller = call.caller;
    if (!caller) throw new Refusal(ErrorCode.NotAuthorized);
    if (entry.needs === 'session') return entry.handler({ ...call, caller });
    if (entry.needs === 'account') {
        if (!caller.user) throw new Refusal(ErrorCode.NotAuthorized);
        return entry.handler({ ...call, caller, user: caller.user });
    }
    const place = call.query.place;
    // "42" passes; "4a", an empty text and 16 digits are refused before roleAt() is asked.
    if (!place || !/^\d{1,15}$/.test(place)) throw new Refusal(ErrorCode.InvalidParameters);
    const role = caller.roleAt(place);
    if (role === 'stranger') throw new Refusal(ErrorCode.NotAuthorized);
    if (entry.needs === 'staff' && !isStaff(role)) throw new Refusal(ErrorCode.NotAuthorized);
    if (entry.needs === 'owner' && role !== 'owner') throw new Refusal(ErrorCode.NotAuthorized);
    return entry.handler({ ...call, caller, place, role });
}
