/*
 * Exports a list of 20,000 rows as soon as its grid appears, while later steps of the filling are
 * still to come, and counts the lines of the file.
 */
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { UiSheet } from './ui-sheet';

it('exports all rows of a long list, also while it is still being filled', async () => {
    const rows = Array.from({ length: 20_000 }, (_, at) => ({ objid: String(at) }));
    const text = ({ objid }: (typeof rows)[number]) => objid;
    const columns = [{ field: 'orderno', title: '@place_reports_ticket_field_orderno', text }];
    const { screen, element } = await openScreen(UiSheet<(typeof rows)[number]>, { inputs: { columns, rows } });
    // The grid's code loads on demand, and before there is a grid an export does nothing.
    await vi.waitFor(() => expect(element.querySelector('.ag-root')).not.toBeNull());
    const file = new Promise<Blob>(resolve => {
        // Catches the file at the point where the browser would be given a link to it.
        vi.spyOn(URL, 'createObjectURL').mockImplementation(blob => {
            resolve(blob as Blob);
            return '';
        });
    });
    // The download of the grid asks for more than this browser has.
    vi.stubGlobal('MouseEvent', Event);
    await screen.Export('x');
    const lines = (await (await file).text()).trim().split('\n');
    vi.unstubAllGlobals();
    // One line more than there are rows, for the heads.
    expect(lines).toHaveLength(rows.length + 1);
});
