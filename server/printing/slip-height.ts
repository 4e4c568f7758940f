import { StandardFontEmbedder, StandardFonts } from 'pdf-lib';
import { type PageLook, NO_MARGINS, pixelsToMillimetres } from '../../src/app/modules/model/paper/printed-page';
import { textOf } from './text-pdf';

const PIXELS_PER_MM = 96 / 25.4;
/** What the print style sheet keeps free beside a slip, in millimetres, and above and below it in pixels. */
const [BESIDE, AROUND] = [6, 75];

/** How the print style sheet sets a row that holds this: letters, lines and room at the left in em, space in pixels. */
const ROWS = [
    { mark: 'class="kind"', size: 1.3, line: 1.4, left: 0, space: 0 },
    { mark: 'class="notes"', size: 1.3, line: 1.25, left: 0.8, space: 8 },
    { mark: 'class="bold"', size: 1, line: 1.4, left: 0, space: 19 },
    { mark: 'ticket-item', size: 1.36, line: 1.2, left: 0, space: 6 },
    { mark: 'italic', size: 1.15, line: 1.25, left: 1.97, space: 4 },
    { mark: '', size: 1.15, line: 1.4, left: 1.97, space: 0 },
];
/** The later lines of a dish stand in, below its name; on narrow paper less, as the large letters are smaller there. */
const HANGING = 1.67;
/** The number of the order and its table, side by side where there is room; the date and the time. */
const [LARGE, LARGE_LINE, TIME_LINE] = [2.3, 1.1, 1.92];

const letters = StandardFontEmbedder.for(StandardFonts.HelveticaBold as never);
/** In em. Signs that the font lacks are mostly wide ones. */
const widthOf = (text: string) => letters.widthOfTextAtSize(text.replace(/[^ -~¡-ÿ]/g, 'W'), 1);

/** How many lines a text takes where so many em fit into one. */
function linesOf(text: string, width: number, hanging: number): number {
    let [lines, used, room] = [1, 0, width];
    for (const word of text.split(' ')) {
        const length = widthOf(word);
        if (used && used + length > room) [lines, used, room] = [lines + 1, 0, width - hanging];
        // A word that is longer than the paper is broken.
        const more = Math.max(0, Math.ceil(length / room) - 1);
        lines += more;
        used += length - more * room + widthOf(' ');
    }
    return lines;
}

/** In em, where so many fit into a line and the large letters have this size. */
function headHeight(row: string, width: number, large: number): number {
    const [order, place] = row.split('</td>').map(cell => textOf(cell).join(''));
    const isBeside = widthOf(order) + widthOf(place) * large < width;
    return large * LARGE_LINE * linesOf(place, width / large, 0) + (isBeside ? 0 : 1.3 * 1.4);
}

/** The height of a slip's page in millimetres. There is no screen here to measure it on. */
export function slipHeight(markup: string, { font, margins = NO_MARGINS }: PageLook): number {
    const em = font ?? 12;
    const page = ((margins.width || 80) - margins.left - margins.right) * PIXELS_PER_MM;
    const paper = page - BESIDE * PIXELS_PER_MM;
    const [head, ...rows] = markup.split('</tr>').slice(0, -1);
    let height = AROUND + headHeight(head, paper / em, Math.min(LARGE, (page / em) * 0.19)) * em;
    for (const row of rows) {
        if (row.includes('colspan="6"')) {
            height += TIME_LINE * em;
            continue;
        }
        const { mark, size, line, left, space } = ROWS.find(({ mark }) => row.includes(mark))!;
        const width = paper / (em * size) - left;
        const hanging = mark === 'ticket-item' ? Math.min(HANGING, (page / (em * size)) * 0.14) : 0;
        const lines = textOf(row).reduce((sum, text) => sum + linesOf(text, width, hanging), 0);
        height += lines * em * size * line + space;
    }
    return pixelsToMillimetres(height);
}
