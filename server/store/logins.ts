import { createHash, randomBytes } from 'node:crypto';
import type { StoredPassword } from '../accounts/passwords';
import type { Row, Store } from './store';

export interface SessionKey {
    readonly session: number;
    readonly device: string;
    readonly user: number | null;
    readonly qrcode: number | null;
    readonly access: string | null;
    /** The last use in seconds since 1970. */
    readonly used: number;
    readonly ended: 'idle' | 'logout' | null;
}

export interface Account {
    readonly user: string;
    readonly email: string;
    readonly password: StoredPassword | null;
    readonly mailed: boolean;
}

export interface Letter {
    readonly kind: string;
    readonly user: string;
    readonly email: string | null;
}

const hashOf = (secret: string): Buffer => createHash('sha256').update(secret).digest();

/** Secrets of sessions, accounts and mailed links. They are stored as hashes, so the database opens nobody's session. */
export class Logins {
    constructor(private readonly _store: Store) {}

    open(device: string, owner: { user?: string; qrcode?: string }): { key: string; row: Row } {
        const key = randomBytes(16).toString('hex');
        const row = this._store.write(() => {
            const row = this._store.insert('SESSION', { status: 'AC', user: owner.user, qrcode: owner.qrcode });
            const sql = `INSERT INTO session_key VALUES (?, ?, ?, ?, ?, NULL, ?, NULL)`;
            const ids = [Number(row.objid), device, Number(owner.user) || null, Number(owner.qrcode) || null];
            this._store.sql(sql).run(hashOf(key), ...ids, seconds());
            return row;
        });
        return { key, row };
    }

    find(key: string): SessionKey | null {
        const sql = `SELECT * FROM session_key WHERE hash = ?`;
        return (this._store.sql(sql).get(hashOf(key)) as SessionKey | undefined) ?? null;
    }

    /** The same by the SESSION row. */
    ofSession(session: number): SessionKey | null {
        const sql = `SELECT * FROM session_key WHERE session = ?`;
        return (this._store.sql(sql).get(session) as SessionKey | undefined) ?? null;
    }

    use(session: string, at: number, access: string | null): void {
        const sql = `UPDATE session_key SET used = ?, access = ? WHERE session = ?`;
        this._store.sql(sql).run(at, access, Number(session));
    }

    end(session: string, how: 'idle' | 'logout'): void {
        this._store.write(() => {
            this._store.sql(`UPDATE session_key SET ended = ? WHERE session = ?`).run(how, Number(session));
            if (this._store.get('SESSION', session)?.status !== 'DE')
                this._store.update('SESSION', session, { status: 'DE' });
        });
    }

    /** The open sessions whose last use lies before these times. */
    idle(account: number, guest: number): string[] {
        const sql = `SELECT session FROM session_key WHERE ended IS NULL AND used < CASE WHEN user IS NULL THEN ? ELSE ? END`;
        return this._store.sql(sql).pluck().all(guest, account).map(String);
    }

    /** The sessions of a user that still open something: live ones, and those kept for a stored login. */
    ofUser(user: string): string[] {
        const sql = `SELECT session FROM session_key WHERE user = ? AND ended IS NOT 'logout'`;
        return this._store.sql(sql).pluck().all(Number(user)).map(String);
    }

    /** The other sessions of the same account on the same device that still open something. */
    besides(session: string): string[] {
        const sql = `SELECT other.session FROM session_key AS own JOIN session_key AS other
            ON other.user = own.user AND other.device = own.device AND other.session <> own.session
            WHERE own.session = ? AND other.ended IS NOT 'logout'`;
        return this._store.sql(sql).pluck().all(Number(session)).map(String);
    }

    /** Whether somebody has used this account on the device before. */
    knows(email: string, device: string): boolean {
        const sql = `SELECT 1 FROM session_key JOIN account USING (user) WHERE email = ? AND device = ? LIMIT 1`;
        return device !== '' && this._store.sql(sql).get(email, device) !== undefined;
    }

    /** The account of this login name, in whatever letters it is written. */
    account(email: string): Account | null {
        return this._account(`SELECT * FROM account WHERE email = ?`, email);
    }

    accountOf(user: string): Account | null {
        return this._account(`SELECT * FROM account WHERE user = ?`, Number(user));
    }

    addAccount(user: string, email: string): void {
        this._store.sql(`INSERT INTO account VALUES (?, ?, NULL, NULL, 0)`).run(Number(user), email);
    }

    setEmail(user: string, email: string): void {
        this._store.sql(`UPDATE account SET email = ? WHERE user = ?`).run(email, Number(user));
    }

    /**
     * `mailed` marks a password that the server has made and sent, which proves the address at its first use. Links that
     * were asked for with the old password end: somebody else may have known it.
     */
    setPassword(user: string, { salt, hash }: StoredPassword, mailed = false): void {
        this._store.write(() => {
            const sql = `UPDATE account SET salt = ?, hash = ?, mailed = ? WHERE user = ?`;
            this._store.sql(sql).run(salt, hash, Number(mailed), Number(user));
            this._store.sql(`DELETE FROM letter WHERE user = ? AND kind <> 'activate'`).run(Number(user));
        });
    }

    private _account(sql: string, key: string | number): Account | null {
        const row = this._store.sql(sql).get(key) as Record<string, unknown> | undefined;
        if (!row) return null;
        const password = row.hash ? { salt: row.salt as Buffer, hash: row.hash as Buffer } : null;
        return { user: String(row.user), email: row.email as string, password, mailed: row.mailed === 1 };
    }

    /** Opens a mailed link. An earlier one of the same kind ends. */
    write(letter: Letter, secret: string, days: number): void {
        this._store.write(() => {
            const user = Number(letter.user);
            this._store
                .sql(`DELETE FROM letter WHERE (user = ? AND kind = ?) OR until < ?`)
                .run(user, letter.kind, seconds());
            const until = seconds() + days * 86400;
            this._store
                .sql(`INSERT INTO letter VALUES (?, ?, ?, ?, ?)`)
                .run(hashOf(secret), letter.kind, user, letter.email, until);
        });
    }

    /** What a mailed link stands for, while it is open. */
    read(secret: string): Letter | null {
        const sql = `SELECT kind, user, email FROM letter WHERE hash = ? AND until > ?`;
        const found = this._store.sql(sql).get(hashOf(secret), seconds()) as Letter | undefined;
        return found ? { ...found, user: String(found.user) } : null;
    }

    /** What a mailed link stands for; it is used up by this. */
    redeem(secret: string): Letter | null {
        const sql = `DELETE FROM letter WHERE hash = ? RETURNING kind, user, email, until`;
        const found = this._store.sql(sql).get(hashOf(secret)) as (Letter & { until: number }) | undefined;
        return found && found.until > seconds() ? { ...found, user: String(found.user) } : null;
    }
}

/** The value in the address of a mailed link. */
export const newSecret = (): string => randomBytes(24).toString('base64url');

export const seconds = (): number => Math.floor(Date.now() / 1000);
