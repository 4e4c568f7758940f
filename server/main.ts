import { startServer } from './server';
import { settingsFrom } from './settings';
import { remedyFor } from './start-fault';

const settings = settingsFrom(process.env);
const server = await startServer(settings).catch((error: unknown) => {
    const remedy = remedyFor(error, settings);
    if (!remedy) throw error;
    console.error(remedy);
    process.exit(1);
});
console.log(`Zentabo is open at ${server.url}`);

for (const signal of ['SIGTERM', 'SIGINT'] as const) {
    process.once(signal, () => void server.close().then(() => process.exit(0)));
}
