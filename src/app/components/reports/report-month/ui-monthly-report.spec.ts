/*
 * Checks the monthly report on the screen, in its download and on paper, with the clock held at 15
 * March 2024 so that March is the current month. The report helper applies changes to the made-up
 * data before it opens the screen, and the tests step back to February by the button. Much turns
 * on the night between the two months, when tickets of 29 February were paid on 1 March.
 */
import { TestBed } from '@angular/core/testing';
import { toServerTime } from '@wire/time';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openScreen } from '../../../../testing/screen';
import { goByClockOf } from '../../../modules/common/venue-clock';
import type { TestSurroundings } from '../../../modules/model/testing/test-surroundings';
import { csvText } from '../common/csv-text';
import { daysService, madeUpDays, rows, words } from '../testing/made-up-days';
import { UiMonthlyPrint } from './print-report/ui-monthly-print';
import { UiMonthlyReport } from './ui-monthly-report';

beforeEach(() => vi.useFakeTimers({ now: new Date(2024, 2, 15, 10) }));
// Gives the real clock back, or the frozen one would carry over into other tests.
afterEach(() => vi.useRealTimers());

async function report(
    prices: Readonly<Record<number, number>> = {},
    ...changes: Parameters<TestSurroundings['Apply']>
) {
    const { data, place, tickets } = madeUpDays();
    data.Apply(...changes);
    // Prices are keyed by ticket number, which starts at 1, and the list at 0.
    for (const [no, price] of Object.entries(prices)) tickets[Number(no) - 1].price = price;
    const providers = [daysService(tickets).provider];
    const opened = await openScreen(UiMonthlyReport, { data, inputs: { place, active: true }, providers });
    await opened.settle();
    // A function and not a list, so that it reads the page again after the month has changed.
    const active = () => [...opened.element.querySelectorAll('[data-id="reportmonth-brief-info"]')].map(words);
    return { ...opened, active };
}

// March has 33.00 + 5.50 + 2.99 + 60.50 = 101.99, and February 24.20 + 121.00 + 8.80 = 154.00. The
// 33.00 was ordered in February but paid at 00:30 on 1 March.
it('puts a payment on the day and in the month in which it was made', async () => {
    const { active, part, tap, settle } = await report();
    expect(active()).toEqual([
        '1 cierres de caja, 4 ticketsIngresos totales: 101,99€ (25,50€ por ticket)Base: 87,88€Impuestos: 14,11€' +
            'Base: 50,00€IVA (21%): 10,50€Base: 35,00€IVA (10%): 3,50€Base: 2,88€IVA (4%): 0,11€',
    ]);
    // The current month is the last one that can be shown.
    expect(part<HTMLButtonElement>('reportmonth-next-button')!.disabled).toBe(true);
    await tap('reportmonth-prev-button');
    await settle();
    expect(words(part('reportmonth-month-info'))).toBe('Febrero de 2024');
    expect(active()).toEqual([
        '1 cierres de caja, 3 ticketsIngresos totales: 154,00€ (51,33€ por ticket)Base: 130,00€Impuestos: 24,00€' +
            'Base: 100,00€IVA (21%): 21,00€Base: 30,00€IVA (10%): 3,00€',
    ]);
});

it('puts it there by the clock of the venue, wherever its owner reads the report', async () => {
    goByClockOf(() => 'America/New_York');
    try {
        const { active, tap, settle } = await report();
        await tap('reportmonth-prev-button');
        await settle();
        // What was paid shortly after midnight here, 33,00 and 5,50, was paid there on the evening before.
        expect(active()[0]).toContain('5 ticketsIngresos totales: 192,50€');
    } finally {
        // The zone is set outside the screen and would stay for the tests that follow, so it is
        // put back even when this one fails.
        goByClockOf(() => undefined);
    }
});

it('adds up the bases that stand on the invoices', async () => {
    // 0,05 + 0,05 + 2,88 + 50,00
    expect((await report({ 3: 0.05, 5: 0.05 })).active()[0]).toContain('Base: 52,98€');
});

it('downloads each day, its closings with what they took in, and its tickets', async () => {
    const { screen } = await report();
    const lines = csvText(screen.OnDownload()!).split('\n');
    expect(lines.slice(0, 3)).toEqual([
        'FECHA;CIERRES;PEDIDOS;TOTAL;BASE;IMPUESTOS;',
        'Viernes, 1 de Marzo de 2024;1;4;101,99€;87,88€;14,11€;',
        'Sábado, 2 de Marzo de 2024;0;0;0€;0€;0€;',
    ]);
    // Before this come the head, the 31 days of March and an empty row.
    expect(lines.slice(33)).toEqual([
        'Viernes, 1 de Marzo de 2024;',
        'Cierres de caja:;1;',
        'FECHA;USUARIO;TICKETS;INGRESOS;CAJA;EFECTIVO;TARJETA;PAYPAL;',
        // The night's payments and that of the evening before, which stands among the tickets of February.
        '02:00;Carmen Olmedo;3;47,30€;0,00€;5,50€;33,00€;8,80€;',
        'Número de tickets:;4;Ingresos: 101,99€;Base: 87,88€;Impuestos: 14,11€;' +
            'Base: 50,00€;IVA (21%): 10,50€;Base: 35,00€;IVA (10%): 3,50€;Base: 2,88€;IVA (4%): 0,11€;Imp. medio: 25,50€;',
        'PEDIDO;FACT;TICKET;BAI;SII;FECHA PAGO;PAGADO;PRECIO;',
        '2024-3;No;S1T3;No;No;00:30;Tarjeta;33,00€;',
        '2024-5;No;S1T5;No;No;00:40;Efectivo;5,50€;',
        '2024-8;No;S1T8;No;No;12:30;A cuenta;2,99€;',
        '2024-9;Si;S1T9;No;Si;13:05;Efectivo;60,50€;',
        '',
        '',
    ]);
});

// The second closing starts where the first one did, so its span is empty: the first has the three
// payments of 47.30 and the second has none.
it('counts the takings once where two devices closed the till in the same second', async () => {
    const created = toServerTime(new Date(2024, 2, 1, 2));
    const { screen } = await report(
        {},
        { table: 'AUDIT', objid: '62', place: '10', created, cash: '0.00' },
        { table: 'PLACE', objid: '10', audits: ['60', '61', '62'] },
    );
    expect(screen.Days[0].Audits.map(({ tickets, income }) => [tickets, income])).toEqual([
        [3, 47.3],
        [0, 0],
    ]);
});

it('prints every day unfolded', async () => {
    const { screen, tap, settle } = await report();
    await tap('reportmonth-prev-button');
    await settle();
    TestBed.resetTestingModule();
    const { element } = await openScreen(UiMonthlyPrint, { inputs: { report: screen } });
    // February 2024 had 29 days, and the quiet ones get a box as well.
    expect(element.querySelectorAll('.day-box')).toHaveLength(29);
    const [audits, orders] = element.querySelectorAll('table');
    // The closing at 16:00 took in 24.20 in cash and 121.00 by card, 145.20 in all. The 8.80 of
    // 22:05 came later, so it is among the tickets of the day but not in this closing.
    expect(rows(audits)).toEqual(['16:00 | Carmen Olmedo | 2 | 145,20€ | -20,00€ | 24,20€ | 121,00€ | 0,00€']);
    expect(rows(orders)).toEqual([
        '2024-1 | No | S1T1 | No | No | 14:00 | Efectivo | 24,20€',
        '2024-2 | Si | S1T2 | Si | No | 14:30 | Tarjeta | 121,00€',
        '2024-4 | No | S1T4 | No | No | 22:05 | Paypal | 8,80€',
    ]);
});
