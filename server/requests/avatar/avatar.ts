/*
 * Draws an SVG picture from the query alone: size, two colours and the initials of a name, each
 * with a fallback, so even an empty query gives a picture.
 */
import { Raw, type Handler } from '../../http/answer';
import { escaped } from '../../http/escaped';

/** A picture with the initials of a name, for what has no photo. */
export const avatar: Handler = ({ query }) => {
    // Absent, unreadable or zero gives 128; 5 becomes 16 and 9000 becomes 512.
    const size = Math.min(Math.max(Math.trunc(Number(query.size)) || 128, 16), 512);
    const colour = (value: string | undefined, other: string): string =>
        /^[0-9a-f]{6}$/i.test(value ?? '') ? value! : other;
    const words = (query.name ?? '').trim().split(/\s+/).filter(Boolean);
    // First and last word count: "Ana María López" gives AL, "Ana" gives A, no name gives nothing.
    const initials = [words[0], ...words.slice(1).slice(-1)].map(word => Array.from(word ?? '')[0] ?? '').join('');
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 128 128">
<rect width="128" height="128" fill="#${colour(query.background, 'd3c79b')}"/>
<text x="64" y="65" fill="#${colour(query.color, '000000')}" font-family="Figtree, sans-serif" font-size="52" font-weight="600"
 text-anchor="middle" dominant-baseline="central">${escaped(initials.toLocaleUpperCase('es'))}</text></svg>`;
    return new Raw('image/svg+xml', picture, 200, { 'cache-control': 'public, max-age=86400' });
};
