import { ErrorCode } from '@wire/errors';
import { Refusal } from '../http/answer';
import type { Site } from '../site';
import { newSecret, type Logins } from '../store/logins';
import type { Row, Store } from '../store/store';
import { Limit } from './limits';
import { letters } from './letters';
import { hashCode, matches, passwordCode, randomPassword } from './passwords';
import type { Sessions } from './sessions';

const EMAIL = /^[^\s@<>"',;:]+@[^\s@<>"',;:]+\.[^\s@<>"',;:.]{2,}$/;
export const LINK_DAYS = 7;
const REPEATED_MS = 60_000;

/** Accounts, their passwords, and the mails that prove an address. */
export class Accounts {
    /** A password's code has only 32 bits, so nobody may try many. */
    readonly attempts = new Limit(20, 15 * 60);
    /** All wrong codes from one address, whatever the name. */
    readonly guesses = new Limit(300, 15 * 60);
    /** To one address, or by one account to new addresses of its own. */
    private readonly _mails = new Limit(5, 60 * 60);
    /** By one account to other people. */
    private readonly _invitations = new Limit(50, 60 * 60);
    /** From which device the users of the last minute have registered. */
    private readonly _registered = new Map<string, string>();
    /** What was mailed to accounts that nobody has used yet. The next mail says the same: people open the first one. */
    private readonly _opening = new Map<string, { readonly secret: string; readonly password: string }>();

    constructor(
        private readonly _store: Store,
        private readonly _site: Site,
        private readonly _sessions: Sessions,
    ) {}

    private get _logins(): Logins {
        return this._sessions.logins;
    }

    isFree(email: string): boolean {
        return !this._logins.account(email);
    }

    /** The user whom this name and code belong to, or null. */
    async check(email: string, code: string): Promise<string | null> {
        const account = this._logins.account(email);
        if (!(await matches(code, account?.password ?? null))) return null;
        const user = this._store.get('USER', account!.user);
        // Only who reads the mails of this address knows the password in them.
        if (account!.mailed && user?.status === 'PA') this._activate(account!.user);
        return account!.user;
    }

    /** Whether somebody who uses an account also knows its password. Nobody may try many. */
    async proves(user: string, code: string): Promise<boolean> {
        const limit = `password ${user}`;
        this.attempts.take(limit);
        if ((await this.check(this._logins.accountOf(user)!.email, code)) !== user) return false;
        this.attempts.forget(limit);
        return true;
    }

    async register(email: string, code: string, lang: string, device: string): Promise<string> {
        if (!EMAIL.test(email)) throw new Refusal(ErrorCode.InvalidParameters);
        const password = await hashCode(code);
        if (!this.isFree(email)) {
            if (await this._isRepeated(email, code, device)) return this._logins.account(email)!.user;
            throw new Refusal(ErrorCode.AlreadyExists);
        }
        const { objid } = this._store.write(() => {
            const user = this._store.insert('USER', { status: 'PA', email, lang, license: '1' });
            this._logins.addAccount(user.objid, email);
            this._logins.setPassword(user.objid, password);
            return user;
        });
        this._registered.set(objid, device);
        setTimeout(() => this._registered.delete(objid), REPEATED_MS).unref();
        this.sendActivation(objid);
        return objid;
    }

    /** Somebody whose answer was lost registers once more. */
    private async _isRepeated(email: string, code: string, device: string): Promise<boolean> {
        const { user } = this._logins.account(email)!;
        return this._registered.get(user) === device && this.proves(user, code);
    }

    /** The account that a venue's owner invites; one that exists already stays as it is. */
    invite(
        email: string,
        values: Readonly<Record<string, unknown>>,
        origin: { uuid: string | null; maker: string },
    ): Row | null {
        const known = this._logins.account(email);
        if (known) return this._store.get('USER', known.user);
        if (!EMAIL.test(email)) return null;
        const user = this._store.insert('USER', { ...values, email, status: 'PA' }, origin);
        this._logins.addAccount(user.objid, email);
        return user;
    }

    /** Whether one more mail may go to this account. Invented names are not even counted. */
    mayMail(email: string): boolean {
        return !this.isFree(email) && this._mails.allows(email.toLowerCase());
    }

    /** Whether this account may have one more mail sent to somebody else. */
    mayInvite(user: string | null, email: string): boolean {
        return this._invitations.allows(String(user)) && this._mails.allows(email.toLowerCase());
    }

    /** Whether somebody has registered this account without showing that the address is theirs. */
    isUnproved(user: string): boolean {
        return this._store.get('USER', user)?.status === 'PA' && !this._logins.accountOf(user)?.mailed;
    }

    /** Gives an account to whoever reads the mails of its address. */
    async handOver(user: string): Promise<void> {
        this._sessions.endAll(user);
        await this.sendPassword(user, 'invited');
    }

    /** Tells somebody who has an account that one more venue counts on them. */
    async welcome(user: string): Promise<void> {
        const { status, email } = this._store.get('USER', user)!;
        if (status === 'PA') await this.resend(email as string);
        else this._send(user, 'added', {});
    }

    /** Gives a random password and mails it. */
    async sendPassword(user: string, kind: 'invited' | 'password'): Promise<void> {
        if (kind === 'password') this._opening.delete(user);
        const password = kind === 'invited' ? this._openingOf(user).password : randomPassword();
        const stored = await hashCode(passwordCode(password));
        this._logins.setPassword(user, stored, true);
        this._send(user, kind, { link: kind === 'invited' ? 'activate' : null, word: password });
    }

    async changePassword(user: string, code: string, session: string): Promise<void> {
        this._logins.setPassword(user, await hashCode(code));
        this._sessions.endAll(user, session);
    }

    sendActivation(user: string): void {
        if (this._store.get('USER', user)?.status === 'PA') this._send(user, 'activate', { link: 'activate' });
    }

    /** Sends the mail again that opens an account which has not been used yet. */
    async resend(email: string): Promise<void> {
        const account = this._logins.account(email);
        if (!account || this._store.get('USER', account.user)?.status !== 'PA') return;
        // Who was invited has no password but the mailed one.
        if (account.mailed || !account.password) await this.sendPassword(account.user, 'invited');
        else this.sendActivation(account.user);
    }

    sendRecovery(email: string): void {
        const account = this._logins.account(email);
        if (account) this._send(account.user, 'recover', { link: 'password' });
    }

    /** Whether this account may ask for a new address of its own now. */
    mayChange(user: string, email: string): boolean {
        return this._mails.allows(`by ${user}`) && this._mails.allows(email.toLowerCase());
    }

    /**
     * A new address counts once somebody who reads its mails and knows the password has opened the mailed link; until
     * then the old one stays. That one hears of it too, for the account may have lain open to somebody else.
     */
    changeEmail(user: string, email: string): void {
        if (!EMAIL.test(email) || !this.isFree(email)) return;
        this._send(user, 'changing', { word: email });
        this._send(user, 'email', { link: 'email', email });
    }

    /** Corrects the address of an invited account that nobody has used yet. */
    correctEmail(user: string, email: string): boolean {
        if (!EMAIL.test(email) || !this.isFree(email)) return false;
        this._opening.delete(user);
        this._logins.setEmail(user, email);
        return true;
    }

    /** The account whose password a link asks for before it counts, or null. */
    guarded(secret: string): string | null {
        const letter = this._logins.read(secret);
        return letter?.kind === 'email' ? letter.user : null;
    }

    /** Does what the link of a mail stands for; null when it is used up or out of date. */
    async redeem(secret: string): Promise<{ kind: string; lang: string } | null> {
        // People open the link of an activation again when the page was slow, and mail programs look into it before them.
        const known = this._logins.read(secret);
        const letter = known?.kind === 'activate' ? known : this._logins.redeem(secret);
        const user = letter && this._store.get('USER', letter.user);
        if (!letter || !user) return null;
        if (letter.kind === 'activate' && user.status === 'PA') this._activate(user.objid);
        if (letter.kind === 'password') {
            await this.sendPassword(user.objid, 'password');
            this._sessions.endAll(user.objid);
        }
        if (letter.kind === 'email') {
            if (!letter.email || !this.isFree(letter.email)) return null;
            this._opening.delete(user.objid);
            this._store.write(() => {
                this._logins.setEmail(user.objid, letter.email!);
                this._store.update('USER', user.objid, { email: letter.email });
                // Their venues know them by their address: under the old one they could be invited a second time.
                for (const { objid, status } of this._store.find('STAFF', { user: user.objid })) {
                    if (status !== 'DE') this._store.update('STAFF', objid, { email: letter.email });
                }
            });
        }
        return { kind: letter.kind, lang: user.lang === 'EN' ? 'EN' : 'ES' };
    }

    private _activate(user: string): void {
        this._opening.delete(user);
        this._store.update('USER', user, { status: 'AC' });
    }

    private _openingOf(user: string): { readonly secret: string; readonly password: string } {
        const known = this._opening.get(user) ?? { secret: newSecret(), password: randomPassword() };
        this._opening.set(user, known);
        return known;
    }

    private _send(
        user: string,
        text: keyof typeof letters,
        { link = null, word = '', email = null }: { link?: string | null; word?: string; email?: string | null },
    ): void {
        const row = this._store.get('USER', user);
        if (!row) return;
        const secret = link === 'activate' ? this._openingOf(user).secret : newSecret();
        if (link) this._logins.write({ kind: link, user, email }, secret, LINK_DAYS);
        const address = link && `${this._site.root}login/confirm?for=${link}&value=${secret}`;
        const isEnglish = row.lang === 'EN';
        const venue = this._employer(user) ?? (isEnglish ? 'A venue' : 'Un local');
        // The name comes last: nothing is looked for in what somebody has typed.
        const [subject, body] = letters[text][isEnglish ? 'EN' : 'ES'].map(part =>
            part.replace('{word}', () => word).replaceAll('{venue}', () => venue),
        );
        this._site.mail(email ?? (row.email as string), subject, body, address);
    }

    /** The name of the venue that has taken somebody on last. */
    private _employer(user: string): string | null {
        const staff = this._store.find('STAFF', { user }).at(-1);
        const name = this._store.get('PLACE', (staff?.place as string | undefined) ?? null)?.name as string | null;
        return name?.replace(/\s+/g, ' ').trim() || null;
    }
}
