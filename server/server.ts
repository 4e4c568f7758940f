import { ErrorCode } from '@wire/errors';
import fastify, { type FastifyError, type FastifyInstance, type FastifyRequest } from 'fastify';
import { mkdirSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { Accounts } from './accounts/accounts';
import { Postman } from './accounts/postman';
import { Sessions } from './accounts/sessions';
import { Afterwards } from './upkeep/afterwards';
import { FEW_WORDS, type Services } from './http/answer';
import { serveApplication } from './http/application';
import { Backups, restoreBackup } from './upkeep/backups';
import { UPLOAD_MS } from './http/body';
import { Books } from './books/books';
import { answer } from './http/dispatch';
import { fillWithDemo } from './upkeep/fill';
import { dropKeys } from './files';
import { DataFolder } from './folder';
import { keepHouse } from './upkeep/housekeeping';
import { hold } from './http/load';
import { Maintenance } from './upkeep/maintenance';
import { addUp } from './merging/add-up';
import { networkOf } from './http/network';
import { keepSigning } from './orders/document-signing';
import { checkOrders } from './orders/order-check';
import { keepPrinting, printWaiting } from './orders/slips';
import { allowOrigins } from './http/origins';
import { Printers } from './printing/printers';
import { askingSession } from './http/query';
import { requests } from './requests';
import type { Caller } from './rights/caller';
import type { Settings } from './settings';
import { Site } from './site';
import { unchecked, unsummed } from './store/guest-orders';
import { Logins } from './store/logins';
import { dropForeignLog, holdFolder } from './store/database';
import { Numbers } from './store/numbers';
import { Store } from './store/store';
import { TaxOffice } from './taxes/tax-office';
import { Connections } from './sync/connections';
import { Updates } from './sync/updates';

export interface Server {
    /** The address of the application, with a slash at its end. */
    readonly url: string;
    close(): Promise<void>;
}

/** The largest body of guests, and of accounts that nobody has proved, in bytes. */
const MOST_OUTSIDE = 4 * 1024 * 1024;
/** How long a few words may take to arrive, and how long an answer waits for somebody who takes nothing of it. */
const [WORDS_MS, UNTAKEN_MS] = [30_000, 60_000];
/** How long answers under way may take when the server stops. */
const CLOSING = 2000;

export async function startServer(settings: Settings): Promise<Server> {
    mkdirSync(settings.dataDir, { recursive: true, mode: 0o700 });
    const letGo = holdFolder(settings.dataDir);
    dropForeignLog(join(settings.dataDir, 'zentabo.sqlite'));
    restoreBackup(settings.dataDir);
    const site = new Site(settings, new DataFolder(settings.dataDir));
    const store = new Store(join(settings.dataDir, 'zentabo.sqlite'));
    const sessions = new Sessions(store, new Logins(store));
    const accounts = new Accounts(store, site, sessions);
    const connections = new Connections(store);
    const updates = new Updates(store, sessions);
    const maintenance = new Maintenance(store);
    const numbers = new Numbers(store);
    const books = new Books(store);
    const taxOffice = new TaxOffice(store, site.folder, books);
    const services: Services = {
        store,
        site,
        sessions,
        accounts,
        numbers,
        books,
        taxOffice,
        connections,
        updates,
        maintenance,
        afterwards: new Afterwards(),
    };
    sessions.onEnd(session => connections.close(session));
    await fillWithDemo(services);

    const app = fastify({
        http: { headersTimeout: 15_000, connectionsCheckingInterval: 5000 },
        requestTimeout: UPLOAD_MS,
        forceCloseConnections: 'idle',
        // Behind a web server on this machine all would share one address, and be stopped for the guesses of one.
        trustProxy: 'loopback',
    });
    let open!: () => void;
    const ready = new Promise<void>(resolve => (open = resolve));
    app.addHook('onRequest', () => ready);
    allowOrigins(app, site);
    serveRequests(app, services);
    if (settings.appDir) await serveApplication(app, settings.appDir, site);
    await app.listen({ port: settings.port, host: settings.host });
    const { port } = app.server.address() as AddressInfo;
    site.url = settings.publicUrl ?? `http://${reachable(settings.host)}:${port}/`;
    store.moveTo(site.root);
    dropKeys(site.folder, store);
    // A server that was stopped in the middle of an order ends it before anybody sees that: it may go back to its guest.
    await checkOrders(
        unchecked(store).map(id => [id, { isFilled: true, seen: [] }]),
        services,
    );
    await addUp(unsummed(store), services);
    if (settings.printServer) site.printers = new Printers(site.folder, settings.printServer);
    open();
    printWaiting(services);
    const endSigning = keepSigning(services);
    const endHousekeeping = keepHouse(sessions);
    const postman = new Postman(site);
    const backups = settings.backups ? new Backups(settings.dataDir, store, settings.backups) : null;
    const endPrinting = keepPrinting(services);
    return {
        url: site.url,
        async close() {
            endHousekeeping();
            await backups?.close();
            endPrinting();
            endSigning();
            connections.stop();
            await maintenance.stop();
            // Browsers open connections ahead of need, and one on which nothing was ever asked counts as busy.
            const limit = setTimeout(() => app.server.closeAllConnections(), CLOSING);
            await app.close();
            clearTimeout(limit);
            await services.afterwards.finish();
            await postman.close();
            await site.printers?.close();
            sessions.close();
            store.close();
            letGo();
        },
    };
}

/** A server that listens everywhere needs an address that a phone can open: it stands in the codes of the tables. */
function reachable(host: string): string {
    if (host !== '0.0.0.0' && host !== '::') return host.includes(':') ? `[${host}]` : host;
    const addresses = Object.values(networkInterfaces()).flatMap(list => list ?? []);
    return addresses.find(({ family, internal }) => family === 'IPv4' && !internal)?.address ?? 'localhost';
}

function serveRequests(app: FastifyInstance, services: Services): void {
    // What a body is, only its own request knows: JSON arrives under any content type.
    app.removeAllContentTypeParsers();
    app.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, body, done) => done(null, body));
    // Applications take every other status than 200 for a broken connection.
    app.setErrorHandler((error: FastifyError, request, reply) => {
        if (!request.url.startsWith('/zbo-server/')) return reply.send(error);
        if (!error.statusCode || error.statusCode >= 500) console.error('[SERVER]', error);
        return reply.code(200).send({ errorcode: ErrorCode.InvalidParameters });
    });
    for (const [path, entry] of Object.entries(requests)) {
        app.route({
            method: ['GET', 'POST'],
            url: `/zbo-server/${path}`,
            bodyLimit: entry.takes,
            // Nobody's body is kept in memory before it is known who sends it.
            onRequest: async (request, reply) => {
                const caller = services.sessions.identify(askingSession(request.url));
                if (entry.needs !== 'nothing' && !caller) return reply.send({ errorcode: ErrorCode.NotAuthorized });
                const { 'content-length': length, 'transfer-encoding': parts } = request.headers;
                const size = Number(length ?? (parts ? entry.takes : 0));
                if (size > MOST_OUTSIDE && services.store.get('USER', caller?.user)?.status !== 'AC') {
                    return reply.send({ errorcode: ErrorCode.InvalidParameters });
                }
                if (!hold(senderOf(caller, request), size, reply.raw)) return reply.code(503).send();
                if (entry.takes <= FEW_WORDS) endLate(request.raw, reply.raw);
                return undefined;
            },
            onSend: async (request, reply, data) => {
                reply.raw.setTimeout(UNTAKEN_MS);
                const caller = services.sessions.identify(askingSession(request.url));
                const size = typeof data === 'string' || Buffer.isBuffer(data) ? data.length : 0;
                if (hold(senderOf(caller, request), size, reply.raw)) return data;
                reply.code(503);
                return '';
            },
            handler: (request, reply) => answer(path, entry, request, reply, services),
        });
    }
}

/** Whose requests count together: those of one account or one table, or else of one address. */
function senderOf(caller: Caller | null, { ip }: FastifyRequest): string {
    return caller ? `${caller.user} ${caller.qrcode}` : networkOf(ip);
}

/** Ends a connection whose few words don't come. */
function endLate(request: IncomingMessage, answer: ServerResponse): void {
    const limit = setTimeout(() => request.complete || request.destroy(), WORDS_MS);
    answer.once('close', () => clearTimeout(limit));
}
