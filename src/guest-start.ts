// The first code on a guest's phone. It asks for the session, and for the texts, while the application still loads.
import { uuidv4 } from '@wire/uuid';
import { AppConstants } from './app/app-constants';
import { startLanguage } from './app/modules/common/start-language';
import { DEVICE } from './app/modules/store/device-key';

const LIMIT_MS = 15_000;

async function askForSession(device: string, table: string, auth: string) {
    const query = new URLSearchParams({ device, session: 'null', lang: startLanguage().toUpperCase(), rows: '1' });
    const answer = await fetch(`${AppConstants.baseURL}guest/access.php?${query}`, {
        method: 'POST',
        headers: { Accept: 'text/html', 'Content-Type': 'application/x-www-form-urlencoded' },
        body: JSON.stringify({ auth, table }),
        credentials: 'include',
        signal: AbortSignal.timeout(LIMIT_MS),
    });
    return answer.json();
}

function preload(address: string): void {
    const link = Object.assign(document.createElement('link'), { rel: 'preload', as: 'fetch', crossOrigin: '' });
    link.href = address;
    document.head.append(link);
}

const query = new URLSearchParams(location.search);
const [table, auth] = [query.get('table'), query.get('validQR')];
// With a token the phone still has a session.
if (table && auth && !query.has('token')) {
    const device = localStorage.getItem(DEVICE) ?? uuidv4();
    const answer = askForSession(device, table, auth).catch(() => null);
    globalThis.zboEarlyAccess = { device, table, auth, answer };
}
for (const module of ['base', 'guest']) preload(`assets/lang/${module}/${startLanguage()}.json`);
