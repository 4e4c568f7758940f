/*
 * Starts the server from the environment and closes it in order on a signal or when its starter is
 * gone.
 */
import { startServer, type Server } from './server';
import { settingsFrom } from './settings';
import { remedyFor, StartFault } from './start-fault';

async function open(): Promise<Server> {
    const settings = settingsFrom(process.env);
    return startServer(settings).catch((error: unknown) => {
        const remedy = remedyFor(error, settings);
        throw remedy ? new StartFault(remedy) : error;
    });
}

/**
 * A fault with a known remedy shows just that text; another error keeps its stack.
 */
const server = await open().catch((error: unknown) => {
    if (!(error instanceof StartFault)) throw error;
    console.error(error.message);
    process.exit(1);
});
console.log(`Zentabo is open at ${server.url}`);

const close = (): void => void server.close().then(() => process.exit(0));
// A second signal of the same kind meets no handler and ends the process at once.
for (const signal of ['SIGTERM', 'SIGINT'] as const) process.once(signal, close);

// npm starts a shell that starts this: a signal ends the shell, and would leave the server behind, unseen.
const starter = process.ppid;
if (process.env.npm_lifecycle_event) {
    const watch = setInterval(() => {
        if (process.ppid === starter) return;
        clearInterval(watch);
        close();
    }, 1000);
    // The timer alone must not keep the process alive.
    watch.unref();
}
