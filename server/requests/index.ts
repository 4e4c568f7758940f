import type { Handler } from '../answer';
import { online } from './base/online';

/** Every request by its path below the server's root. */
export const requests: Readonly<Record<string, Handler>> = {
    'base/online.php': online,
};
