// Mends what the offline worker does where it has to store the whole application, or another version of it.
import { readFile, writeFile } from 'node:fs/promises';

const FILE = 'dist/app/ngsw-worker.js';
const AGAIN_MS = 10_000;

const CHANGES = [
    // What the server says is not for keeping, but its pictures are. The worker would go on with requests that the page has
    // given up, and a browser has six connections to a server: after minutes on a dead line all were taken, and the orders
    // waited on, although the line was back. They still wake it: it has no other sign to go on with what it has to store.
    [
        'if (req.headers.has("ngsw-bypass")',
        String.raw`if (/\/zbo-server\/(?!upload\/|avatar\/|catalog\/image\/)/.test(requestUrlObj.path)) {
        event.waitUntil(this.ensureInitialized(event).catch(() => {}).then(() => this.idle.trigger()));
        return;
      }
      if (req.headers.has("ngsw-bypass")`,
    ],
    // Who takes an update back, or brings it again, has a version that the browser still holds: it counts as new, too.
    [
        'if (this.versions.has(hash)) {\n          await this.notifyClientsAboutNoNewVersionDetected',
        'if (hash === this.latestHash) {\n          await this.notifyClientsAboutNoNewVersionDetected',
    ],
    // A new version that came in part, since the server or the network went away, leaves the stored one as good as it was.
    // It would no longer open, not even without a network.
    [
        `while updating to manifest \${hash}\`);
        this.state = DriverReadyState.EXISTING_CLIENTS_ONLY;
        this.stateMessage = \`Degraded due to failed initialization: \${errorToString(err)}\`;`,
        'while updating to manifest ${hash}`);',
    ],
    // A missing list of files is no wish to have the application removed: somebody builds it anew, or the network of a
    // hotel answers in place of the server.
    [
        `if (res.status === 404) {
          await this.deleteAllCaches();
          await this.scope.registration.unregister();
        } else if (`,
        'if (',
    ],
    // At a local address it holds back every request until it has stored all, so that the first login of a new
    // installation would wait for seconds. Here it stores in the background, as everywhere else.
    ['if (isLocalhost(this.scope.registration.scope)) {', 'if (false) {'],
    // One file that is lost ends its work until the next start, and without a network the application doesn't open. It
    // goes on with what is missing instead.
    [
        'await appVersion.initializeFully();',
        `await appVersion.initializeFully();
          if (this.state === DriverReadyState.EXISTING_CLIENTS_ONLY && appVersion.manifestHash === this.latestHash) {
            this.state = DriverReadyState.NORMAL;
            this.stateMessage = "(nominal)";
          }`,
    ],
    [
        'await this.versionFailed(appVersion, err);\n        }\n      };',
        `await this.versionFailed(appVersion, err);
          setTimeout(() => this.scheduleInitialization(appVersion), ${AGAIN_MS});
        }
      };`,
    ],
    [
        'this.state = DriverReadyState.SAFE_MODE;\n        this.stateMessage',
        `this.state = DriverReadyState.SAFE_MODE;
        setTimeout(() => {
          this.state = DriverReadyState.NORMAL;
          this.initialized = null;
        }, ${AGAIN_MS});
        this.stateMessage`,
    ],
    // It notes which page has which version before it answers. On a full disk it can't, and the application would not open,
    // with or without a network. Without the note a page gets the latest version.
    ...[
        'this.clientVersionMap.set(client.id, this.latestHash);\n      ',
        'this.clientVersionMap.set(clientId, this.latestHash);\n          ',
        'this.clientVersionMap.set(event.resultingClientId, hash);\n              ',
    ].map(before => [`${before}await this.sync();`, `${before}await this.sync().catch(() => {});`]),
];

let worker = await readFile(FILE, 'utf8');
for (const [before, after] of CHANGES) {
    if (worker.split(before).length !== 2) throw new Error(`${FILE} no longer holds this once: ${before}`);
    worker = worker.replace(before, () => after);
}
await writeFile(FILE, worker);
