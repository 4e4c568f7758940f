import { Injector } from '@angular/core';
import type { ChangeRecord, UpdateRow } from '@wire/records';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { storeService } from './store-service';
import { MemoryDatabase, database, smallStore } from './store/database';
import { addressToken } from './store/page-address';

/** The disk of one device. Each `start()` is a new run of the application on it. */
class Device {
    readonly disk = new MemoryDatabase();
    readonly small = new MemoryDatabase();
    address: string | null = null;

    start(): storeService {
        return Injector.create({
            providers: [
                { provide: database, useValue: async () => this.disk },
                { provide: smallStore, useValue: this.small },
                { provide: addressToken, useValue: async (token: string | null) => void (this.address = token) },
                { provide: storeService },
            ],
        }).get(storeService);
    }
}

const row = (objid: number, fields: Partial<UpdateRow> = {}, table = 'TICKET') =>
    ({ table, objid: String(objid), _actn: 'do_update', created: '', updated: '', ...fields }) as UpdateRow;
const many = (from: number, count: number, fields?: Partial<UpdateRow>) =>
    Array.from({ length: count }, (_, at) => row(from + at, fields));
const change = (id: string) => ({ relation: { table: 'TICKET', _uuid: id } }) as unknown as ChangeRecord;

let device: Device;
let store: storeService;
beforeEach(() => {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    device = new Device();
    store = device.start();
});

describe('stored records', () => {
    it('reads what was asked to be written before, also after a removal', async () => {
        void store.SetChanges([change('a')]);
        void store.SetChanges([change('b')]);
        expect(await store.GetChanges()).toEqual([change('b')]);
        void store.ClearChanges();
        await store.SetChanges([change('c')]);
        expect(await device.start().GetChanges()).toEqual([change('c')]);
    });
});
void many;
