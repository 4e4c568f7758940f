/*
 * Lets two waiters, each on a device of the same bar, order, split, merge, move, take back and
 * charge tickets at random while the devices are apart. After each round both devices must show
 * the same accounts, and refunds that fell due are given on one of them. The amounts paid in the
 * books must then equal what the waiters took less what was given back. Those sums run over all
 * rounds, whereas the set of charged tickets starts afresh in each.
 */
import { expect, it, vi } from 'vitest';
import { toCents } from '../../src/app/modules/model/values/price-parts';
import type { Product } from '../../src/app/modules/model/product';
import type { QrCode } from '../../src/app/modules/model/qr-code';
import type { Ticket } from '../../src/app/modules/model/ticket';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import { Dice } from '../../src/app/modules/sync/testing/dice';
import { openSharedBar, type SharedBar } from '../testing/shared-bar';
import { until, type Till } from '../testing/tills';

/** More of them: SEED=32 ROUNDS=30 npx vitest run server/random-evening */
const SEEDS = process.env['SEED'] ? [Number(process.env['SEED'])] : [32, 57, 91];
const ROUNDS = Number(process.env['ROUNDS'] ?? 5);

/** One device of the staff, and the money that went through its hands. */
class Waiter {
    /**
     * Only grows; money given back is counted apart, in `given`.
     */
    taken = 0;

    constructor(
        private readonly _till: Till,
        private readonly _bar: SharedBar,
        private readonly _dice: Dice,
    ) {}

    /** Does something with an order; answers the tickets to send. `charged` are those that somebody takes the money for. */
    Step(charged: Set<string | null>): readonly Ticket[] {
        const open = this._bar.fresh(this._till).filter(ticket => ticket.IsValid && !ticket.IsPaid);
        const paid = this._bar.fresh(this._till).filter(ticket => ticket.IsValid && ticket.IsPaid);
        const roll = this._dice.Below(10);
        // Without an open ticket every roll ends here, so the later picks always have something to
        // choose from.
        if (roll < 2 || !open.length) return [this._order()];
        // If nothing is paid yet, a roll of 2 falls through and takes back from an open ticket
        // instead.
        if (roll < 3 && paid.length) return [this._takeBack(this._dice.Pick(paid))];
        const ticket = this._dice.Pick(open);
        if (roll < 4) return [this._takeBack(ticket)];
        if (roll < 5) return this._split(ticket);
        if (roll < 6) return this._merge(ticket);
        if (roll < 7) staff.moveTo(ticket, this._dice.Pick([null, this._table]));
        else if (roll < 8) staff.add(ticket, ticket.ToCart(this._dice.Pick(this._products), []));
        else if (!charged.has(ticket.objid)) this._pay(ticket, charged);
        return [ticket];
    }

    private _order(): Ticket {
        const cart = this._till.place.CreateTicket(this._table);
        cart.isopen = true;
        // Counts down to zero inclusive: a roll of 0 gives one unit, a roll of 3 gives four.
        for (let units = this._dice.Below(4); units >= 0; units--) {
            cart.CartAdd(cart.ToCart(this._dice.Pick(this._products), []));
        }
        return staff.placeOrder(cart);
    }

    private get _table(): QrCode {
        // Looks the table up by id in this device's own storage, so that a ticket refers to
        // objects of its own till.
        return this._till.data.storage.GetByRef('QRCODE', this._bar.table.objid) as QrCode;
    }

    private get _products(): readonly Product[] {
        const { storage } = this._till.data;
        return this._bar.products.map(({ objid }) => storage.GetByRef('PRODUCT', objid) as Product);
    }

    private _takeBack(ticket: Ticket): Ticket {
        const active = ticket.products.filter(({ status }) => status === 'AC');
        if (active.length) staff.takeBack(ticket, this._dice.Pick(active));
        return ticket;
    }

    private _split(ticket: Ticket): readonly Ticket[] {
        const active = ticket.products.filter(({ status }) => status === 'AC');
        // With two active lines at least, one can stay behind when the other is split off.
        if (active.length < 2) return [];
        const part = staff.split(ticket, this._dice.Pick(active));
        // Both tickets have changed and must be sent together; an empty list means that there is
        // nothing to send.
        return part ? [ticket, part] : [];
    }

    private _merge(ticket: Ticket): readonly Ticket[] {
        const others = staff.mergeable(ticket);
        if (!others.length) return [];
        const other = this._dice.Pick(others);
        return staff.merge(ticket, other) ? [ticket, other] : [];
    }

    private _pay(ticket: Ticket, charged: Set<string | null>): void {
        charged.add(ticket.objid);
        // Notes the price that this device shows at the moment of payment, before the ticket is
        // marked as paid.
        this.taken += ticket.price!;
        staff.pay(ticket, this._dice.Pick(['PAYCASH', 'PAYCARD']));
    }
}

it.each(SEEDS)('the books hold the money that is there, whatever two devices do apart (seed %i)', async seed => {
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    const dice = new Dice(seed);
    const bar = await openSharedBar();
    bar.forget();
    // Each waiter gets dice of their own, seeded from the main ones, so a single seed fixes the
    // whole evening.
    const waiters = bar.tills.map(till => new Waiter(till, bar, new Dice(dice.Below(2 ** 31))));
    let given = 0;
    const agree = (name: string) =>
        until(() => {
            const [one, other] = bar.tills.map(till => bar.accounts(till));
            expect(one, name).toEqual(other);
            // Every invoice must be either paid or still asked for. The default sort orders
            // numbers as text, 10 before 9, so `invoices` has to come in that order too.
            expect(one.invoices, name).toEqual([...one.paid, ...one.asked].sort());
        });
    for (let round = 0; round < ROUNDS; round++) {
        const name = `seed ${seed}, round ${round}`;
        const charged = new Set<string | null>();
        // Two steps for each waiter, in turns: first, second, first, second.
        const steps = () => [...waiters, ...waiters].flatMap(waiter => waiter.Step(charged));
        // The Set sends a ticket once, even if two steps touched it.
        await bar.apart(dice.Pick(bar.tills), () => [...new Set(steps())]);
        await agree(name);
        const [till] = bar.tills;
        // Refunds are given on the first till alone, and only after both agree, so that none is
        // paid out twice.
        for (const ticket of bar.fresh(till).filter(({ ToRefund }) => ToRefund)) {
            // Read before the refund, which may change what is due.
            given += Number(ticket.ToRefund);
            staff.refund(ticket);
            await ticket.DoCommit();
        }
        await agree(name);
        const sum = toCents(bar.accounts(till).paid.reduce((one, other) => one + other, 0));
        // Compares in cents, since sums of decimals drift. With 12.40 and 7.60 taken and 2.50
        // given back, the books must hold 17.50.
        expect(sum, name).toBe(toCents(waiters[0].taken + waiters[1].taken - given));
        const ended = bar.fresh(till).filter(({ IsValid }) => !IsValid);
        // A ticket that has ended, for instance by a merge, must not keep active lines, or those
        // units would vanish from the bill.
        const lost = ended.flatMap(({ products }) => products.filter(({ status }) => status === 'AC'));
        expect(lost, name).toEqual([]);
    }
    await bar.close();
});
