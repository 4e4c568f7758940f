import fastifyStatic from '@fastify/static';
import type { FastifyInstance } from 'fastify';
import { existsSync } from 'node:fs';

/** The application's pages; an address that names no file opens the application, whose router knows it. */
export async function serveApplication(app: FastifyInstance, root: string): Promise<void> {
    if (!existsSync(root)) return;
    await app.register(fastifyStatic, { root, wildcard: true });
    app.setNotFoundHandler((request, reply) => {
        const path = request.url.split('?')[0];
        if (path.startsWith('/zbo-server/') || /\.\w+$/.test(path)) return reply.code(404).send();
        return reply.sendFile('index.html');
    });
}
