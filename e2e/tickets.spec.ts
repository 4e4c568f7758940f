import { expect, it } from 'vitest';
import { textOf } from '../server/printing/text-pdf';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { TicketsTab } from './screens/tickets-tab';
import { PHONE, WAITER, journey } from './support/journey';
import { printedPages } from './support/paper';
import { followBar } from './support/tables';

const bar = journey();

it('an order reaches the kitchen once, is served, paid in cash, and printed with the change', async () => {
    const staff = await followBar(bar.url);
    const { page } = await bar.enter(WAITER, PHONE);
    const paper = (printer: string) => printedPages(bar.dataDir, staff, printer).map(textOf);
    await new TablesTab(page).card(6).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tap('cervezas', 'cana', 'cana');
    await menu.home();
    await menu.tap('croquetas_de_jamon');
    await menu.finish('prepare');
    const slip = ['Nueva comanda', 'Nuevos productos', '1 x [23] Croquetas de jamón'];
    await expect.poll(() => paper('cocina')).toEqual([expect.arrayContaining(slip)]);

    const tickets = await new TicketsTab(page).open();
    await tickets.show(6);
    await tickets.at('prepare-button').click();
    await tickets.at('paycash-button').click();
    expect(await tickets.takeCash(2000)).toBe('Cambio 7,90€');
    const lines = ['2 Caña 1.80€ 3.60€', 'Pagado en efectivo', 'Total 12.10€', 'Entregado 20.00€', 'Cambio 7.90€'];
    await expect.poll(() => paper('barra')).toEqual([expect.arrayContaining(lines)]);
    await tickets.at('header-price').waitFor({ state: 'detached' });
    expect([paper('cocina').length, paper('plancha').length]).toEqual([1, 0]);
});
