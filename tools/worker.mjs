// At a local address the offline worker holds back every request until it has stored the whole application, so that
// the first login of a new installation would wait for seconds. Here it stores in the background, as everywhere else.
import { readFile, writeFile } from 'node:fs/promises';

const FILE = 'dist/app/ngsw-worker.js';
const CHECK = 'if (isLocalhost(this.scope.registration.scope)) {';

const worker = await readFile(FILE, 'utf8');
if (!worker.includes(CHECK)) throw new Error(`${FILE} no longer asks whether it runs at a local address`);
await writeFile(FILE, worker.replace(CHECK, 'if (false) {'));
