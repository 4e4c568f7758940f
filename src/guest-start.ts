// The first code on a guest's phone. It asks for the session, and for the texts, while the application still loads.
import type { SynchronizeAnswer } from '@wire/records';
import { uuidv4 } from '@wire/uuid';
import { AppConstants } from './app/app-constants';
import { FetchAsset } from './app/modules/common/fetch-asset';
import { startLanguage } from './app/modules/common/start-language';
import { timeLimit } from './app/modules/common/time-limit';
import { DEVICE } from './app/modules/store/device-key';
import type { Answer } from './app/modules/sync/requests';

const LIMIT_MS = 15_000;

async function askForSession(device: string, table: string, auth: string) {
    const query = new URLSearchParams({ device, session: 'null', lang: startLanguage().toUpperCase(), rows: '1' });
    const answer = await fetch(`${AppConstants.baseURL}guest/access.php?${query}`, {
        method: 'POST',
        headers: { Accept: 'text/html', 'Content-Type': 'application/x-www-form-urlencoded' },
        body: JSON.stringify({ auth, table }),
        credentials: 'include',
        signal: timeLimit(LIMIT_MS),
    });
    return answer.json();
}

/** What shows it still loads. */
function bringPhoto(answer: Answer | null): void {
    const first = answer?.first as Record<string, SynchronizeAnswer> | undefined;
    const venue = first?.QRCODE.updates.find(({ table }) => table === 'PLACE');
    if (!venue?.photo) return;
    const picture = new Image();
    // As the page asks for it: otherwise the browser would fetch it a second time.
    picture.crossOrigin = 'anonymous';
    picture.src = `${AppConstants.baseURL}upload/${venue.photo as string}`;
}

const query = new URLSearchParams(location.search);
const [table, auth] = [query.get('table'), query.get('validQR')];
// With a token the phone still has a session.
if (table && auth && !query.has('token')) {
    const device = localStorage.getItem(DEVICE) ?? uuidv4();
    const answer = askForSession(device, table, auth).catch(() => null);
    globalThis.zboEarlyAccess = { device, table, auth, answer };
    void answer.then(bringPhoto);
}
const texts = ['base', 'guest'].map(module => `assets/lang/${module}/${startLanguage()}.json`);
// Safari would load again what the page only announces.
globalThis.zboEarlyAssets = Object.fromEntries(texts.map(path => [path, FetchAsset(path)]));
