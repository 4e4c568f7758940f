import { createServer, request, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';

/** What the network of a hotel answers before somebody has agreed to its terms. */
const LOGIN_PAGE = '<!doctype html><title>Wi-Fi</title><h1>Welcome to our Wi-Fi</h1>';

export type Fault = 'cut' | 'login page' | 'silence';

/**
 * A line to a server that spoils the first request for each file or request that `spoils` names. It plays the browsers
 * that remember, too, unless told otherwise: a module whose import was spoilt once stays missing for as long as its page
 * lives.
 */
export async function poorLine(server: string, fault: Fault, spoils: (path: string) => boolean, remembers = true) {
    const port = Number(new URL(server).port);
    const spoilt = new Set<string>();
    const missing = new Set<string>();
    const open = new Set<ServerResponse>();
    let isDead = false;

    function spoil(answer: ServerResponse): void {
        if (fault === 'cut') answer.socket?.destroy();
        if (fault === 'login page') answer.writeHead(200, { 'content-type': 'text/html' }).end(LOGIN_PAGE);
    }

    function pass(asked: IncomingMessage, answer: ServerResponse): void {
        const { method, headers, url: path } = asked;
        open.add(answer);
        const onward = request({ host: '127.0.0.1', port, path, method, headers }, given => {
            if (!open.delete(answer)) return;
            answer.writeHead(given.statusCode!, given.headers);
            given.pipe(answer);
        });
        onward.on('error', () => answer.destroy());
        answer.on('close', () => onward.destroy());
        asked.pipe(onward);
    }

    const line = createServer((asked, answer) => {
        if (isDead) return;
        const path = asked.url!.split('?')[0];
        const isImport = asked.headers['sec-fetch-dest'] === 'script';
        if (missing.has(path) && isImport) return spoil(answer);
        if (spoilt.has(path) || !spoils(path)) return pass(asked, answer);
        spoilt.add(path);
        if (isImport && remembers) missing.add(path);
        spoil(answer);
    });
    const sockets = new Set<Socket>();
    line.on('connection', socket => sockets.add(socket.on('close', () => sockets.delete(socket))));
    await new Promise<void>(resolve => line.listen(0, '127.0.0.1', resolve));
    return {
        url: `http://127.0.0.1:${(line.address() as AddressInfo).port}/`,
        /** What was spoilt so far. */
        spoilt,
        /** What is under way dies without a word, as on a phone that has slept or changed its cell. */
        forget: () => open.clear(),
        /** Until it revives, the line swallows all that is asked, as at the far end of a beach; that stays unanswered. */
        die() {
            isDead = true;
            open.clear();
        },
        revive() {
            isDead = false;
        },
        close() {
            line.close();
            for (const socket of sockets) socket.destroy();
        },
    };
}
