import { once } from 'node:events';
import { request, type IncomingMessage } from 'node:http';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { networkInterfaces, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { readQuery } from '../http/query';
import { requests } from '../requests';
import { serve, type TestServer } from '../testing/serve';
import { follow, insert, openVenue } from '../testing/venue';

let server: TestServer;
beforeAll(async () => void (server = await serve()));
afterAll(() => server.close());

it.each(['{', '[]', '"{"', '{"username":["a"],"password":{}}', 'null'])(
    'answers the broken body %s with a code',
    async body => {
        expect((await server.device().ask('login/login.php', {}, body)).errorcode).toBe(5);
    },
);

const PARAMETERS =
    'table objid timestamp access url serial invoice calc uuid username old new value for size name color width height ' +
    'printer target drawer service rasppi dateini dateend ini end audit pemfile tickets action token payment email ' +
    'address latlng location center';

it('answers whatever it is asked, and never falls over it', async () => {
    const faults = vi.spyOn(console, 'error');
    const { owner, place } = await openVenue(server);
    const { device } = owner;
    const odd = [null, '', '1', '-1', '1e999', "1' OR '1'='1", '../../x', '%00', 'x'.repeat(6000)];
    const bodies = ['{', '{}', '[null, {}, [], 7]', '{"command":"INI","source":{}}', '[""]'];
    const ask = async (path: string, query: Record<string, string | null>, body?: string) => {
        const answer = await device.fetch(path.replace(':name', 'x.png'), query, body);
        expect(answer.status, path).toBeLessThan(500);
        await answer.arrayBuffer();
    };
    for (const path of Object.keys(requests).filter(path => path !== 'login/logout.php')) {
        for (const value of odd) {
            const query = Object.fromEntries(PARAMETERS.split(' ').map(name => [name, value]));
            // Without a body, a synchronisation waits for news.
            if (path !== 'model/synchronize.php') await ask(path, { ...query, place });
            await ask(path, { ...query, place: value }, '{}');
        }
        await Promise.all(bodies.map(body => ask(path, { place }, body)));
    }
    expect(faults.mock.calls).toEqual([]);
    faults.mockRestore();
});

it('answers a body that is too large with a code', async () => {
    const body = Buffer.alloc(33 * 1024 * 1024, ' ');
    const answer = await fetch(`${server.url}zbo-server/login/login.php`, { method: 'POST', body });
    expect(await answer.json()).toEqual({ errorcode: 5 });
});

it('reads no text that is made to be slow, whoever sends it', async () => {
    const { owner } = await openVenue(server);
    const parse = vi.spyOn(JSON, 'parse');
    for (const device of [server.device(), owner.device]) {
        expect((await device.ask('login/login.php', {}, '['.repeat(3_900_000))).errorcode).toBe(5);
    }
    expect((await owner.device.ask('model/synchronize.php', {}, '[],'.repeat(9_000_000))).errorcode).toBe(5);
    expect(parse.mock.calls.filter(([text]) => text.length > 1e6)).toEqual([]);
    parse.mockRestore();
});

it('waits for no body of somebody whom it would refuse anyway', async () => {
    const url = `${server.url}zbo-server/model/synchronize.php?session=none`;
    const slow = request(url, { method: 'POST', headers: { 'content-length': 30_000_000 } });
    slow.flushHeaders();
    const [answer] = (await once(slow, 'response')) as [IncomingMessage];
    expect(JSON.parse(String((await answer.toArray())[0]))).toEqual({ errorcode: 2 });
    slow.destroy();
});

it.each([
    ['?a=1&a=2', { a: '2' }],
    ['?a=null&b=', { b: '' }],
    ['?a=x+y%20%2B%C3%B1', { a: 'x+y +ñ' }],
    ['?a=100%&b=%ff%20', { a: '100%', b: '%ff%20' }],
    ['?a=b=c&__proto__=1&=2&&', { a: 'b=c', ['__proto__']: '1' }],
])('reads the parameters %s as the applications mean them', (url, expected) => {
    expect(Object.entries(readQuery(url))).toEqual(Object.entries(expected));
});

it('takes the first session that an address names for the one that asks', async () => {
    const { owner } = await openVenue(server);
    const ask = async (query: string) =>
        (await fetch(`${server.url}zbo-server/model/conn/create.php?${query}`)).json() as Promise<{
            errorcode: number;
        }>;
    const known = `session=${owner.device.session}`;
    const answers = [`${known}&session=x`, `session=x&${known}`, `session=null&${known}`].map(ask);
    expect((await Promise.all(answers)).map(({ errorcode }) => errorcode)).toEqual([0, 2, 0]);
});

it('takes JSON under any content type and within a JSON text', async () => {
    const { owner, place } = await openVenue(server);
    const changes = JSON.stringify([insert('PRODUCT', { place, name: 'Agua' })]);
    const url = `${server.url}zbo-server/model/synchronize.php?session=${owner.device.session}&timestamp=0&place=${place}`;
    for (const [type, body] of [
        ['application/x-www-form-urlencoded', changes],
        ['text/plain', JSON.stringify(changes)],
    ]) {
        const answer = await fetch(url, { method: 'POST', body, headers: { 'content-type': type } });
        expect(await answer.json()).toMatchObject({ errorcode: 0, expired: false });
    }
    await owner.catchUp();
    expect(owner.all('PRODUCT').filter(({ name }) => name === 'Agua')).toHaveLength(1);
});

it.each([
    ['capacitor://localhost', true],
    ['http://localhost:4200', true],
    ['https://elsewhere.example', false],
    ['null', false],
])('lets pages from %s read answers: %s', async (origin, allowed) => {
    const address = `${server.url}zbo-server/model/synchronize.php`;
    const answer = await fetch(address, {
        method: 'OPTIONS',
        headers: { origin, 'access-control-request-method': 'POST' },
    });
    expect(answer.status).toBe(204);
    expect(answer.headers.get('access-control-allow-origin')).toBe(allowed ? origin : null);
});

it('lets no other site show the application in a frame, whichever address opens it', async () => {
    const appDir = await mkdtemp(join(tmpdir(), 'zentabo-app-'));
    await writeFile(join(appDir, 'index.html'), '<html></html>');
    const own = await serve({ appDir });
    for (const path of ['', 'index.html', 'qr-access?table=1']) {
        const { headers } = await fetch(own.url + path);
        expect(headers.get('content-security-policy'), path).toContain(`frame-ancestors 'none'`);
        expect(headers.get('vary'), path).toContain('accept-encoding');
    }
    await own.close();
    await rm(appDir, { recursive: true });
});

it('a page that was opened before an update still gets its parts', async () => {
    const appDir = await mkdtemp(join(tmpdir(), 'zentabo-app-'));
    await writeFile(join(appDir, 'index.html'), '<html></html>');
    const build = async (part: string) => {
        await rm(join(appDir, 'chunk-AAAAAAAA.js'), { force: true });
        await writeFile(join(appDir, part), part);
    };
    await build('chunk-AAAAAAAA.js');
    const own = await serve({ appDir });
    await build('chunk-BBBBBBBB.js');
    await own.restart();
    for (const part of ['chunk-AAAAAAAA.js', 'chunk-BBBBBBBB.js']) {
        const answer = await fetch(own.url + part);
        expect([await answer.text(), answer.headers.get('cache-control')]).toEqual([
            part,
            expect.stringContaining('immutable'),
        ]);
    }
    expect((await fetch(`${own.url}chunk-CCCCCCCC.js`)).status).toBe(404);
    // While it is built anew, nothing says that there is no application any more.
    await rm(join(appDir, 'index.html'));
    const answers = await Promise.all(['', 'ngsw.json', 'qr-access'].map(path => fetch(own.url + path)));
    expect(answers.map(({ status, headers }) => [status, headers.get('refresh')])).toEqual(Array(3).fill([503, '5']));
    await own.close();
    await rm(appDir, { recursive: true });
});

it('serves uploads by what they are, and nothing from outside their folder', async () => {
    const { owner, place, tables } = await openVenue(server);
    const png = Buffer.from(
        'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
        'base64',
    );
    const page = Buffer.from('<script>alert(1)</script>').toString('base64');
    const product = insert('PRODUCT', { place, name: 'x', photo: { url: null, b64: png.toString('base64') } });
    const script = insert('PRODUCT', { place, name: 'y', photo: { url: 'evil.html', b64: page } });
    await owner.sync(product, script);
    expect(owner.last.refused).toEqual([script.relation]);
    const name = owner.rows.get(`PRODUCT${owner.idOf(product)}`)!.photo as string;
    const get = (path: string) => fetch(`${server.url}zbo-server/${path}`);
    const picture = await get(`upload/${name}`);
    expect([picture.headers.get('content-type'), picture.headers.get('x-content-type-options')]).toEqual([
        'image/png',
        'nosniff',
    ]);
    expect(Buffer.from(await picture.arrayBuffer())).toEqual(png);
    for (const path of ['..%2fzentabo.sqlite', '%2e%2e%2fzentabo.sqlite', 'x.png'])
        expect((await get(`upload/${path}`)).status).toBe(404);
    const code = await get(`qrcode/qr_${tables[0].objid}_code.png`);
    expect(code.headers.get('content-type')).toBe('image/png');
});

it('finds uploaded files again when its address has changed', async () => {
    const { owner, place } = await openVenue(server);
    const menu = Buffer.from('%PDF-1.4 menu');
    const link = insert('PLACELINK', { place, link: 'pdfmenu', url: null, b64: menu.toString('base64') });
    await owner.sync(link);
    await server.restart();
    await owner.catchUp();
    const { url } = owner.rows.get(`PLACELINK${owner.idOf(link)}`)!;
    const answer = await fetch(url as string);
    expect([answer.headers.get('content-type'), await answer.text()]).toEqual(['application/pdf', menu.toString()]);
});

const outside = Object.values(networkInterfaces()).flatMap(list => list ?? []);
const address = outside.find(({ family, internal }) => family === 'IPv4' && !internal)?.address;

it.skipIf(!address)('packs what it sends through the network, and names an address that phones can open', async () => {
    await using open = await serve({ host: '0.0.0.0', demoVenue: true });
    expect(new URL(open.url).hostname).toBe(address);
    const owner = await follow(open, 'owner@zentabo.example');
    const [{ objid: place }] = owner.all('PLACE');
    const answer = await owner.device.fetch('model/synchronize.php', { timestamp: 0, place }, []);
    expect(answer.headers.get('content-encoding')).toBe('gzip');
    expect((await answer.json()).updates.length).toBeGreaterThan(100);
});

it('runs one maintenance job at a time for an administrator, and tells how far it is', async () => {
    const device = server.device();
    await device.login();
    const starts = await Promise.all([1, 2].map(() => device.ask('update/run_sanitize.php')));
    expect(starts.map(({ errorcode }) => errorcode).sort()).toEqual([0, 11]);
    let { jsondata } = await device.ask('update/get_update.php');
    for (let tries = 0; jsondata.status !== 'completed' && tries < 200; tries++) {
        ({ jsondata } = await device.ask('update/get_update.php'));
    }
    expect(jsondata.tasks).toMatchObject([
        { name: 'links', status: 'completed', percent: 100 },
        { name: 'counters', status: 'completed', percent: 100, logs: [] },
    ]);
    expect(jsondata.tasks[0].logs).toEqual([]);
});
