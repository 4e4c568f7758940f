import { NO_MARGINS, type PageMargins, pixelsToMillimetres } from '../model/paper/printed-page';

const SETTLE_MS = 500;

/** A frame with the page in it, once the page has loaded. */
function loadFrame(html: string, prepare: (frame: HTMLIFrameElement) => void): Promise<HTMLIFrameElement> {
    const frame = document.createElement('iframe');
    prepare(frame);
    frame.srcdoc = html;
    return new Promise(resolve => {
        frame.addEventListener('load', () => resolve(frame), { once: true });
        document.body.append(frame);
    });
}

/**
 * The height of a page in millimetres, on the paper that it is for. Scripts stay off: the page holds what people have
 * typed.
 */
export async function htmlHeight(html: string, { width, left, right }: PageMargins = NO_MARGINS): Promise<number> {
    const frame = await loadFrame(html, frame => {
        frame.sandbox.add('allow-same-origin');
        // A scroll bar would make it narrower.
        frame.scrolling = 'no';
        const size = { width: width ? `${width - left - right}mm` : '300px', height: '150px' };
        Object.assign(frame.style, { ...size, position: 'fixed', border: '0', visibility: 'hidden' });
    });
    const pixels = frame.contentDocument?.body.scrollHeight ?? 0;
    frame.remove();
    return pixelsToMillimetres(pixels);
}

/** Opens the browser's print dialog for the page, from a frame of its own. */
export async function browserPrint(html: string): Promise<void> {
    const frame = await loadFrame(html, ({ style, sandbox }) => {
        sandbox.add('allow-same-origin', 'allow-modals');
        Object.assign(style, { position: 'fixed', right: '0', bottom: '0', width: '0', height: '0', border: '0' });
    });
    const page = frame.contentWindow;
    if (!page) return;
    // Now the rule of the paper's width applies.
    page.document.body.classList.add('content');
    const end = () => {
        // It hides as it is removed.
        page.removeEventListener('pagehide', end);
        frame.remove();
    };
    page.addEventListener('afterprint', end, { once: true });
    page.addEventListener('pagehide', end, { once: true });
    await new Promise(resolve => setTimeout(resolve, SETTLE_MS));
    page.focus();
    page.print();
}
