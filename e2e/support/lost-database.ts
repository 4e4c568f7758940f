import type { Page } from 'playwright-core';

/** Fails from now on as Safari does once its storage has gone while the phone slept: only a new frame is connected. */
export function loseDatabase(page: Page): Promise<void> {
    return page.evaluate(() => {
        const error = new DOMException('Connection to Indexed Database server lost.', 'UnknownError');
        const begin = IDBDatabase.prototype.transaction;
        for (const kind of [IDBRequest, IDBTransaction])
            Object.defineProperty(kind.prototype, 'error', { value: error });
        IDBDatabase.prototype.transaction = function (...given) {
            const transaction = begin.apply(this, given);
            queueMicrotask(() => transaction.abort());
            return transaction;
        };
        IDBFactory.prototype.open = () => {
            const request = { error } as IDBOpenDBRequest;
            setTimeout(() => request.onerror?.(new Event('error')));
            return request;
        };
    });
}
