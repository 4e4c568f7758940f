/*
 * Gives the tables and bars of a plan a name and a place in canvas pixels, so that they can be
 * laid over the drawing. Names of tables include their state in words, which otherwise shows on
 * the canvas alone.
 */
import type { languageSupport } from '../../../../../../modules/common/language-support';
import type { FloorFit } from '../../../../../../modules/floor/floor-fit';
import type { FloorPlan } from '../../../../../../modules/floor/floor-plan';
import { hasUnsent, tableState } from '../../../../../../modules/floor/table-state';
import type { DrawItem } from '../../../../../../modules/model/draw-item';
import type { QrCode } from '../../../../../../modules/model/qr-code';
import { tableName } from '../../../../../model/table/table-name';

/** What can be opened on the plan, for those who don't see the canvas or don't use a pointer. */
export interface Spot {
    readonly id: string;
    readonly name: string;
    /** None: the bar. */
    readonly table: QrCode | null;
    /** Its place over the canvas, in pixels. */
    readonly x: number;
    readonly y: number;
    readonly size: number;
}

export function spotsOf(screen: Pick<languageSupport, 'tr'>, plan: FloorPlan, fit: FloorFit): readonly Spot[] {
    // The shorter side sets the size, so a spot doesn't reach beyond its item that way: 2 by 1 at
    // scale 40 gives 40.
    const placed = ({ coordinates }: DrawItem) => ({
        ...fit.ToCanvas(coordinates),
        size: Math.min(coordinates.w, coordinates.h) * fit.scale,
    });
    const tables = plan.tables.map(({ table, draw }) => ({
        id: `table-${table.number}`,
        name: [tableName(screen, table), ...signsOf(table).map(sign => screen.tr(sign))].join(', '),
        table,
        ...placed(draw),
    }));
    // Bars are filtered from all items of the plan and follow the tables in the result.
    const bars = plan.items.filter(({ type }) => type === 'BAR');
    return [
        ...tables,
        ...bars.map(bar => ({ id: 'bar', name: screen.tr('@ticket_bar_button'), table: null, ...placed(bar) })),
    ];
}

function signsOf(table: QrCode): readonly string[] {
    const state = `@place_table_status_${tableState(table)}`;
    // Unsent orders are looked up through the place, so a table without one reports just its
    // state.
    return table.place && hasUnsent(table.place, table) ? [state, '@place_table_unsent'] : [state];
}
