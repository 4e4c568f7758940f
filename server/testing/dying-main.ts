import { Store } from '../store/store';

/** How likely the server is to die after it has written something. */
const RISK = Number(process.env['DYING'] ?? 0);

const { write } = Store.prototype;

/** All that needs two writes may end between them. */
Store.prototype.write = function <T>(this: Store, work: () => T): T {
    const isOutermost = !this.db.inTransaction;
    const result = write.call(this, work) as T;
    if (isOutermost && Math.random() < RISK) process.kill(process.pid, 'SIGKILL');
    return result;
};

await import('../main');
