import { ErrorCode } from '@wire/errors';
import { TABLE_NAMES } from '@wire/tables';
import { setImmediate as pause } from 'node:timers/promises';
import { Refusal } from '../http/answer';
import { checkCounters, checkTable, type Finding, type Steps } from '../store/check';
import type { Store } from '../store/store';

interface Task {
    readonly name: string;
    status: 'running' | 'completed' | 'failed';
    percent: number;
    readonly logs: (Finding | { type: 'ERROR'; text: string })[];
}

export interface Progress {
    status: 'running' | 'completed';
    readonly tasks: Task[];
}

/** The jobs of the update page. One runs at a time, and tells how far it has come. */
export class Maintenance {
    progress: Progress = { status: 'completed', tasks: [] };
    private _work: Promise<void> = Promise.resolve();
    private _stopped = false;

    constructor(private readonly _store: Store) {}

    /** Starts to check links and counters. The record of an earlier job is gone before anybody can ask for the new one's. */
    start(): void {
        if (this.progress.status === 'running') throw new Refusal(ErrorCode.Unapplicable);
        this.progress = { status: 'running', tasks: [] };
        this._work = this._run();
    }

    async stop(): Promise<void> {
        this._stopped = true;
        await this._work;
    }

    private async _run(): Promise<void> {
        await this._task('links', TABLE_NAMES, table => checkTable(this._store, table));
        await this._task('counters', ['all'], () => checkCounters(this._store));
        this.progress.status = 'completed';
    }

    private async _task<T>(name: string, steps: readonly T[], work: (step: T) => Steps): Promise<void> {
        const task: Task = { name, status: 'running', percent: 0, logs: [] };
        this.progress.tasks.push(task);
        try {
            for (const [index, step] of steps.entries()) {
                const job = work(step);
                let done = job.next();
                for (; !done.done; done = job.next()) {
                    // Orders go before: each step lets the waiting requests through.
                    await pause();
                    if (this._stopped) return;
                }
                task.logs.push(...done.value);
                task.percent = Math.round(((index + 1) / steps.length) * 100);
            }
            task.status = 'completed';
        } catch (error) {
            console.error('[MAINTENANCE]', error);
            task.status = 'failed';
            task.logs.push({ type: 'ERROR', text: 'The check could not be finished.' });
        }
    }
}
