import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { passwordCode } from '../accounts/passwords';
import { mailTo as mailOf, type Mail } from '../testing/mails';
import { PASSWORD, serve, type TestServer } from '../testing/serve';
import { follow, insert, openVenue, sitDown, update } from '../testing/venue';

let server: TestServer;
beforeAll(async () => void (server = await serve()));
afterAll(() => server.close());

const mailTo = (address: string, count = 1) => mailOf(server.dataDir, address, count);

async function open(link: string): Promise<string> {
    return (await fetch(link, { redirect: 'manual' })).headers.get('location')!.replace(server.url, '');
}

it('registers an account, which the mailed link activates also when it is opened twice', async () => {
    const device = server.device();
    const body = { username: 'new+bar@zentabo.example', password: passwordCode('secret') };
    const free = () => device.fetch('login/available.php', { username: body.username }).then(answer => answer.json());
    expect(await free()).toEqual({ errorcode: 0 });
    expect((await device.ask('login/register.php', {}, body)).session).toMatch(/^\w{32}$/);
    expect(await free()).toBe(false);
    // Its first answer may have been lost on the way.
    expect((await device.ask('login/register.php', {}, body)).session).toMatch(/^\w{32}$/);
    const other = { ...body, password: passwordCode('other') };
    expect((await device.ask('login/register.php', {}, other)).errorcode).toBe(8);
    expect((await server.device('ELSEWHERE').ask('login/register.php', {}, body)).errorcode).toBe(8);
    expect((await device.ask('login/register.php', {}, { ...body, username: 'nobody' })).errorcode).toBe(5);
    const { link } = await mailTo(body.username);
    for (let times = 0; times < 2; times++) expect(await open(link)).toBe('on-activate?lang=es&result=SUCCESS');
    await device.login(body.username, 'secret');
    expect(device.session).not.toBeNull();
});

it('mails a new password to who has forgotten it, and ends what the old one had opened', async () => {
    const device = server.device();
    await device.login('waiter@zentabo.example');
    expect((await device.ask('login/recover.php', { username: 'unknown@zentabo.example' })).errorcode).toBe(0);
    await device.ask('login/recover.php', { username: 'waiter@zentabo.example' });
    expect(await open((await mailTo('waiter@zentabo.example')).link)).toBe('on-password?lang=es&result=SUCCESS');
    const [password] = /^\S+$/m.exec((await mailTo('waiter@zentabo.example', 2)).text)!;
    expect((await device.ask('model/synchronize.php', { timestamp: 0 }, [])).errorcode).toBe(2);
    expect((await device.login('waiter@zentabo.example')).errorcode).toBe(2);
    expect((await device.login('waiter@zentabo.example', password)).errorcode).toBe(0);
    const codes = { old: passwordCode(password), new: passwordCode('test-password') };
    expect((await device.ask('login/password.php', { ...codes, old: 'wrong' })).errorcode).toBe(2);
    expect((await device.ask('login/password.php', codes)).errorcode).toBe(0);
    expect((await device.login('waiter@zentabo.example')).errorcode).toBe(0);
});

it('invites somebody new by mail, whose first login opens the account', async () => {
    const { owner, place } = await openVenue(server);
    const user = insert('USER', { email: 'Nina@zentabo.example', firstname: 'Nina' });
    const member = insert('STAFF', { place, status: 'AC', email: 'Nina@zentabo.example' }, { user: user.relation });
    await owner.sync(user, member);
    const id = owner.idOf(user);
    expect(owner.rows.get(`USER${id}`)).toMatchObject({ status: 'PA', waiter: [owner.idOf(member)] });
    const { subject, text } = await mailTo('Nina@zentabo.example');
    expect(subject).toBe(`${owner.rows.get(`PLACE${place}`)!.name as string} te invita a Zentabo`);
    const [password] = /^\S+$/m.exec(text)!;
    const device = server.device('BROWSER-nina');
    expect((await device.login('nina@zentabo.example', password)).errorcode).toBe(0);
    const { errorcode, updates } = await device.ask('model/synchronize.php', { timestamp: 0, place }, []);
    expect(errorcode).toBe(0);
    expect(updates).toContainEqual(expect.objectContaining({ table: 'USER', objid: id, status: 'AC' }));
});

it('opens a new account with the first mail also after a second venue has sent one', async () => {
    const email = 'eva@zentabo.example';
    const mails: Mail[] = [];
    for (let count = 1; count <= 2; count++) {
        const { owner, place } = await openVenue(server);
        const user = insert('USER', { email });
        await owner.sync(user, insert('STAFF', { place, status: 'AC', email }, { user: user.relation }));
        mails.push(await mailTo(email, count));
    }
    const { link, text } = mails[0]!;
    expect(await open(link)).toBe('on-activate?lang=es&result=SUCCESS');
    const [password] = /^\S+$/m.exec(text)!;
    expect((await server.device('BROWSER-eva').login(email, password)).errorcode).toBe(0);
});

it('tells a waiter who has an account already that one more venue has given them access', async () => {
    await openVenue(server);
    const last = async () => (await mailTo('waiter@zentabo.example')).text;
    await expect.poll(last).toContain('Entra en Zentabo con tu cuenta de siempre');
});

it('gives an account that a stranger has registered to whoever reads its mails, once a venue invites it', async () => {
    const { owner, place } = await openVenue(server);
    const username = 'luis@zentabo.example';
    const stranger = server.device('BROWSER-stranger');
    const body = { username, password: passwordCode('mine') };
    stranger.session = (await stranger.ask('login/register.php', {}, body)).session;
    const { link: registered } = await mailTo(username);
    const user = insert('USER', { email: username });
    await owner.sync(user, insert('STAFF', { place, status: 'AC', email: username }, { user: user.relation }));
    const { link, text } = await mailTo(username, 2);
    await open(registered);
    expect(await open(link)).toContain('SUCCESS');
    expect((await stranger.ask('model/synchronize.php', { timestamp: 0, place }, [])).errorcode).toBe(2);
    expect((await stranger.login(username, 'mine')).errorcode).toBe(2);
    expect((await server.device().login(username, /^\S+$/m.exec(text)![0])).errorcode).toBe(0);
});

it('shows a venue the new address of who works there', async () => {
    const { owner, place } = await openVenue(server);
    const [email, later] = ['iris@zentabo.example', 'iris.sol@zentabo.example'];
    const user = insert('USER', { email });
    const member = insert('STAFF', { place, status: 'AC', email }, { user: user.relation });
    await owner.sync(user, member);
    const [password] = /^\S+$/m.exec((await mailTo(email)).text)!;
    const waiter = await follow(server, email, { place }, password);
    await waiter.sync(update('USER', owner.idOf(user), { email: later }));
    const body = new URLSearchParams({ password });
    await fetch((await mailTo(later)).link, { method: 'POST', redirect: 'manual', body });
    await owner.sync();
    expect(owner.rows.get(`STAFF${owner.idOf(member)}`)).toMatchObject({ status: 'AC', email: later });
});

it('changes an address only when its owner has opened the link and knows the password', async () => {
    const owner = await follow(server, 'owner@zentabo.example');
    const [{ objid }] = owner.all('USER');
    await owner.sync(update('USER', objid, { email: 'boss@zentabo.example', firstname: 'Olga' }));
    expect(owner.rows.get(`USER${objid}`)).toMatchObject({ email: 'owner@zentabo.example', firstname: 'Olga' });
    await owner.sync(update('USER', objid, { email: 'owner@zentabo.example', firstname: 'Olivia' }));
    expect((await mailTo('owner@zentabo.example')).text).toContain('boss@zentabo.example');
    const { link } = await mailTo('boss@zentabo.example');
    const answer = async (password: string) => {
        const body = new URLSearchParams({ password });
        return fetch(link, { method: 'POST', redirect: 'manual', body });
    };
    expect(await (await fetch(link)).text()).toContain('Tu contraseña de Zentabo');
    expect(await (await answer('guess')).text()).toContain('no es correcta');
    const done = await answer(PASSWORD);
    expect(done.headers.get('location')).toContain('on-mailchng?lang=es&result=SUCCESS');
    expect((await server.device().login('boss@zentabo.example')).errorcode).toBe(0);
});

it('ends the links that were asked for before, when the password changes', async () => {
    const waiter = await follow(server, 'waiter@zentabo.example');
    await waiter.sync(update('USER', waiter.all('USER')[0].objid, { email: 'thief@zentabo.example' }));
    const { link } = await mailTo('thief@zentabo.example');
    const [old, code] = [PASSWORD, `${PASSWORD}2`].map(passwordCode);
    expect((await waiter.device.ask('login/password.php', {}, { old, new: code })).errorcode).toBe(0);
    expect(await open(link)).toBe('on-mailchng?result=ERROR');
    await waiter.device.ask('login/password.php', {}, { old: code, new: old });
});

it('opens a stored login again after a reload, but not after a logout', async () => {
    const device = server.device('BROWSER-kept');
    await device.login('waiter@zentabo.example');
    const login = { device: device.name, session: device.session, username: 'waiter@zentabo.example' };
    const visitor = server.device('BROWSER-kept');
    const { session } = await visitor.ask('login/stored.php', login);
    expect(session).toMatch(/^\w{32}$/);
    expect((await visitor.ask('login/stored.php', { ...login, username: 'owner@zentabo.example' })).errorcode).toBe(10);
    await device.ask('model/conn/create.php', {}, {});
    await device.ask('model/conn/delete.php');
    await visitor.ask('login/logout.php');
    expect((await visitor.ask('login/stored.php', login)).errorcode).toBe(10);
});

it('logs nobody out while the clock is wrong for a moment', async () => {
    const { device } = await follow(server, 'waiter@zentabo.example');
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 8 * 86400_000 });
    expect((await device.ask('model/conn/create.php')).errorcode).toBe(0);
    vi.useRealTimers();
    expect((await device.ask('model/conn/create.php')).errorcode).toBe(0);
});

it('closes the account on a device with every session that it had there', async () => {
    const device = server.device('BROWSER-shared');
    const login = async () => (await device.login('waiter@zentabo.example'), device.session!);
    const [first, second] = [await login(), await login()];
    const elsewhere = await follow(server, 'waiter@zentabo.example');
    await device.ask('login/logout.php');
    for (const session of [first, second]) {
        const query = { session, username: 'waiter@zentabo.example' };
        expect((await device.ask('model/synchronize.php', { timestamp: 0, session }, [])).errorcode).toBe(2);
        expect((await device.ask('login/stored.php', query)).errorcode).toBe(10);
    }
    expect((await elsewhere.device.ask('model/conn/create.php')).errorcode).toBe(0);
});

it('stops who tries many passwords, and still lets others in', async () => {
    const device = server.device();
    const username = 'target@zentabo.example';
    await device.ask('login/register.php', {}, { username, password: passwordCode('right') });
    for (let count = 0; count < 20; count++) await device.login(username, `guess ${count}`);
    expect((await device.login(username, 'right')).errorcode).toBe(2);
    expect((await device.login('waiter@zentabo.example')).errorcode).toBe(0);
});

it('lets in who is right, however often others on the same line were wrong', async () => {
    await using own = await serve();
    const { owner, tables } = await openVenue(own);
    const stranger = own.device('BROWSER-stranger');
    const username = 'owner@zentabo.example';
    const wrong = Array.from({ length: 310 }, (_, count) => [
        stranger.login(count < 50 ? username : `${count}@zentabo.example`, 'guess'),
        stranger.ask('login/stored.php', { username, session: `${count}` }),
        stranger.ask('guest/access.php', {}, { auth: 'x'.repeat(24), table: tables[0].objid }),
    ]);
    await Promise.all(wrong.flat());
    const { device } = owner;
    const { errorcode } = await device.ask('login/stored.php', { username });
    const guest = await sitDown(own, tables[0]);
    expect([errorcode, guest.last.errorcode, (await device.login()).errorcode]).toEqual([0, 0, 0]);
    expect((await stranger.login()).errorcode).toBe(2);
});

it('tells people apart who come through a web server in front of this one', async () => {
    const username = 'waiter@zentabo.example';
    const login = async (address: string, password: string) => {
        const body = JSON.stringify({ username, password: passwordCode(password) });
        const headers = { 'x-forwarded-for': address };
        const answer = await fetch(`${server.url}zbo-server/login/login.php`, { method: 'POST', headers, body });
        return ((await answer.json()) as { errorcode: number }).errorcode;
    };
    for (let count = 0; count < 20; count++) await login('203.0.113.1', `guess ${count}`);
    expect([await login('203.0.113.1', PASSWORD), await login('203.0.113.2', PASSWORD)]).toEqual([2, 0]);
    // A line with IPv6 has more addresses than anybody could try.
    for (let count = 0; count < 20; count++) await login(`2001:db8:1:2::${count}`, `guess ${count}`);
    expect([await login('2001:db8:1:2:9::1', PASSWORD), await login('2001:db8:1:3::1', PASSWORD)]).toEqual([2, 0]);
});

it('lets an administrator work only once the address is proved', async () => {
    const username = 'admin@zentabo.example';
    await using own = await serve({ administrators: [username] });
    const device = own.device();
    device.session = (await device.ask('login/register.php', {}, { username, password: passwordCode('x') })).session;
    expect((await device.ask('update/has_update.php')).errorcode).toBe(2);
    await open((await mailOf(own.dataDir, username)).link);
    expect((await device.ask('update/has_update.php')).errorcode).toBe(0);
});

it('sends nobody more than a few mails in an hour, whoever asks for them', async () => {
    await using own = await serve();
    const { owner } = await openVenue(own);
    const { objid } = owner.all('USER').find(({ email }) => email === 'owner@zentabo.example')!;
    const refused: boolean[] = [];
    for (let count = 0; count < 6; count++) {
        await owner.sync(update('USER', objid, { email: 'victim@zentabo.example' }));
        refused.push(Boolean(owner.last.refused));
    }
    expect(refused).toEqual([false, false, false, false, false, true]);
    const people = Array.from({ length: 60 }, (_, at) => insert('USER', { email: `guest${at}@zentabo.example` }));
    await owner.sync(...people);
    expect(owner.last.refused.length).toBeGreaterThanOrEqual(10);
});
