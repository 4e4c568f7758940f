import { inject } from '@angular/core';
import type { ChangeRecord } from '@wire/records';
import { Subject } from 'rxjs';
import type { DataObject } from '../model/base/data-object';
import type { PendingChange } from '../model/base/surroundings';
import { syncService } from '../sync-service';

interface Waiter {
    readonly transaction: Transaction;
    wake(): void;
}

/** The objects that one action of the user changes. They are committed together when it is flushed. */
export class Transaction {
    private readonly _items = new Map<DataObject, boolean>();

    constructor(private readonly _commits: Commits) {}

    SendCommit(item: DataObject): void {
        this._add(item, false);
    }

    /** Commits the object as updated even when nothing changed. */
    ForceCommit(item: DataObject): void {
        this._add(item, true);
    }

    /**
     * Commits the objects and closes the transaction, which has to happen once, whatever went wrong before. False when
     * something was refused. With `force` it ends once the server has answered or could not be reached.
     */
    async Flush(force = false): Promise<boolean> {
        // Everybody else's changes wait meanwhile, so that nothing here may wait for the network.
        const commits = [...this._items].map(([item, forced]) => (forced ? item.ForceCommit() : item.DoCommit(false)));
        const failures = (await Promise.allSettled(commits)).filter(({ status }) => status === 'rejected');
        for (const failure of failures) console.error('[COMMIT ERROR]:', (failure as PromiseRejectedResult).reason);
        return (await this._commits.CommitTransaction(this, force)) && !failures.length;
    }

    /** Closes the transaction without committing its objects. */
    async Abandon(): Promise<void> {
        this._items.clear();
        await this.Flush();
    }

    private _add(item: DataObject, forced: boolean): void {
        this._items.set(item, forced || (this._items.get(item) ?? false));
    }
}

/**
 * The way of change records from the model to the synchronisation. While a transaction is open every record of the
 * application waits in it, so that the records of one action go out in one piece.
 */
export class Commits {
    private readonly _sync = inject(syncService);
    readonly OnTransactionCompleted = new Subject<void>();

    private _open: Transaction | null = null;
    private readonly _waiters: Waiter[] = [];
    private _transaction: PendingChange[] = [];
    private _changes: PendingChange[] = [];
    /** Who hears when the records of the open transaction are stored. */
    private _storing: (() => void)[] = [];
    private _handing: Promise<unknown> = Promise.resolve();

    async BeginTransaction(): Promise<Transaction> {
        const transaction = new Transaction(this);
        if (this._open) {
            console.log('[COMMIT]: waiting for previous transaction');
            await new Promise<void>(wake => this._waiters.push({ transaction, wake }));
            console.log('[COMMIT]: transaction has been completed');
        }
        this._open = transaction;
        return transaction;
    }

    /** Closes the transaction as soon as its records are safe on the device: nobody else waits for the network. */
    async CommitTransaction(transaction: Transaction, force = false): Promise<boolean> {
        if (transaction !== this._open) {
            console.error('ERROR: transaction is already closed');
            return false;
        }
        let accepted = true;
        let handed = false;
        while (this._transaction.length) {
            const [records, storing] = [this._transaction, this._storing];
            [this._transaction, this._storing] = [[], []];
            handed = true;
            accepted = (await this._HandOver(records, () => storing.forEach(tell => tell()))) && accepted;
        }
        const next = this._waiters.shift();
        this._open = next?.transaction ?? null;
        this.OnTransactionCompleted.next();
        next?.wake();
        if (force && handed) await this._sync.ForceRefresh();
        return accepted;
    }

    PushChange(changes: readonly PendingChange[]): void {
        (this._open ? this._transaction : this._changes).push(...changes);
    }

    async CommitChanges(force = false, onStore?: () => void): Promise<boolean> {
        const records = this._changes;
        if (this._transaction.length && onStore) this._storing.push(onStore);
        if (!records.length) return true;
        this._changes = [];
        const accepted = await this._HandOver(records, onStore);
        if (accepted && force) await this._sync.ForceRefresh();
        return accepted;
    }

    /** One after the other: a later record of an object must not be overtaken by an earlier one that takes longer. */
    private _HandOver(changes: readonly PendingChange[], onStore?: () => void): Promise<boolean> {
        const result = this._handing.then(() => this._handOver(changes, onStore));
        this._handing = result.catch(() => false);
        return result;
    }

    private async _handOver(changes: readonly PendingChange[], onStore?: () => void): Promise<boolean> {
        const records = new Map<ChangeRecord, PendingChange['item']>();
        let complete = true;
        for (const { item, record } of changes) {
            try {
                const change = await record;
                if (change) records.set(change, item);
            } catch (error) {
                console.error(`[COMMIT ERROR]: '${item.table}' could not be read`, error);
                complete = false;
            }
        }
        if (!records.size) return complete;
        // A slow disk may still be writing them when the server has answered: what it says counts then.
        const take = () => {
            for (const [record, item] of records) item.OnAccepted(record);
            onStore?.();
        };
        const accepted = await this._sync.CommitChanges([...records.keys()], take);
        if (!accepted) for (const [record, item] of records) item.OnRefused(record);
        return accepted && complete;
    }
}
