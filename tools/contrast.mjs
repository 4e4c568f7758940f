// Checks the colours of the screens: node tools/contrast.mjs
// AA (4.5) for all text, AAA (7) wherever an amount can stand, 3 for outlines that have to be seen.
import { readFileSync } from 'node:fs';

/**
 * Comments go first, because a comment before a rule would otherwise count as part of its selector
 * and hide the theme.
 */
const css = readFileSync('src/styles/tokens.css', 'utf8').replace(/\/\*.*?\*\//gs, '');

function tokensOf(theme) {
    const tokens = {};
    for (const [, selector, body] of css.matchAll(/([^{}]+)\{([^{}]*)\}/g)) {
        // The theme must be one whole entry of the selector list: ".dark, .night" counts for
        // .dark, ".dark .card" doesn't.
        if (!selector.split(',').some(part => part.trim() === theme)) continue;
        for (const [, name, value] of body.matchAll(/(--zb-[\w-]+):\s*([^;]+);/g)) tokens[name] = value.trim();
    }
    return name => {
        let value = tokens[`--zb-${name}`];
        // Follows references until a plain value stands there: slice(4, -1) turns var(--zb-blue)
        // into --zb-blue. A name that doesn't exist gives undefined, which ends the loop and
        // throws below.
        while (value?.startsWith('var(')) value = tokens[value.slice(4, -1)];
        if (!/^#[0-9a-f]{6}$/i.test(value ?? '')) throw new Error(`${theme} has no colour ${name}: ${value}`);
        return value;
    };
}

/**
 * Relative luminance as WCAG defines it, from 0 for #000000 to 1 for #ffffff. Each channel is made
 * linear before the weights apply.
 */
function luminance(colour) {
    const [r, g, b] = [1, 3, 5]
        .map(at => parseInt(colour.slice(at, at + 2), 16) / 255)
        .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
    return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

function contrast(one, other) {
    // Sorted with the lighter first, so the order of the arguments doesn't matter. Black and white
    // give 1.05 / 0.05 = 21, equal colours give 1.
    const [light, dark] = [luminance(one), luminance(other)].sort((a, b) => b - a);
    return (light + 0.05) / (dark + 0.05);
}

const places = ['bg', 'surface', 'raised', 'sunken'];
const voices = ['blue', 'green', 'amber', 'red'];
/**
 * Each entry is front, back and the least ratio between them. Names stand without --zb-, which the
 * lookup adds.
 */
const pairs = [
    ...places.map(place => ['text', place, 7]),
    ...places.map(place => ['text-2', place, 4.5]),
    ['on-bar', 'bar', 7],
    ['on-bar-2', 'bar', 4.5],
    ['on-bar-mark', 'bar', 3],
    ['edge', 'bg', 3],
    ['edge', 'surface', 3],
    ['focus', 'bg', 3],
    ['focus', 'surface', 3],
    ...voices.flatMap(voice => [
        [`on-${voice}`, voice, 7],
        [`${voice}-ink`, 'surface', 7],
        [`${voice}-ink`, 'bg', 4.5],
        [`${voice}-ink`, 'raised', 4.5],
        [`${voice}-ink`, `${voice}-soft`, voice === 'red' ? 7 : 4.5],
        ['text', `${voice}-soft`, 7],
    ]),
];

let failed = 0;
for (const theme of ['.light', '.dark']) {
    const token = tokensOf(theme);
    for (const [front, back, least] of pairs) {
        const ratio = contrast(token(front), token(back));
        if (ratio >= least) continue;
        failed += 1;
        console.log(`${theme.slice(1)}: ${front} on ${back} has ${ratio.toFixed(2)}, needs ${least}`);
    }
}
// Twice the pairs, because the loop above checks them once for each of the two themes.
console.log(failed ? `${failed} pairs fail` : `All ${2 * pairs.length} pairs hold`);
process.exitCode = failed ? 1 : 0;
