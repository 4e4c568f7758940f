import type { Row, Store } from '../store/store';

/** The print service of a venue. The application shows the first one, should there be two. */
export const serviceOf = (store: Store, place: string): Row | undefined => store.find('RASPPI', { place })[0];
