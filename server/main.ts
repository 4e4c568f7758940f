import { startServer } from './server';
import { settingsFrom } from './settings';

const server = await startServer(settingsFrom(process.env));
console.log(`Zentabo is open at ${server.url}`);

for (const signal of ['SIGTERM', 'SIGINT'] as const) {
    process.once(signal, () => void server.close().then(() => process.exit(0)));
}
