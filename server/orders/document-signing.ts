import type { Services } from '../http/answer';
import { storedName } from '../files';
import { markUnsigned, unsigned, venuesToSign } from '../store/guest-orders';
import { signableRecords, signedSince } from '../store/unsigned';
import { noteUnsigned } from './owed-documents';
import { openTicket } from './stored-ticket';

const [AGAIN_MS, HOUR] = [60_000, 3600_000];

/** Documents are signed one after the other, since each names the one before it. */
let signing: Promise<void> = Promise.resolve();

/**
 * Signs what guests have ordered at a venue, the oldest first, and what devices have left unsigned. What can't be signed now
 * waits for the next order.
 */
export function signOrders(venue: string, services: Services): void {
    const turn = signing.then(() => signAll(venue, services));
    signing = turn.catch(() => undefined);
    services.afterwards.run(() => turn);
}

/** Signs from time to time what has become due. The result ends that. */
export function keepSigning(services: Services): () => void {
    const look = () => venuesToSign(services.store).forEach(venue => signOrders(venue, services));
    look();
    const timer = setInterval(() => services.afterwards.run(look), AGAIN_MS);
    return () => clearInterval(timer);
}

async function signAll(venue: string, services: Services): Promise<void> {
    const { store } = services;
    if (signedSince(store, venue) === null || !(await canSign(venue, services))) return;
    const { prepareNodeXml } = await import('../../src/app/modules/model/tax/node-xml');
    prepareNodeXml();
    for (const id of unsigned(store, venue)) {
        const row = store.get('TICKET', id)!;
        const { data } = openTicket(row, services);
        data.documents.ToSign = signableRecords(store, row);
        await data.documents.Repair(data.place);
        if (!data.IsStored) return;
        // One that nobody can sign may not keep the others waiting.
        if (data.documents.IsComplete) noteUnsigned(id, store);
        else markUnsigned(store, id, Date.now() + HOUR);
    }
}

async function canSign(venue: string, { store, site }: Services): Promise<boolean> {
    const link = store.find('PLACELINK', { place: venue, link: 'pemcert' }).find(({ url }) => url);
    const pem = site.folder.read('keys', storedName(link?.url) ?? '');
    if (!pem) return false;
    const { readPem } = await import('../../src/app/modules/model/tax/ticket-bai-signature');
    return readPem(pem.toString('utf8')).then(
        () => true,
        () => false,
    );
}
