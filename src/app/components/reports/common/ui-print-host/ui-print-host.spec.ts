/*
 * Prints a table of 3,000 rows through the real print host and row directive, with only the toast
 * replaced. It checks that the copy holds every row in order and that timers could still run while
 * the rows were drawn.
 */
import { ChangeDetectionStrategy, Component, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { toastService } from '../../../../modules/common/toast-service';
import { PrintRow } from './print-row';
import { UiPrintHost } from './ui-print-host';

const ROWS = 3_000;

@Component({
    imports: [PrintRow, UiPrintHost],
    template: `
        <ui-print-host>
            <ng-template>
                <table>
                    <tr *printRow="let row of rows">
                        <td>{{ row }}</td>
                    </tr>
                </table>
            </ng-template>
        </ui-print-host>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
class Host {
    /**
     * Each row has its own text, so a missing, doubled or misplaced one shows up in the
     * comparison.
     */
    rows = Array.from({ length: ROWS }, (_, at) => `#${at}`);
    host = viewChild.required(UiPrintHost);
}

it('prints all rows of a long table, and leaves the page free meanwhile', async () => {
    const toast = { ShowWait: vi.fn(), ShowProgress: vi.fn(), HideWait: vi.fn() };
    TestBed.configureTestingModule({ providers: [{ provide: toastService, useValue: toast }] });
    const fixture = TestBed.createComponent(Host);
    await fixture.whenStable();
    let turns = 0;
    // This timer can only tick when drawing gives up the thread. Had all rows been drawn in one
    // go, the count would stay near zero.
    const clock = setInterval(() => turns++, 1);
    const page = await fixture.componentInstance.host().Print();
    clearInterval(clock);
    const cells = [...page.querySelectorAll('td')].map(({ textContent }) => textContent);
    expect(cells).toEqual(fixture.componentInstance.rows);
    expect(turns).toBeGreaterThan(5);
    // The waiting message has to be taken away again, and just once for one print.
    expect(toast.HideWait).toHaveBeenCalledOnce();
});
