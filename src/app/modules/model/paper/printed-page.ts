/** Paper and margins in millimetres; without a width the page has no paper size. */
export interface PageMargins {
    readonly width: number;
    readonly top: number;
    readonly right: number;
    readonly bottom: number;
    readonly left: number;
}

export interface PageLook {
    /** The print style sheet's text. */
    readonly sheet?: string | null;
    /** Pixels. */
    readonly font?: number | null;
    readonly bold?: boolean;
    readonly margins?: PageMargins;
    /** Declarations for the body, as the printer's record holds them. */
    readonly custom?: string | null;
    /** Lines for the page's head. */
    readonly links?: readonly string[];
}

/** A printer of the venue, or one of the two that a print service of the old version has. */
export interface Printer {
    readonly objid?: string | null;
    readonly device: string | null;
    readonly type: string | null;
    readonly font?: number;
    readonly bold?: boolean;
    readonly width?: number;
    readonly top?: number;
    readonly right?: number;
    readonly bottom?: number;
    readonly left?: number;
    readonly style?: string | null;
}

/** What a page needs to know of its printer, for one that has to wait for it. */
export function asStored({
    objid,
    device,
    type,
    font,
    bold,
    width,
    top,
    right,
    bottom,
    left,
    style,
}: Printer): Printer {
    return { objid, device, type, font, bold, width, top, right, bottom, left, style };
}

export const NO_MARGINS: PageMargins = { width: 0, top: 0, right: 0, bottom: 0, left: 0 };

const LEAST_FONT = 10;
const PIXELS_PER_INCH = 96;
const MM_PER_INCH = 25.4;
/** What every page gets at its end, so that the cutter does not meet the last line. */
const TAIL_MM = 15;

/** Text as it may stand in markup. */
export const escapeText = (text: string): string =>
    text.replace(/[&<>]/g, sign => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign]!);

/** How a printer wants its pages. */
export const lookOf = ({
    font,
    bold,
    style,
    width = 0,
    top = 0,
    right = 0,
    bottom = 0,
    left = 0,
}: Printer): PageLook => ({
    font: font ? Math.max(font, LEAST_FONT) : null,
    bold,
    custom: style,
    margins: { width, top, right, bottom, left },
});

function pageRule({ width, top, right, bottom, left }: PageMargins): string[] {
    const paper = width ? [`size: ${width}mm 210mm portrait;`, `width: ${width}mm !important;`] : [];
    const margins = [
        `margin-top: ${top}mm;`,
        `margin-right: ${right}mm;`,
        `margin-bottom: ${bottom}mm;`,
        `margin-left: ${left}mm;`,
    ];
    return ['@page {', ...paper, ...margins, 'max-height: 99%;', 'max-width: 99%;', '}'];
}

/** The whole page around the markup of a rendered layout. */
export function pageText(title: string, body: string, look: PageLook): string {
    const { sheet, font, bold, margins = NO_MARGINS, custom, links = [] } = look;
    const type = [font ? `font-size: ${font}px !important;` : '', bold ? 'font-weight: bold !important;' : ''].filter(
        Boolean,
    );
    // A record of the venue must not be able to end the style and go on as markup.
    const safe = custom && !custom.includes('</') ? custom : null;
    const lines = [
        '<!DOCTYPE html><html><head><meta http-equiv="Content-type" content="text/html; charset=utf-8" />',
        `<title>${escapeText(title)}</title>`,
        ...links,
        '<style>',
        '@media print{.outside:not(:first-of-type) { page-break-before: always} }',
        ...pageRule(margins),
        ...(sheet ? [sheet] : []),
        ...(margins.width ? ['body.content {', `width: ${margins.width}mm !important;`, '}'] : []),
        ...(safe ? ['body {', safe, '}'] : []),
        ...(type.length ? ['* {', ...type, '}'] : []),
    ];
    return `${lines.join('\n')}\n</style></head><body>${body}</body></html>`;
}

/** The page with its paper cut to the length of what stands on it. */
export function cutToLength(html: string, { width, top, bottom }: PageMargins, height: number): string {
    const length = Math.ceil(height + top + bottom);
    const size = `size: ${width}mm ${length}mm`;
    // Browsers take no orientation beside two lengths: without the second rule a receipt would be a whole sheet long.
    return html.replace(`size: ${width}mm 210mm portrait;`, `${size} portrait;\n${size};`);
}

export function pixelsToMillimetres(pixels: number): number {
    return (pixels / PIXELS_PER_INCH) * MM_PER_INCH + TAIL_MM;
}
