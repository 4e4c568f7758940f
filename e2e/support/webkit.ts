import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { createInterface } from 'node:readline';
import { expect, onTestFinished } from 'vitest';
import { findProgram } from '../../server/upkeep/find-program';
import { installPackage } from '../../tools/install-package';
import { PHONE } from './devices';

const PACKAGES = { WebKitWebDriver: 'webkit2gtk-driver', Xvfb: 'xvfb' };
/** The name under which the driver's protocol hands out elements. */
const ELEMENT = 'element-6066-11e4-a52e-4f735466cecf';

/** What a person sees of this name, and where it can be tapped: a dialog that still opens takes no taps. */
const SHOWN = `
    const all = [...document.querySelectorAll('[data-id="' + arguments[0] + '"]')];
    const shown = all.find(element => element.checkVisibility({ visibilityProperty: true }));
    shown.scrollIntoView({ block: 'nearest' });
    const place = shown.getBoundingClientRect();
    const top = document.elementFromPoint(place.x + place.width / 2, place.y + place.height / 2);
    return [shown, shown.contains(top) ? JSON.stringify(place) : null];`;

/** Whether this machine has the engine of iPhones. On Debian it is installed when this runs as root. */
export function hasWebKit(): boolean {
    try {
        return Object.entries(PACKAGES).every(([program, name]) => findProgram(program) ?? installPackage(name));
    } catch (error) {
        console.warn('WebKit can not be installed:', error);
        return false;
    }
}

/** A browser with the engine of iPhones, as wide as a phone. Its driver speaks HTTP. */
export class WebKit {
    private constructor(private _address: string) {}

    /** It ends with the test. */
    static async launch(): Promise<WebKit> {
        const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '800x900x24', '-nolisten', 'tcp'], {
            stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
        });
        onTestFinished(() => void screen.kill());
        const [display] = await once(createInterface(screen.stdio[3] as NodeJS.ReadableStream), 'line');
        const port = await freePort();
        const env = { ...process.env, DISPLAY: `:${display}`, LANGUAGE: 'es' };
        const driver = spawn('WebKitWebDriver', [`--port=${port}`], { stdio: 'ignore', env });
        onTestFinished(() => void driver.kill());
        const browser = new WebKit(`http://127.0.0.1:${port}/`);
        await expect.poll(() => browser._ask('GET', 'status').catch(() => null)).toBeTruthy();
        const { sessionId } = await browser._ask('POST', 'session', { capabilities: {} });
        browser._address += `session/${sessionId}/`;
        onTestFinished(() => browser._ask('DELETE', ''));
        await browser._ask('POST', 'window/rect', PHONE.viewport!);
        return browser;
    }

    async open(url: string): Promise<void> {
        await this._ask('POST', 'url', { url });
    }

    /** Runs a script within the page. */
    run(script: string, ...args: unknown[]) {
        return this._ask('POST', 'execute/sync', { script, args });
    }

    /** Ends once a person sees something of this name. */
    async sees(id: string): Promise<void> {
        await expect.poll(() => this.run(SHOWN, id).catch(() => null), { message: id }).toBeTruthy();
    }

    /** Taps on what a person sees of these names, one after the other, as soon as each stands still. */
    async tap(...ids: string[]): Promise<void> {
        for (const id of ids) {
            let before = '';
            const tap = async () => {
                const [element, place] = await this.run(SHOWN, id);
                if (!place || place !== before) return void (before = place);
                await this._ask('POST', `element/${element[ELEMENT]}/click`, {});
                return true;
            };
            await expect.poll(() => tap().catch(String), { message: id }).toBe(true);
        }
    }

    // Each request has an answer of its own.
    // eslint-disable-next-line @typescript-eslint/no-explicit-any
    private async _ask(method: string, path: string, body?: object): Promise<any> {
        const answer = await fetch(this._address + path, { method, body: JSON.stringify(body) });
        const { value } = await answer.json();
        if (!answer.ok) throw new Error(`${path}: ${value.error} ${value.message}`);
        return value;
    }
}

async function freePort(): Promise<number> {
    const server = createServer().listen(0, '127.0.0.1');
    await once(server, 'listening');
    const { port } = server.address() as AddressInfo;
    server.close();
    return port;
}
