import type { FastifyReply, FastifyRequest } from 'fastify';
import { promisify } from 'node:util';
import { constants, gzip } from 'node:zlib';

const pack = promisify(gzip);

/** Below this an answer fits into a few packets anyway. */
const WORTH_IT = 8 * 1024;

/** Packs an answer for the way through the air. On the same machine that would only take time. */
export async function packed(text: string, request: FastifyRequest, reply: FastifyReply): Promise<string | Buffer> {
    const isNear = /^(::ffff:)?127\.|^::1$/.test(request.ip);
    const understands = /\bgzip\b/.test(String(request.headers['accept-encoding']));
    if (isNear || !understands || text.length < WORTH_IT) return text;
    reply.header('content-encoding', 'gzip');
    return pack(text, { level: constants.Z_BEST_SPEED });
}
