import { escaped } from '../http/escaped';
import { typeOf } from '../files';
import type { DataFolder } from '../folder';

const POLICY = `default-src 'none'; img-src data:; style-src 'unsafe-inline'; font-src data:`;

/** The width, 300 pixels, at which devices measure how long a receipt is that they want as a file. */
const MEASURED_MM = 79.375;

/** Paper in millimetres. */
interface Paper {
    readonly width: number;
    readonly height: number;
}

/** The paper and margins that a page asks for in a rule that counts for nothing in a frame. */
function layoutOf(page: string) {
    const rule = /@page \{([^{}]{0,600})\}/.exec(page)?.[1] ?? '';
    const margin = (side: string) => Number(new RegExp(`margin-${side}: (\\d{1,2})mm`).exec(rule)?.[1] ?? 0);
    const [, width = 80, height = 200] = /size: (\d{2,3})mm (\d{2,4})mm/.exec(rule) ?? [];
    const [top, right, left] = ['top', 'right', 'left'].map(margin);
    return { paper: { width: Number(width), height: Number(height) }, top, right, left };
}

export const paperOf = (page: string): Paper => layoutOf(page).paper;

/**
 * Wraps a page that somebody sent, so that opening it is harmless: it stands in a frame that runs no script, follows no
 * redirection and loads nothing.
 */
export function sealed(page: string, notes: readonly string[], given?: Paper): string {
    const list = notes.map(note => `<p>${escaped(note)}</p>`).join('');
    const { paper, top, right, left } = layoutOf(page);
    const inner = (given ?? paper).width - left - right;
    // Lines break as they did where the height was measured, or the end of a long page would be cut off.
    const zoom = given ? Math.min(1, inner / MEASURED_MM) : 1;
    // A little shorter than the paper, or an empty second page follows.
    const height = ((given ?? paper).height - 0.5 - top) / zoom;
    const size = `width:${inner / zoom}mm;height:${height}mm;zoom:${zoom};margin:${top}mm 0 0 ${left / zoom}mm`;
    return `<!DOCTYPE html><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${POLICY}">
<style>body{margin:0}p{font:12px sans-serif;margin:2px 8px;color:#666}iframe{border:0;display:block;${size}}</style>
<iframe sandbox scrolling="no" srcdoc="${escaped(page)}"></iframe>${list}`;
}

/** A page shows a logo or two. It may come from anybody, and name the same picture again and again. */
const MOST = { pictures: 10, bytes: 4 * 1024 * 1024 };

/** Puts the venue's uploaded pictures into the page itself, which may load nothing. */
export function withPictures(page: string, folder: DataFolder): string {
    let [count, bytes] = [0, 0];
    return page.replace(
        /(\ssrc=["'])[^"']{0,300}\/upload\/([\w.-]{1,120})(["'])/g,
        (whole, start, name: string, end) => {
            const type = typeOf(name);
            if (!type?.startsWith('image/') || ++count > MOST.pictures) return whole;
            const content = folder.read('upload', name);
            if (!content || (bytes += content.length) > MOST.bytes) return whole;
            return `${start}data:${type};base64,${content.toString('base64')}${end}`;
        },
    );
}
