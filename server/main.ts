import { startServer } from './server';
import { settingsFrom } from './settings';

const settings = settingsFrom(process.env);
const server = await startServer(settings).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EADDRINUSE') throw error;
    console.error(`Another program uses port ${settings.port}. Set PORT to a free one, such as PORT=8090.`);
    process.exit(1);
});
console.log(`Zentabo is open at ${server.url}`);

for (const signal of ['SIGTERM', 'SIGINT'] as const) {
    process.once(signal, () => void server.close().then(() => process.exit(0)));
}
