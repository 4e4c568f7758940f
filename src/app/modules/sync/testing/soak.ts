import type { Transport } from '../../common/transport';
import { GenericUtils } from '../../common/generic-utils';
import type { syncService } from '../../sync-service';
import { Dice } from './dice';
import { ModelRow, RowModel } from './row-model';
import { TestDevice } from './test-device';
import { NetworkFaults, STEADY, UnsteadyNetwork } from './unsteady-network';

const FAULTS: NetworkFaults = { lostRequest: 0.1, lostAnswer: 0.15, repeated: 0.1, delay: 30 };

/** What the devices know of an object: its number of changes that were confirmed, and that were tried. */
export interface Expected {
    confirmed: number;
    tried: number;
}

export interface SoakOptions {
    readonly seed: number;
    readonly server: Transport;
    readonly devices: number;
    readonly steps: number;
    readonly place: string;
    /** The fields of a new ticket line. */
    readonly line?: Record<string, unknown>;
    /** Opens a session for the device's user. */
    readonly login: (sync: syncService, device: number) => Promise<{ session: string; user: string }>;
}

/** The comments of an object: a name that no other has, and how often it has been changed. */
export function NameAndChanges({ comments }: Record<string, unknown>): [name: string, changes: number] {
    const [name, changes] = String(comments).split(' ');
    return [name, Number(changes)];
}

const pause = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

/**
 * A device whose user works on through cuts, lost answers and dead batteries. The comments of each object hold the number
 * of its changes, so that the end shows whether a confirmed one is missing.
 */
export class Worker {
    readonly device: TestDevice;
    readonly network: UnsteadyNetwork;
    model!: RowModel;
    private _own: ModelRow[] = [];
    private _session: { session: string; user: string } | null = null;
    private readonly _commits = new Set<Promise<unknown>>();

    constructor(
        private readonly _options: SoakOptions,
        private readonly _index: number,
        private readonly _dice: Dice,
        /** By the object's own name. */
        readonly expected: Map<string, Expected>,
    ) {
        this.network = new UnsteadyNetwork(_options.server, _dice);
        this.device = new TestDevice(this.network.Transport);
    }

    async Start(): Promise<void> {
        const { place, login } = this._options;
        const { sync } = this.device.Start();
        this.model = new RowModel(sync);
        this._own = [];
        sync.Access = 'LOGIN';
        await sync.GetDeviceId();
        while (!this._session) this._session = await login(sync, this._index).catch(() => pause(50).then(() => null));
        await sync.Start(this._session.session);
        await sync.SetUser({ objid: this._session.user });
        await sync.SetPlace({ objid: place, objref: place, user: null });
    }

    async Step(): Promise<void> {
        const choice = this._dice.Below(20);
        if (choice < 7) this._commit(this._newTicket());
        else if (choice < 14 && this._own.length) this._commit([this._dice.Pick(this._own)]);
        else if (choice === 14) this.network.Cut();
        else if (choice < 18) this.network.Mend();
        else if (choice === 18) {
            this.device.Crash();
            await this.Start();
        } else await this._loginAnew();
        await pause(this._dice.Below(120));
    }

    /** Gives the device a good network, and ends when nothing waits any more. */
    async Settle(): Promise<void> {
        this.network.faults = STEADY;
        this.network.Mend();
        await Promise.all(this._commits);
        while (this.device.Run.sync.Changes.length) await pause(20);
    }

    /** The old session is left behind, and with it nothing that waits. */
    private async _loginAnew(): Promise<void> {
        const { faults } = this.network;
        this.device.Crash();
        this._session = null;
        this.network.faults = STEADY;
        this.network.Mend();
        await this.Start();
        this.network.faults = faults;
    }

    private _newTicket(): ModelRow[] {
        const { place, line } = this._options;
        const fresh = () => ({ status: 'AC', comments: `${GenericUtils.uuidv4()} 0` });
        const ticket = this.model.Make('TICKET', { place, ...fresh() });
        const lines = Array.from({ length: this._dice.Below(3) }, () =>
            this.model.Make('TICKETPRODUCT', { ...line, ...fresh() }, { ticket }),
        );
        const objects = [ticket, ...lines];
        this._own.push(...objects);
        return objects;
    }

    private _commit(objects: readonly ModelRow[]): void {
        const versions = objects.map(object => {
            const [name, changes] = NameAndChanges(object.fields);
            const version = changes + 1;
            object.fields = { ...object.fields, comments: `${name} ${version}` };
            const expected = this.expected.get(name) ?? { confirmed: 0, tried: 0 };
            this.expected.set(name, expected);
            expected.tried = version;
            return { expected, version };
        });
        const { device } = this;
        const run = device.Run;
        const commit = this.model.Commit(objects, this._dice.Chance(0.2)).then(accepted => {
            this._commits.delete(commit);
            if (!accepted) throw new Error('A sound change was refused');
            if (!device.IsRunning(run)) return;
            for (const { expected, version } of versions) expected.confirmed = Math.max(expected.confirmed, version);
        });
        this._commits.add(commit);
    }
}

/** Lets all devices work, and ends when each has brought everything to the server. */
export async function Soak(options: SoakOptions): Promise<{ workers: Worker[]; expected: Map<string, Expected> }> {
    const expected = new Map<string, Expected>();
    const workers = Array.from(
        { length: options.devices },
        (_, index) => new Worker(options, index, new Dice(options.seed * 1000 + index), expected),
    );
    await Promise.all(
        workers.map(async worker => {
            await worker.Start();
            worker.network.faults = FAULTS;
            for (let step = 0; step < options.steps; step++) await worker.Step();
            await worker.Settle();
        }),
    );
    return { workers, expected };
}
