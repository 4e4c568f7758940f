import fastifyStatic from '@fastify/static';
import type { FastifyInstance } from 'fastify';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { contentPolicy } from './content-policy';
import { isFileName } from '../folder';
import { NAMED_BY_CONTENT, keepParts } from './former-parts';
import type { Site } from '../site';

const YEAR = 365 * 24 * 60 * 60;

const PAGE = /\.html(\.br|\.gz)?$/;
const PACKED = /\.(br|gz)$/;
const GUEST = /\/qr-access$/;

/** The application's pages; an address that names no file opens the application, whose router knows it. */
export async function serveApplication(app: FastifyInstance, root: string, site: Site): Promise<void> {
    if (!existsSync(root)) return;
    const former = site.folder.path('parts');
    keepParts(root, former);
    await app.register(fastifyStatic, {
        root,
        wildcard: true,
        // The build lays compressed twins beside the files.
        preCompressed: true,
        cacheControl: false,
        setHeaders(answer, path) {
            const lasting = NAMED_BY_CONTENT.test(path);
            answer.setHeader('cache-control', lasting ? `public, max-age=${YEAR}, immutable` : 'no-cache');
            if (PAGE.test(path)) {
                const page = readFileSync(path.replace(PACKED, ''), 'utf8');
                answer.setHeader('content-security-policy', contentPolicy(new URL(site.url).origin, page));
            }
        },
    });
    // A build for development has the common page alone.
    const guestPage = existsSync(join(root, 'guest.html')) ? 'guest.html' : 'index.html';
    app.setNotFoundHandler((request, reply) => {
        const path = request.url.split('?')[0];
        const name = path.slice(1);
        if (isFileName(name) && existsSync(join(former, name))) return reply.sendFile(name, former);
        if (path.startsWith('/zbo-server/')) return reply.code(404).send();
        // Somebody builds the application anew beneath this server: pages come as soon as they are there.
        if (!existsSync(join(root, 'index.html'))) return reply.code(503).header('refresh', '5').send('Zentabo ..');
        if (/\.\w+$/.test(path)) return reply.code(404).send();
        return reply.sendFile(GUEST.test(path) ? guestPage : 'index.html');
    });
}
