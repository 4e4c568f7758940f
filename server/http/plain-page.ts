/*
 * Builds a complete HTML page with its headers as a Raw answer, which the dispatcher sends as it
 * stands.
 */
import { Raw } from './answer';
import { escaped } from './escaped';

/**
 * No script runs on such a page. Inline style has to be allowed because STYLE stands in the page
 * itself.
 */
const POLICY = `default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'`;
const STYLE = `body{font:18px/1.5 system-ui,sans-serif;max-width:420px;margin:12vh auto;padding:0 20px;text-align:center;color:#1b2836}
h1{font-size:26px;line-height:1.3}b{display:block;font-size:44px;margin:8px 0 24px}input,button{box-sizing:border-box;font:inherit;width:100%;padding:14px;margin:6px 0;border-radius:12px}
input{border:1px solid #8a97a5}button{border:0;background:#1763b8;color:#fff}button.quiet{background:#e3e8ed;color:#1b2836}`;

/** A small page of the server's own, for what happens outside the application. `body` is markup. */
export function plainPage(title: string, isEnglish: boolean, body: string): Raw {
    // The title is escaped here but the body is not: callers must escape what they put into it.
    const page = `<!DOCTYPE html><html lang="${isEnglish ? 'en' : 'es'}"><meta charset="utf-8">
<meta name="viewport" content="width=device-width"><title>${escaped(title)}</title><style>${STYLE}</style>
${body}</html>`;
    const headers = {
        'content-security-policy': POLICY,
        'referrer-policy': 'no-referrer',
        'cache-control': 'no-store',
    };
    return new Raw('text/html; charset=utf-8', page, 200, headers);
}
