/*
 * Follows a print from the tab's buttons to the print service and checks the heading and the
 * title. The page itself is replaced by a short one, so the test depends on no report's layout.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../testing/screen';
import { printService } from '../../../modules/print-service';
import { ReportScreen } from '../common/report-screen';
import { daysService, madeUpDays } from '../testing/made-up-days';
import { TabReports } from './tab-reports';

it('prints whose report it is, for an owner with several venues', async () => {
    const { data, place, tickets } = madeUpDays();
    const { provider } = daysService(tickets);
    const page = document.createElement('div');
    page.innerHTML = '<p>Total</p>';
    // PrintView is a getter, so it is replaced on the prototype, which the report screens inherit
    // from.
    vi.spyOn(ReportScreen.prototype, 'PrintView', 'get').mockResolvedValue(page);
    const { tap, settle } = await openScreen(TabReports, {
        data,
        inputs: { place, active: true },
        providers: [provider],
    });
    await settle();
    await tap('placereports-options-button');
    await tap('placereports-print-button');
    const title = 'Bar La Esquina - Informe de ingresos';
    const [[name, printed]] = vi.mocked(TestBed.inject(printService).PrintReport).mock.calls;
    // The title must also stand inside the page, ahead of its content, hence the title directly
    // followed by 'Total'.
    expect([name, printed?.textContent]).toEqual([title, `${title}Total`]);
});
