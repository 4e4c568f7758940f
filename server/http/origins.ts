import type { FastifyInstance } from 'fastify';
import type { Site } from '../site';

/** The phone applications run under these origins. */
const SHELLS = ['capacitor://localhost', 'https://localhost', 'http://localhost'];

/** Lets the application's own pages, and no others, read the answers from another origin. */
export function allowOrigins(app: FastifyInstance, site: Site): void {
    const isOurs = (origin: string): boolean => {
        if (SHELLS.includes(origin) || site.settings.origins?.includes(origin)) return true;
        if (origin === new URL(site.url).origin) return true;
        // A developer's page comes from another port of the same machine.
        return isLoopback(site.settings.host) && isLoopback(new URL(origin).hostname);
    };
    app.addHook('onRequest', async (request, reply) => {
        const { origin } = request.headers;
        reply.header('x-content-type-options', 'nosniff');
        reply.header('x-frame-options', 'SAMEORIGIN');
        // The application's own files are for its own pages alone. A browser names an origin when it imports them, and
        // none when it fetches them: it would load each one twice.
        const isFile = !request.url.startsWith('/zbo-server/');
        reply.header('vary', isFile ? 'accept-encoding' : 'origin, accept-encoding');
        if (isFile) return;
        if (!origin || !URL.canParse(origin) || !isOurs(origin)) return;
        reply.header('access-control-allow-origin', origin);
        reply.header('access-control-allow-credentials', 'true');
        if (request.method !== 'OPTIONS') return;
        reply.header('access-control-allow-methods', 'GET, HEAD, POST');
        reply.header('access-control-allow-headers', 'Accept, Content-Type');
        reply.header('access-control-max-age', '86400');
    });
    app.options('/zbo-server/*', (_request, reply) => reply.code(204).send());
}

export const isLoopback = (host: string): boolean => ['127.0.0.1', 'localhost', '::1', '[::1]'].includes(host);
