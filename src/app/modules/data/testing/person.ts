import { setTimeout as wait } from 'node:timers/promises';
import type { Transport } from '../../common/transport';
import { dataService } from '../../data-service';
import type { DataObject } from '../../model/base/data-object';
import type { Place } from '../../model/place';
import type { Dice } from '../../sync/testing/dice';
import { TestDevice } from '../../sync/testing/test-device';
import { STEADY, UnsteadyNetwork } from '../../sync/testing/unsteady-network';
import { type AccessMode, viewService } from '../../view-service';
import { PRINTING } from './slips';

/** As long as a phone takes at most to write something down. */
const DISK_MS = 30;

/** By then the device has written down what is in its carts. */
export const KEPT_MS = 400;

/** Fails with what was waited for. */
export async function until(what: string, holds: () => boolean, limit = 90_000): Promise<void> {
    const end = Date.now() + limit;
    while (!holds()) {
        if (Date.now() > end) throw new Error(`${what}: still not so after ${limit / 1000} s`);
        await wait(10);
    }
}

export function all<T extends DataObject>(data: dataService, table: T['table']): T[] {
    return [...data.storage.Objects(table)] as T[];
}

/** Somebody with a device that loses its network and its battery. */
export abstract class Person {
    readonly network: UnsteadyNetwork;
    readonly device: TestDevice;
    data!: dataService;

    constructor(
        readonly name: string,
        protected readonly _dice: Dice,
        server: Transport,
        private readonly _access: AccessMode,
    ) {
        this.network = new UnsteadyNetwork(server, _dice);
        this.device = new TestDevice(this.network.Transport, PRINTING);
        this.device.slowness = DISK_MS;
    }

    abstract Step(): Promise<void>;
    /** Resumes what the device remembers; false when it remembers nothing. */
    protected abstract _resume(): Promise<boolean>;
    protected abstract _enter(): Promise<boolean>;

    get place(): Place {
        return this.data.place!;
    }

    /** Opens the application, also without a network when the device has been here before. */
    async Open(): Promise<void> {
        const { injector } = this.device.Start();
        this.data = injector.get(dataService);
        injector.get(viewService).Access = this._access;
        if (!(await this._resume())) await this._withNetwork(() => this._enter());
        await until(`${this.name} has loaded the venue`, () => this.device.Run.sync.LoadStage === 9);
    }

    /** No commit is under way, which a dying device would leave half done: nobody has been told yet that it is. */
    async Idle(): Promise<void> {
        await until(
            `${this.name} has ended all commits`,
            () => !this.place.tickets.some(ticket => ticket.IsCommitting),
        );
        await wait(0);
        await this.device.Run.sync.Changeset.Written;
    }

    Crash(): void {
        this.data.ngOnDestroy();
        this.device.Crash();
    }

    /** The page loads anew, or is closed. */
    Leave(): void {
        this.data.ngOnDestroy();
        this.device.End();
    }

    protected async _withNetwork(work: () => Promise<boolean>): Promise<void> {
        this.network.Mend();
        const { faults } = this.network;
        this.network.faults = STEADY;
        const end = Date.now() + 90_000;
        while (!(await work().catch(() => false))) {
            if (Date.now() > end) throw new Error(`${this.name} cannot get in`);
            await wait(100);
        }
        this.network.faults = faults;
    }
}
