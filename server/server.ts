import { ErrorCode } from '@wire/errors';
import fastify, { FastifyInstance } from 'fastify';
import fastifyStatic from '@fastify/static';
import { existsSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { Refusal } from './answer';
import { requests } from './requests';
import type { Settings } from './settings';

export interface Server {
    /** The address of the application, with a slash at its end. */
    readonly url: string;
    close(): Promise<void>;
}

export async function startServer(settings: Settings): Promise<Server> {
    const app = fastify({ bodyLimit: 32 * 1024 * 1024, forceCloseConnections: 'idle' });
    serveRequests(app);
    if (settings.appDir && existsSync(settings.appDir)) await serveApplication(app, settings.appDir);
    await app.listen({ port: settings.port, host: settings.host });
    const { port } = app.server.address() as AddressInfo;
    return { url: settings.publicUrl ?? `http://${settings.host}:${port}/`, close: () => app.close() };
}

function serveRequests(app: FastifyInstance): void {
    for (const [path, handler] of Object.entries(requests)) {
        app.route({
            method: ['GET', 'POST'],
            url: `/zbo-server/${path}`,
            handler: async request => {
                const query = request.query as Record<string, string>;
                try {
                    return { errorcode: ErrorCode.Success, ...(await handler({ query, body: request.body })) };
                } catch (error) {
                    if (error instanceof Refusal) return { errorcode: error.errorcode };
                    console.error(`[SERVER] ${path}`, error);
                    return { errorcode: ErrorCode.Generic };
                }
            },
        });
    }
}

/** The application's pages; an address that names no file opens the application, whose router knows it. */
async function serveApplication(app: FastifyInstance, root: string): Promise<void> {
    await app.register(fastifyStatic, { root, wildcard: true });
    app.setNotFoundHandler((request, reply) => {
        const path = request.url.split('?')[0];
        if (path.startsWith('/zbo-server/') || /\.\w+$/.test(path)) return reply.code(404).send();
        return reply.sendFile('index.html');
    });
}
