import { beforeEach, expect, it, vi } from 'vitest';
import type { Product } from '../../src/app/modules/model/product';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import { addUp } from '../merging/add-up';
import { checkOrder } from '../orders/order-check';
import { openSharedBar, same } from '../testing/shared-bar';
import { until } from '../testing/tills';

vi.mock('../merging/add-up', async original => {
    const real = await original<{ addUp: typeof addUp }>();
    return { addUp: vi.fn(real.addUp) };
});

vi.mock('../orders/order-check', async original => {
    const real = await original<{ checkOrder: typeof checkOrder }>();
    return { ...real, checkOrder: vi.fn(real.checkOrder) };
});

beforeEach(() => {
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
});

it('a server that ends before it has added up what two devices did to an order does that when it starts', async () => {
    const bar = await openSharedBar();
    bar.forget();
    const [owner, waiter] = bar.tills;
    const [small, middle, large] = bar.products;
    const [ticket, other] = [await bar.order(small, middle, large), await bar.order(large)];
    await bar.apart(owner, () => {
        const known = same(waiter, ticket);
        const part = staff.split(known, known.products[2])!;
        staff.merge(other, ticket);
        vi.mocked(addUp).mockResolvedValue();
        return [ticket, other, known, part];
    });
    expect(addUp).toHaveBeenCalled();
    vi.mocked(addUp).mockReset();
    await bar.server.restart();
    await until(() => {
        expect(bar.accounts(owner)).toEqual({ paid: [], asked: [10, 15], back: [], invoices: [10, 15] });
    });
    await bar.close();
});

it('one that ends before it has written the invoice of what came onto a paid order does that when it starts', async () => {
    const bar = await openSharedBar();
    bar.forget();
    const [owner, waiter] = bar.tills;
    const [small, , large] = bar.products;
    const ticket = await bar.order(small);
    await bar.apart(owner, () => {
        const known = same(waiter, ticket);
        staff.pay(ticket, 'PAYCASH');
        staff.add(known, known.ToCart(waiter.data.storage.GetByRef('PRODUCT', large.objid) as Product, []));
        vi.mocked(checkOrder).mockResolvedValue();
        return [ticket, known];
    });
    expect(checkOrder).toHaveBeenCalled();
    vi.mocked(checkOrder).mockReset();
    await bar.server.restart();
    await until(() => {
        expect(bar.accounts(owner)).toEqual({ paid: [3], asked: [10], back: [], invoices: [10, 3] });
    });
    await bar.close();
});
