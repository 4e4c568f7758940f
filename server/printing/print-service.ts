import type { Services } from '../http/answer';
import type { Row, Store } from '../store/store';
import type { Applied } from '../sync/apply';
import { trayOf } from './spool';

/** The print service of a venue. The application shows the first one, should there be two. */
export const serviceOf = (store: Store, place: string): Row | undefined => store.find('RASPPI', { place })[0];

/** A broken printer has been replaced: what waits for it comes out of the new one. */
export function followPrinters(echoes: Applied['echoes'], { store, site, afterwards }: Services): void {
    for (const { change, objid, before } of echoes) {
        if (change.table !== 'PRINTER' || !before?.device) continue;
        const device = store.get('PRINTER', objid)!.device as string | null;
        if (!device || device === before.device) continue;
        const [from, to] = [before.device, device].map(name => trayOf(`${store.venueOf('PRINTER', objid)}-${name}`));
        afterwards.run(async () => void (await site.printers?.move(from, to, device)));
    }
}
