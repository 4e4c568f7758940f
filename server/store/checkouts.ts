import { randomBytes } from 'node:crypto';
import type { Store } from './store';

/** An online payment on its way. Amounts are whole cents. */
export interface Checkout {
    readonly place: string;
    readonly session: string;
    readonly tickets: readonly { readonly id: string; readonly cents: number }[];
    /** What the application wants back in the address of its return page. */
    readonly back: Readonly<Record<string, string | undefined>>;
    readonly state: 'open' | 'paid' | 'failed';
    readonly transaction: string | null;
}

const OPEN_DAYS = 1;
const KEPT_DAYS = 60;

/** The payments that guests have begun, under names that nobody can guess. */
export class Checkouts {
    constructor(private readonly _store: Store) {}

    open(checkout: Omit<Checkout, 'state' | 'transaction'>): string {
        const id = randomBytes(18).toString('base64url');
        this._store.write(() => {
            this._store.sql(`DELETE FROM checkout WHERE until < ?`).run(days(0));
            this._save(id, { ...checkout, state: 'open', transaction: null }, OPEN_DAYS);
        });
        return id;
    }

    find(id: string): Checkout | null {
        const text = this._store.sql(`SELECT json FROM checkout WHERE id = ? AND until >= ?`).pluck().get(id, days(0));
        return text ? (JSON.parse(text as string) as Checkout) : null;
    }

    close(id: string, checkout: Checkout): void {
        this._save(id, checkout, KEPT_DAYS);
    }

    private _save(id: string, checkout: Checkout, kept: number): void {
        const sql = `INSERT OR REPLACE INTO checkout (id, until, json) VALUES (?, ?, ?)`;
        this._store.sql(sql).run(id, days(kept), JSON.stringify(checkout));
    }
}

const days = (ahead: number): number => Math.floor(Date.now() / 1000) + ahead * 86400;
