/*
 * Applies a device's records portion by portion, finishing the checks, sums and signatures that
 * one portion calls for before the next is applied. What each portion answers is gathered in
 * `news`. Work for print services, files and printers waits until the loop ends, as it needs the
 * echoes of all applied portions.
 */
import { setImmediate as pause } from 'node:timers/promises';
import type { Services } from '../http/answer';
import { dropKeys } from '../files';
import { addUp } from '../merging/add-up';
import { signOrders } from '../orders/document-signing';
import { checkOrders } from '../orders/order-check';
import { printWaiting } from '../orders/slips';
import { followPrinters } from '../printing/print-service';
import type { Caller } from '../rights/caller';
import { applyChanges, type Applied } from './apply';
import { portions } from './portions';

/** What a device hears of its own changes. */
export type News = Pick<Applied, 'echoes' | 'refused' | 'undecided'>;

/**
 * Applies changes one portion after another, and does what follows from them; `since` as in `applyChanges`. Nothing more is
 * applied once `goesOn` is false.
 */
export async function takeChanges(
    records: readonly unknown[],
    caller: Caller,
    services: Services,
    since: number,
    goesOn: () => boolean = () => true,
): Promise<News> {
    const news = { echoes: [] as Applied['echoes'], refused: [] as Applied['refused'], undecided: false };
    for (const [at, portion] of portions(records, services.store).entries()) {
        // Gives the event loop a turn between portions, so that a long upload does not hold up
        // other requests.
        if (at > 0) await pause();
        // Asked after the pause, during which the answer may have changed. The first portion is
        // applied in any case, and what was applied before a break is still answered and followed
        // up below.
        if (at > 0 && !goesOn()) break;
        const applied = applyChanges(portion, caller, services, since);
        if (applied.orders.size) await checkOrders(applied.orders, services, caller.session);
        if (applied.merged.length) await addUp(applied.merged, services, caller.session);
        for (const task of applied.after) services.afterwards.run(task);
        for (const venue of applied.unsigned) signOrders(venue, services);
        // One by one, because spreading a long list into `push` could exceed the arguments a call
        // can have.
        for (const echo of applied.echoes) news.echoes.push(echo);
        for (const relation of applied.refused) news.refused.push(relation);
        news.undecided ||= applied.undecided;
    }
    if (news.echoes.some(({ change }) => change.table === 'RASPPI')) printWaiting(services);
    if (news.echoes.some(({ change: { table } }) => table === 'PLACE' || table === 'PLACELINK')) {
        dropKeys(services.site.folder, services.store);
    }
    followPrinters(news.echoes, services);
    return news;
}
