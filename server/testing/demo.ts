import type { UpdateRow } from '@wire/records';
import { serve } from './serve';
import { follow, sitDown, type Follower } from './venue';

/** The demo bar with its owner, a waiter, and the place of another venue where the owner only helps. */
export async function openDemo() {
    const server = await serve({ demoVenue: true });
    const owner = await follow(server, 'owner@zentabo.example');
    const place = owner.all('PLACE').find(({ name }) => name === 'Bar La Esquina')!.objid;
    const other = owner.all('PLACE').find(({ objid }) => objid !== place)!.objid;
    owner.target = { place };
    await owner.sync();
    const waiter = await follow(server, 'waiter@zentabo.example', { place });
    const table = (number: number): UpdateRow => {
        return owner.all('QRCODE').find(row => row.place === place && row.number === String(number))!;
    };
    /** The order that is open there, whatever was cancelled at that table in the days before. */
    const orderAt = (number: number): UpdateRow => {
        const { objid } = table(number);
        const isOpen = ({ status, paidon }: UpdateRow) => !paidon && (status === 'AC' || status === 'RD');
        return owner.all('TICKET').find(row => row.qrcode === objid && isOpen(row))!;
    };
    const guestAt = (number: number): Promise<Follower> => sitDown(server, table(number));
    return { server, owner, waiter, place, other, table, orderAt, guestAt };
}

export type DemoBar = Awaited<ReturnType<typeof openDemo>>;
