/*
 * Puts two devices of one owner and one of a waiter through sixty seeded random edits of the
 * catalogue, while the network of the owner's devices is cut and mended at random. Edits may
 * overlap, as the loop does not wait for each of them. Afterwards the network is mended, the
 * queues of unsent changes must drain, and only then are the three views compared. The seed fixes
 * the dice, so a failing sequence of picks can be asked for again.
 */
import { expect, it, vi } from 'vitest';
import { ProductSaver } from '../../src/app/modules/jobs/save-product';
import type { DataObject } from '../../src/app/modules/model/base/data-object';
import type { Product } from '../../src/app/modules/model/product';
import { draftOf } from '../../src/app/modules/model/catalogue/product-draft';
import { Dice } from '../../src/app/modules/sync/testing/dice';
import { serve } from '../testing/serve';
import { closeTill, openTill, until, type Till } from '../testing/tills';

/** More of them: SEEDS=5,6,7 npx vitest run server/random-afternoon */
const SEEDS = process.env['SEEDS']?.split(',').map(Number) ?? [1, 2];
const STEPS = 60;

const soldAt = ({ place }: Till) => place.products.filter(({ IsPurchased }) => IsPurchased) as readonly Product[];
/**
 * Null stays null, so that a product without a parent can still be compared between devices.
 */
const idOf = (object: DataObject | null) => object?.objid ?? null;

/** Changes one thing of the catalogue, as the screens do. */
async function change({ place, data }: Till, dice: Dice, id: number): Promise<void> {
    const saver = new ProductSaver(data);
    // The groups come first because `true` does; the destructuring relies on that order.
    const [groups, products] = [true, false].map(isgroup => {
        return place.products.filter(product => product.IsPurchased && product.isgroup === isgroup) as Product[];
    });
    const [group, product] = [dice.Pick(groups), dice.Pick(products)];
    // One roll decides: 0 and 1 set a price, 2 and 3 a name, 4 removes, 5 renames a group, 6 flips
    // availability, 7 moves to a group, 8 and 9 sort.
    const roll = dice.Below(10);
    if (roll < 4) {
        const draft = draftOf(product);
        // The step number serves as the value, so each step writes a price or name of its own and
        // it shows whose edit won.
        if (roll < 2) draft.price = id;
        else draft.name = `Dish ${id}`;
        await saver.SaveProduct(place, product, draft);
    } else if (roll < 5) await saver.Remove(place, product);
    else if (roll < 6) {
        group.name = `Group ${id}`;
        await saver.SaveInPlace(place, group);
    } else {
        if (roll < 7) product.available = !product.available;
        else if (roll < 8) product.parent = group;
        else product.sort = id;
        await product.DoCommit();
    }
}

/** What a device shows of the catalogue. */
function shownAt(till: Till) {
    const { offers, extras, printsvc } = till.place;
    const holders = [...offers, ...extras, ...printsvc!.printers].filter(({ IsValid }) => IsValid);
    const listed = ({ products }: (typeof holders)[number]) => products.map(({ product }) => idOf(product)).sort();
    // Sorting makes the order in which a device holds its objects irrelevant. The default sort
    // compares rows as text, which is enough for an equal order everywhere.
    return {
        products: soldAt(till)
            .map(({ objid, name, price, status, sort, parent }) => [objid, name, price, status, sort, idOf(parent)])
            .sort(),
        holders: holders.map(holder => [holder.table, holder.objid, holder.name, listed(holder)]).sort(),
    };
}

it.each(SEEDS)(
    'what two owners change at once is the same everywhere, and each menu is there once (seed %i)',
    async seed => {
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
        // `await using` disposes of the server when the test function ends, also after a failed
        // expectation.
        await using server = await serve({ demoVenue: true });
        const people = ['owner@zentabo.example', 'owner@zentabo.example', 'waiter@zentabo.example'];
        const tills: Till[] = [];
        for (const email of people) tills.push(await openTill(server, email));
        // Leaves out the ids, so a holder that appeared twice would show as a repeated name.
        const names = (till: Till) =>
            shownAt(till)
                .holders.map(([table, , name]) => `${table} ${name}`)
                .sort();
        const before = names(tills[0]);

        const dice = new Dice(seed);
        const changes: Promise<void>[] = [];
        for (let step = 1; step <= STEPS; step++) {
            // Only the first two tills make changes; the waiter's merely receives them.
            const till = dice.Pick(tills.slice(0, 2));
            if (dice.Chance(0.1)) till.network.Cut();
            // Mends every till, including one that was cut a line earlier in the same step.
            if (dice.Chance(0.3)) for (const { network } of tills) network.Mend();
            changes.push(change(till, dice, step));
            // In about four of ten steps the next change starts while this one is still under way.
            if (dice.Chance(0.6)) await changes.at(-1);
        }
        // Comes before the last mending, so a change has to finish even on a till that is still
        // cut.
        await Promise.all(changes);
        for (const { network } of tills) network.Mend();
        // Views could agree by chance while edits still wait to be sent, so the queues must be
        // empty first.
        for (const { device } of tills) await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
        for (const till of tills) await until(() => expect(shownAt(till)).toEqual(shownAt(tills[0])));
        expect(names(tills[0])).toEqual(before);
        const dishes = soldAt(tills[0]).map(({ name, parent }) => `${idOf(parent)} ${name}`);
        // A Set drops repeats: three dishes of which two share parent and name would give 3
        // against 2.
        expect(dishes).toHaveLength(new Set(dishes).size);
        expect(tills.flatMap(({ device }) => device.messages)).toEqual([]);
        tills.forEach(closeTill);
    },
);
