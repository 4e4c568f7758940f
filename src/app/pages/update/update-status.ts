/*
 * Polls the server for the progress of one job and holds its tasks for display. ngOnInit starts
 * _poll, which hands each answer without an error code to _apply and sets a timer for the next
 * round; _ended breaks this circle, on completion as on destruction.
 */
import { ChangeDetectionStrategy, Component, Input, OnDestroy, OnInit, inject, output, signal } from '@angular/core';
import { IonIcon } from '../../components/common/icons';
import { syncService } from '../../modules/sync-service';
import { updateService } from '../../modules/update-service';
import { JobStatus, UpdateTask, mergeStatus } from './job-status';

const POLL_MS = 50;
const COLOURS: Record<string, string> = { INFO: 'dark', WARNING: 'warning', ERROR: 'danger' };

/** Follows a job of the server, task by task, until it is completed. */
@Component({
    selector: 'update-status',
    imports: [IonIcon],
    templateUrl: './update-status.html',
    styleUrl: './update-status.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UpdateStatus implements OnInit, OnDestroy {
    /** The version that the server goes to, or "sanitize". */
    @Input({ required: true }) version!: string;
    readonly onComplete = output<void>();

    private readonly _sync = inject(syncService);
    private readonly _update = inject(updateService);
    private readonly _status = signal<JobStatus | null>(null);
    /**
     * JSON of the last answer applied; an identical one is skipped, so the signal doesn't change
     * for nothing.
     */
    private _applied = '';
    private _next?: ReturnType<typeof setTimeout>;
    private _ended = false;

    get Tasks(): readonly UpdateTask[] {
        return this._status()?.tasks ?? [];
    }

    ngOnInit(): void {
        void this._poll();
    }

    ngOnDestroy(): void {
        this._ended = true;
        clearTimeout(this._next);
    }

    LogColor(type: string): string {
        // Types are matched by exact case: ERROR gives danger, error gives primary.
        return COLOURS[type] ?? 'primary';
    }

    /** One request at a time, so that no late answer overwrites a newer one. */
    private async _poll(): Promise<void> {
        const params = { ...(await this._update.Authority()), version: this.version };
        const answer = await this._sync.DoRequest('update/get_update.php', params, null, false).catch(() => null);
        // Destroyed during the request: clearTimeout had no pending timer to stop, so this keeps
        // the answer from being applied.
        if (this._ended) return;
        if (answer && !answer.errorcode) this._apply(answer['jsondata'] as JobStatus | null);
        // A failed request only costs a round. The 50 ms count from the answer, however long it
        // took.
        if (!this._ended) this._next = setTimeout(() => void this._poll(), POLL_MS);
    }

    private _apply(status: JobStatus | null): void {
        const text = JSON.stringify(status ?? null);
        if (!status || text === this._applied) return;
        this._applied = text;
        if (status.status === 'completed') {
            // Set before the emit, so that _poll plans no further round; the final tasks are still
            // stored below.
            this._ended = true;
            this.onComplete.emit();
        }
        this._status.set(mergeStatus(this._status(), status));
    }
}
