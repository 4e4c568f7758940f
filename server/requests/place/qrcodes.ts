/*
 * Draws a cell for each table of a place, except those with status DE, on A4 pages and answers
 * with the link to the stored PDF. `qrcodes` fills the grid row by row from the top left, while
 * `codeOf` turns each link into a path and `centre` places the text. Positions are in points, with
 * y growing upwards. The check with `mayLeave` needs the size of the finished file, so it follows
 * the saving, and it precedes the storing, so a refused sheet is never stored.
 */
import { ErrorCode } from '@wire/errors';
import { setImmediate as pause } from 'node:timers/promises';
import { grayscale, PDFDocument, StandardFonts, type PDFFont, type PDFPage } from 'pdf-lib';
import { create } from 'qrcode';
import { Refusal, type Handler, type PlaceCall } from '../../http/answer';
import { storeUpload } from '../../files';
import { mayLeave } from '../../rights/share';

const [WIDTH, HEIGHT] = [595.28, 841.89];
const [COLUMNS, ROWS] = [3, 4];
const MARGIN = 28;
/**
 * What the margins leave is shared out evenly: (595.28 - 56) / 3 gives a width of about 179.76,
 * (841.89 - 56) / 4 a height of about 196.47.
 */
const CELL = { width: (WIDTH - 2 * MARGIN) / COLUMNS, height: (HEIGHT - 2 * MARGIN) / ROWS };
const CODE = 128;

/** Makes a sheet with the codes of all tables, to be cut out and put on them. */
export const qrcodes: Handler<PlaceCall> = async ({ store, site, place, caller, query }) => {
    const tables = store
        .find('QRCODE', { place })
        .filter(({ status }) => status !== 'DE')
        .sort((a, b) => Number(a.number) - Number(b.number));
    const sheet = await PDFDocument.create();
    // The same tables give the same file, so asking often fills no disk.
    for (const set of [sheet.setCreationDate, sheet.setModificationDate]) set.call(sheet, new Date(0));
    const [bold, plain] = await Promise.all(
        [StandardFonts.HelveticaBold, StandardFonts.Helvetica].map(name => sheet.embedFont(name)),
    );
    // The built-in fonts cover only a limited set of signs, and drawing any other throws.
    // `written` therefore puts a space in its place, one for each code point, so an emoji made of
    // two UTF-16 units becomes a single space.
    const known = new Set(plain.getCharacterSet());
    const written = (text: unknown): string => {
        return Array.from(String(text ?? ''), sign => (known.has(sign.codePointAt(0)!) ? sign : ' ')).join('');
    };
    const venue = written(store.get('PLACE', place)?.name).slice(0, 40);
    const word = query.lang === 'EN' ? 'Table' : 'Mesa';
    let page = sheet.addPage([WIDTH, HEIGHT]);
    for (const [index, table] of tables.entries()) {
        // Others are served between two tables.
        await pause();
        // The place on the page, 0 to 11. Index 16 gives 4, so column 1 and row 1 of the second
        // page: left is about 207.76 and top about 617.42. Index 0 uses the page made before the
        // loop, which stays blank if there are no tables.
        const at = index % (COLUMNS * ROWS);
        if (index > 0 && at === 0) page = sheet.addPage([WIDTH, HEIGHT]);
        const left = MARGIN + (at % COLUMNS) * CELL.width;
        const top = HEIGHT - MARGIN - Math.floor(at / COLUMNS) * CELL.height;
        page.drawRectangle({
            x: left,
            y: top - CELL.height,
            ...CELL,
            borderWidth: 0.4,
            borderColor: grayscale(0.6),
            borderDashArray: [3, 3],
        });
        centre(page, venue, left, top - 18, 9, plain);
        const link = site.page('qr-access', { validQR: table.authorization as string, table: table.objid });
        // SVG paths run downwards from the given y, so this is the upper edge of the code. It ends
        // at top - 156, which leaves room for the table's name at top - 180.
        page.drawSvgPath(codeOf(link), { x: left + (CELL.width - CODE) / 2, y: top - 28, color: grayscale(0) });
        centre(page, written(`${table.prefix || word} ${table.number}`), left, top - 52 - CODE, 20, bold);
    }
    // Saving gives way to other work after each object, like the pause in the loop above.
    const content = await sheet.save({ objectsPerTick: 1 });
    if (!mayLeave(caller, content.length)) throw new Refusal(ErrorCode.Unapplicable);
    const name = storeUpload(site.folder, Buffer.from(content).toString('base64'));
    return { pdfurl: `${site.root}upload/${name}` };
};

/** The dark fields of a code as one drawn shape: a picture of each table would keep the server busy for seconds. */
function codeOf(link: string): string {
    const { modules } = create(link, { errorCorrectionLevel: 'M' });
    // The number of fields grows with the length of the link, but the code keeps its size. With 33
    // fields a side each is about 3.88 wide, and entry 40 lies in column 7 of row 1, at 27.15 and
    // 3.88.
    const side = CODE / modules.size;
    const fields = Array.from(modules.data, (isDark, at) => {
        const [x, y] = [(at % modules.size) * side, Math.floor(at / modules.size) * side];
        // Fields touch, and overlap a little so that no printer leaves gaps.
        return isDark
            ? `M${x.toFixed(2)} ${y.toFixed(2)}h${(side + 0.05).toFixed(2)}v${(side + 0.05).toFixed(2)}h-${(side + 0.05).toFixed(2)}z`
            : '';
    });
    return fields.join('');
}

/**
 * `left` is the edge of the cell, not of the text, and `y` is the baseline. Text wider than the
 * cell sticks out equally on both sides.
 */
function centre(page: PDFPage, text: string, left: number, y: number, size: number, font: PDFFont): void {
    page.drawText(text, { x: left + (CELL.width - font.widthOfTextAtSize(text, size)) / 2, y, size, font });
}
