/*
 * Checks the server's version and starts its jobs. OnUpdate and OnSanitize go through _start,
 * which places one entry in jobs for UpdateStatus to follow; the completion comes back to
 * OnUpdated, which checks again after an update and then finishes through OnClose. Two guards keep
 * jobs apart: _requests while a call is under way, and _running while the server works.
 */
import { ChangeDetectionStrategy, Component, OnInit, computed, inject, signal } from '@angular/core';
import { Title } from '@angular/platform-browser';
import { IonIcon } from '../../components/common/icons';
import { languageSupport } from '../../modules/common/language-support';
import { OneAtATime } from '../../modules/common/one-at-a-time';
import { platformService } from '../../modules/common/platform-service';
import { storeService } from '../../modules/store-service';
import { updateService } from '../../modules/update-service';
import { viewService } from '../../modules/view-service';
import { UpdateStatus } from './update-status';

const SANITIZE = 'sanitize';
/** The last state stays on the screen for a moment before the application starts again. */
const FAREWELL_MS = 1_000;

/** A job of the server; each start is one of its own, also of the same version. */
interface Job {
    readonly version: string;
}

type Check = 'loading' | 'failed' | 'current' | 'outdated';

/** Shows the state of the server's database and starts its maintenance. */
@Component({
    selector: 'update-page',
    imports: [IonIcon, UpdateStatus],
    templateUrl: './update-page.html',
    styleUrl: './update-page.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UpdatePage extends languageSupport implements OnInit {
    private readonly _update = inject(updateService);
    private readonly _store = inject(storeService);
    private readonly _platform = inject(platformService);
    protected readonly view = inject(viewService);

    protected readonly check = signal<Check>('loading');
    /**
     * Empty until the first start, then one entry; it isn't cleared at the end, so the last state
     * can stay visible.
     */
    protected readonly jobs = signal<readonly Job[]>([]);
    private readonly _requests = new OneAtATime();
    private readonly _running = signal(false);
    /** A second job must not start beside the first. */
    protected readonly busy = computed(() => this._requests.isBusy() || this._running());

    constructor() {
        super();
        inject(Title).setTitle('Zentabo - updater');
    }

    ngOnInit(): void {
        void this._platform.ready().then(() => {
            void this._update.CheckForUpdates();
            return this.OnCheck();
        });
    }

    get LocalVersion(): string {
        return this._update.ServerCurrent;
    }

    get ServerVersion(): string {
        return this._update.ServerVersion;
    }

    protected async OnCheck(): Promise<void> {
        this.check.set('loading');
        const update = await this._update.ServerCheck();
        // null means no answer, which must not pass for up to date; true means outdated, false
        // current.
        this.check.set(update === null ? 'failed' : update ? 'outdated' : 'current');
    }

    protected OnClose(): void {
        void this._update.ServerComplete();
    }

    protected OnUpdate(): Promise<void> {
        return this._start(this.ServerVersion, () => this._update.ServerUpdate());
    }

    protected OnSanitize(): Promise<void> {
        return this._start(SANITIZE, () => this._update.ServerSanitize());
    }

    protected async OnPrevious(): Promise<void> {
        await this._ask(async () => {
            // Here null stops as false does, unlike in _start: only a confirmed success goes on to
            // the stored data.
            if (!(await this._update.ServerPrevious())) return;
            await this._store.ForceObsoleteData();
            await this.OnCheck();
        });
    }

    protected async OnUpdated({ version }: Job): Promise<void> {
        // Must come first: while _running is true, _ask drops its work and the check below would
        // not run.
        this._running.set(false);
        if (version !== SANITIZE) await this._ask(() => this.OnCheck());
        // After an update that left the check at failed or outdated, the page stays open; sanitize
        // skips the check and goes on.
        if (version !== SANITIZE && this.check() !== 'current') return;
        this.Later(FAREWELL_MS, () => this.OnClose());
    }

    private async _start(version: string, start: () => Promise<boolean | null>): Promise<void> {
        await this._ask(async () => {
            // Without an answer the job may run all the same.
            if ((await start()) === false) return;
            // Raised while the request is still under way, so busy has no gap between the start
            // and the job.
            this._running.set(true);
            this.jobs.set([{ version }]);
            await this._store.ForceObsoleteData();
        });
    }

    private async _ask(work: () => Promise<void>): Promise<void> {
        // While a job runs, the work is dropped and not queued.
        if (!this._running()) await this._requests.Do(work);
    }
}
