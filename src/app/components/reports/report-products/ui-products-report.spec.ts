/*
 * Checks the products report from grouped sales to printed table, and the option chart of a single
 * product. The first test renders the screen with made-up sales and then gives its filled report
 * to the print component, so both must agree. The second builds ProductReport directly and looks
 * at the chart's labels.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { openScreen } from '../../../../testing/screen';
import type { TicketProduct } from '../../../modules/model/ticket-product';
import { daysService, madeUpDays, rows, words } from '../testing/made-up-days';
import { ProductReport } from './modal-product/product-report';
import { UiProductsPrint } from './print-report/ui-products-print';
import { UiProductsReport } from './ui-products-report';

it('adds up what was sold under one name, whatever its price was, on the screen and on paper', async () => {
    const { data, place, tickets } = madeUpDays();
    const providers = [daysService(tickets).provider];
    const { part, screen, settle } = await openScreen(UiProductsReport, {
        data,
        inputs: { place, active: true },
        providers,
    });
    await settle();
    expect(words(part('productsreport-income-chart'))).toBe('Caña28,00€Tortilla19,00€');
    expect(words(part('productsreport-amount-chart'))).toBe('Caña10Tortilla2');
    // Caña is sold as 70 at 2.50 and as 72 at 3.00; its row has to keep both ids, because the
    // units are fetched by them.
    expect(screen.Report.ProductsList[0].objid).toEqual(['70', '72']);
    // TestBed can't be configured again once it has created a component, so it is reset before the
    // second screen.
    TestBed.resetTestingModule();
    const { element } = await openScreen(UiProductsPrint, { inputs: { report: screen.Report } });
    expect(rows(element.querySelector('table'))).toEqual([
        '10 x Caña - 2.50€ - 3.00€ | 4 en oferta | 28.00€',
        '2 x Tortilla - 9.50€ |  | 19.00€',
    ]);
});

it('puts the rare combinations of options together, and has no such chart for a product without options', () => {
    const product = { objid: ['70'], name: 'Café', range: [1, 1], amount: 0, inoffer: 0, income: 0 } as const;
    const period = { ini: new Date(0), end: new Date(1), steps: [] };
    const labels = (units: readonly string[]) => {
        // Each string stands for one unit: its option's name, or no options at all where it is
        // empty.
        const items = units.map(name => ({ options: name ? [{ option: { name } }] : [] }) as unknown as TicketProduct);
        return new ProductReport({ tr: key => key }, product, period, items).OptionChart?.data.labels ?? null;
    };
    expect(labels(['', ''])).toBeNull();
    expect(labels(['', '', 'A, B'])).toEqual(['(66.7%) ', '(33.3%) A, B']);
    const twelve = Array.from({ length: 12 }, (_, at) => String(at));
    expect(labels([...twelve, '11'])).toHaveLength(11);
    // Of 13 units, '11' occurs twice and eleven other names once. Ten names keep a label of their
    // own, and the two units left over make 2 / 13 = 15.4 %.
    expect(labels([...twelve, '11'])!.at(-1)).toBe('(15.4%) @place_reports_products_label_other');
});
