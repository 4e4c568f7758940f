import type { DataFolder } from '../folder';
import { typeOf } from '../files';

const POLICY = `default-src 'none'; img-src data:; style-src 'unsafe-inline'; font-src data:`;

const escaped = (text: string): string => text.replace(/&/g, '&amp;').replace(/"/g, '&quot;').replace(/</g, '&lt;');

/**
 * Wraps a page that somebody sent, so that opening it is harmless: it stands in a frame that runs no script, follows no
 * redirection and loads nothing.
 */
export function sealed(page: string, notes: readonly string[], width = '80mm', height = '90vh'): string {
    const list = notes.map(note => `<p>${escaped(note)}</p>`).join('');
    return `<!DOCTYPE html><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${POLICY}">
<style>body{margin:0}p{font:12px sans-serif;margin:2px 8px;color:#666}iframe{border:0;display:block;width:${width};height:${height}}</style>
<iframe sandbox scrolling="no" srcdoc="${escaped(page)}"></iframe>${list}`;
}

/** Puts the venue's uploaded pictures into the page itself, which may load nothing. */
export function withPictures(page: string, folder: DataFolder): string {
    return page.replace(
        /(\ssrc=["'])[^"']{0,300}\/upload\/([\w.-]{1,120})(["'])/g,
        (whole, start, name: string, end) => {
            const type = typeOf(name);
            const content = type?.startsWith('image/') ? folder.read('upload', name) : null;
            return content ? `${start}data:${type};base64,${content.toString('base64')}${end}` : whole;
        },
    );
}
