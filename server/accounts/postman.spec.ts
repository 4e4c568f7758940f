import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { SMTPServer } from 'smtp-server';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DataFolder } from '../folder';
import { settingsFrom } from '../settings';
import { Site } from '../site';
import { Postman } from './postman';

const DAY = 86_400_000;
const mails: string[] = [];
let answer: { responseCode: number } | null;
let port: number;
let server: SMTPServer;
let postman: Postman;
let root: string;

/** Answers each mail with the number that a test sets; takes only those who know the password. */
beforeEach(async () => {
    mails.length = 0;
    answer = null;
    root = mkdtempSync(join(tmpdir(), 'zentabo-mail-'));
    server = new SMTPServer({
        authOptional: true,
        onAuth: ({ password }, _session, done) => done(password === 'right' ? null : new Error('no'), { user: 1 }),
        onRcptTo: (_address, _session, done) => done(answer && Object.assign(new Error('no'), answer)),
        onData(stream, _session, done) {
            let text = '';
            stream.on('data', part => (text += part)).on('end', () => (mails.push(text), done()));
        },
        disabledCommands: ['STARTTLS'],
        logger: false,
    });
    port = await new Promise(done => {
        const listening = server.listen(0, '127.0.0.1', () => done((listening.address() as AddressInfo).port));
    });
});

afterEach(async () => {
    await postman.close();
    await new Promise<void>(done => server.close(done));
    rmSync(root, { recursive: true, force: true });
});

const outbox = () => readdirSync(join(root, 'outbox'));

async function post(password = 'right', url = `smtp://bar:${password}@127.0.0.1:${port}`) {
    vi.spyOn(console, 'error').mockReturnValue();
    const settings = settingsFrom({ SMTP_URL: url, MAIL_FROM: 'bar@example.com' });
    const site = new Site(url ? settings : settingsFrom({}), new DataFolder(root));
    site.mail('ana@example.com', 'Bienvenida', 'Tu contraseña', 'http://localhost/x');
    postman = new Postman(site);
    await Promise.all([postman.go(), postman.go()]);
}

it('sends each mail once, and keeps none', async () => {
    await post();
    expect(mails).toHaveLength(1);
    expect(mails[0]).toContain('http://localhost/x');
    expect(outbox()).toEqual([]);
});

it.each([
    ['a mailbox that is full for now', { responseCode: 451 }, 'right', 'json'],
    ['a login that is wrong', null, 'wrong', 'json'],
    ['an address that does not exist', { responseCode: 550 }, 'right', 'refused'],
])('keeps a mail because of %s', async (_, refusal, password, kept) => {
    answer = refusal;
    await post(password);
    expect(mails).toEqual([]);
    expect(outbox()).toEqual([expect.stringMatching(`${kept}$`)]);
    answer = null;
    await postman.go();
    expect(mails).toHaveLength(password === 'right' && kept === 'json' ? 1 : 0);
});

it('throws away what is older than its link, also without a mail server', async () => {
    await post('', '');
    const old = { to: 'a@b.es', subject: '', text: 'password', link: null, date: new Date(Date.now() - 8 * DAY) };
    const path = join(root, 'outbox', 'old.json');
    writeFileSync(path, JSON.stringify(old));
    await postman.go();
    expect(existsSync(path)).toBe(false);
    expect(outbox()).toHaveLength(1);
});
