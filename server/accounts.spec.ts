/*
 * Tests accounts from registration to logout by sending requests to a running server and reading
 * the mails it leaves in its data directory. One server serves all tests, so their order matters:
 * a password or an address that one changes is changed for those after it. The waiter's password
 * is therefore put back at the end of its test, and the test with many wrong passwords registers
 * an account of its own.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { passwordCode } from './accounts/passwords';
import { mailTo as mailOf } from './testing/mails';
import { PASSWORD, serve, type TestServer } from './testing/serve';
import { follow, insert, openVenue, update } from './testing/venue';

let server: TestServer;
beforeAll(async () => void (server = await serve()));
afterAll(() => server.close());

/**
 * Reads `server` when called, as it is not set before `beforeAll` has run. A count of 2 fetches
 * the second mail to an address.
 */
const mailTo = (address: string, count = 1) => mailOf(server.dataDir, address, count);

async function open(link: string): Promise<string> {
    // The redirect is not followed, because its target is the result. Cutting off the server's
    // address leaves a text that can be compared whatever the port. An answer without a `location`
    // header throws here.
    return (await fetch(link, { redirect: 'manual' })).headers.get('location')!.replace(server.url, '');
}

it('registers an account, which the mailed link activates once', async () => {
    const device = server.device();
    // The plus sign is there on purpose to be checked: unencoded in a query it would arrive as a
    // space. The server expects the password's code, whereas `device.login` is given the plain
    // password.
    const body = { username: 'new+bar@zentabo.example', password: passwordCode('secret') };
    // Answers an object with errorcode 0 while the name is free, and a bare `false` once it is
    // taken.
    const free = () => device.fetch('login/available.php', { username: body.username }).then(answer => answer.json());
    expect(await free()).toEqual({ errorcode: 0 });
    expect((await device.ask('login/register.php', {}, body)).session).toMatch(/^\w{32}$/);
    expect(await free()).toBe(false);
    expect((await device.ask('login/register.php', {}, body)).errorcode).toBe(8);
    expect((await device.ask('login/register.php', {}, { ...body, username: 'nobody' })).errorcode).toBe(5);
    const { link } = await mailTo(body.username);
    expect(await open(link)).toBe('on-activate?lang=es&result=SUCCESS');
    expect(await open(link)).toBe('on-activate?result=ERROR');
    await device.login(body.username, 'secret');
    expect(device.session).not.toBeNull();
});

it('mails a new password to who has forgotten it, and ends what the old one had opened', async () => {
    const device = server.device();
    await device.login('waiter@zentabo.example');
    // An unknown address gets errorcode 0 too, so the answer doesn't give away who has an account.
    expect((await device.ask('login/recover.php', { username: 'unknown@zentabo.example' })).errorcode).toBe(0);
    await device.ask('login/recover.php', { username: 'waiter@zentabo.example' });
    expect(await open((await mailTo('waiter@zentabo.example')).link)).toBe('on-password?lang=es&result=SUCCESS');
    // The new password comes in a second mail, after the link of the first was opened. It is the
    // word between " es " and the full stop: "es Ab12. " gives "Ab12".
    const [, password] = / es (\S+)\. /.exec((await mailTo('waiter@zentabo.example', 2)).text)!;
    // The session from the first login has ended with the old password, so even a plain
    // synchronisation is refused.
    expect((await device.ask('model/synchronize.php', { timestamp: 0 }, [])).errorcode).toBe(2);
    expect((await device.login('waiter@zentabo.example')).errorcode).toBe(2);
    expect((await device.login('waiter@zentabo.example', password)).errorcode).toBe(0);
    // Sets the password that `login` uses when none is given, as the last line of this test
    // confirms. Later tests log the waiter in that way.
    const codes = { old: passwordCode(password), new: passwordCode('test-password') };
    expect((await device.ask('login/password.php', { ...codes, old: 'wrong' })).errorcode).toBe(2);
    expect((await device.ask('login/password.php', codes)).errorcode).toBe(0);
    expect((await device.login('waiter@zentabo.example')).errorcode).toBe(0);
});

it('invites somebody new by mail, whose first login opens the account', async () => {
    const { owner, place } = await openVenue(server);
    const user = insert('USER', { email: 'Nina@zentabo.example', firstname: 'Nina' });
    // The user has no id before the server has stored it, so the member points to it by its
    // relation. Both go in one call, and `idOf` gives the real ids afterwards.
    const member = insert('STAFF', { place, status: 'AC', email: 'Nina@zentabo.example' }, { user: user.relation });
    await owner.sync(user, member);
    const id = owner.idOf(user);
    expect(owner.rows.get(`USER${id}`)).toMatchObject({ status: 'PA', waiter: [owner.idOf(member)] });
    const { text } = await mailTo('Nina@zentabo.example');
    const [, password] = / es (\S+)\. /.exec(text)!;
    const device = server.device('BROWSER-nina');
    // The invitation was written with a capital letter and the login is not, so case must not
    // matter. This login also turns the user's status from 'PA' to 'AC'.
    expect((await device.login('nina@zentabo.example', password)).errorcode).toBe(0);
    const { errorcode, updates } = await device.ask('model/synchronize.php', { timestamp: 0, place }, []);
    expect(errorcode).toBe(0);
    expect(updates).toContainEqual(expect.objectContaining({ table: 'USER', objid: id, status: 'AC' }));
});

it('changes an address only when its owner has opened the link, whatever is sent in between', async () => {
    const owner = await follow(server, 'owner@zentabo.example');
    const [{ objid }] = owner.all('USER');
    await owner.sync(update('USER', objid, { email: 'boss@zentabo.example', firstname: 'Olga' }));
    expect(owner.rows.get(`USER${objid}`)).toMatchObject({ email: 'owner@zentabo.example', firstname: 'Olga' });
    // Sending the old address again, as a device with older data may do, must not cancel the
    // change that waits for its link. The first name is taken over at once both times.
    await owner.sync(update('USER', objid, { email: 'owner@zentabo.example', firstname: 'Olivia' }));
    const { link } = await mailTo('boss@zentabo.example');
    expect(await open(link)).toBe('on-mailchng?lang=es&result=SUCCESS');
    expect((await server.device().login('boss@zentabo.example')).errorcode).toBe(0);
});

it('opens a stored login again after a reload, but not after a logout', async () => {
    const device = server.device('BROWSER-kept');
    await device.login('waiter@zentabo.example');
    const login = { device: device.name, session: device.session, username: 'waiter@zentabo.example' };
    // A second object with the same device name plays the browser after a reload: it has no
    // session and must get one from the stored login.
    const visitor = server.device('BROWSER-kept');
    const { session } = await visitor.ask('login/stored.php', login);
    expect(session).toMatch(/^\w{32}$/);
    // The stored session counts only together with the name it belongs to.
    expect((await visitor.ask('login/stored.php', { ...login, username: 'owner@zentabo.example' })).errorcode).toBe(10);
    await device.ask('model/conn/create.php', {}, {});
    await device.ask('model/conn/delete.php');
    await visitor.ask('login/logout.php');
    expect((await visitor.ask('login/stored.php', login)).errorcode).toBe(10);
});

it('stops who tries many passwords, and still lets others in', async () => {
    const device = server.device();
    const username = 'target@zentabo.example';
    await device.ask('login/register.php', {}, { username, password: passwordCode('right') });
    for (let count = 0; count < 20; count++) await device.login(username, `guess ${count}`);
    // After twenty wrong guesses even the right password is refused, with the same code 2 as a
    // wrong one.
    expect((await device.login(username, 'right')).errorcode).toBe(2);
    expect((await device.login('waiter@zentabo.example')).errorcode).toBe(0);
});

it('tells people apart who come through a web server in front of this one', async () => {
    const username = 'waiter@zentabo.example';
    // Sends the request by hand, because it needs the header in which a web server in front names
    // the real sender.
    const login = async (address: string, password: string) => {
        const body = JSON.stringify({ username, password: passwordCode(password) });
        const headers = { 'x-forwarded-for': address };
        const answer = await fetch(`${server.url}zbo-server/login/login.php`, { method: 'POST', headers, body });
        return ((await answer.json()) as { errorcode: number }).errorcode;
    };
    for (let count = 0; count < 20; count++) await login('203.0.113.1', `guess ${count}`);
    // The name is the same both times and only the forwarded address differs. So the failures must
    // be counted per sender, or the second login would be refused as well.
    expect([await login('203.0.113.1', PASSWORD), await login('203.0.113.2', PASSWORD)]).toEqual([2, 0]);
});
