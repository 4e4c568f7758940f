/*
 * Tests that the colours in tokens.css stand out enough from one another in the light and the dark
 * theme. The stylesheet is read once as text, and coloursOf turns the rules of one theme into a
 * lookup by name. For each entry of PAIRS the test looks up both colours, and contrast compares
 * their luminances. Pairs below their least ratio are collected, so one run shows them all.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';

/**
 * Without its comments, so that the text before a brace is nothing but the selector.
 */
const css = readFileSync('src/styles/tokens.css', 'utf8').replace(/\/\*.*?\*\//gs, '');

/** The colours of a theme by their names. */
function coloursOf(theme: string): (name: string) => string {
    const tokens = new Map<string, string>();
    for (const [, selector, body] of css.matchAll(/([^{}]+)\{([^{}]*)\}/g)) {
        // A rule may name several themes, separated by commas, and then counts for each of them.
        if (!selector.split(',').some(part => part.trim() === theme)) continue;
        // The name is kept without --zb-, as PAIRS writes it. If a theme sets it twice, the later
        // value wins, as in CSS for equal selectors.
        for (const [, name, value] of body.matchAll(/--zb-([\w-]+):\s*([^;]+);/g)) tokens.set(name, value.trim());
    }
    return name => {
        const colour = tokens.get(name) ?? '';
        // Six hex digits are required because luminance cuts the text at fixed places. A missing
        // name, a short #fff or a var() throws and so fails the test.
        if (!/^#[0-9a-f]{6}$/i.test(colour)) throw new Error(`${theme} has no colour ${name}: ${colour}`);
        return colour;
    };
}

function luminance(colour: string): number {
    const [r, g, b] = [1, 3, 5]
        .map(at => parseInt(colour.slice(at, at + 2), 16) / 255)
        .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
    return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

function contrast(one: string, other: string): number {
    const [light, dark] = [luminance(one), luminance(other)].sort((a, b) => b - a);
    // The 0.05 on both sides keeps the division from failing on black, and sets the range from 1
    // to 21.
    return (light + 0.05) / (dark + 0.05);
}

/** 4.5 for all text, 7 wherever an amount can stand, 3 for outlines that have to be seen. */
const PAIRS: readonly (readonly [front: string, back: string, least: number])[] = [
    ...['bg', 'surface', 'raised', 'sunken'].flatMap(
        place =>
            [
                ['text', place, 7],
                ['text-2', place, 4.5],
            ] as const,
    ),
    ['on-bar', 'bar', 7],
    ['on-bar-2', 'bar', 4.5],
    ['on-bar-mark', 'bar', 3],
    ['edge', 'bg', 3],
    ['edge', 'surface', 3],
    ['focus', 'bg', 3],
    ['focus', 'surface', 3],
    ...['blue', 'green', 'amber', 'red'].flatMap(
        voice =>
            [
                [`on-${voice}`, voice, 7],
                [`${voice}-ink`, 'surface', 7],
                [`${voice}-ink`, 'bg', 4.5],
                [`${voice}-ink`, 'raised', 4.5],
                [`${voice}-ink`, `${voice}-soft`, voice === 'red' ? 7 : 4.5],
                ['text', `${voice}-soft`, 7],
            ] as const,
    ),
];

it.each(['.light', '.dark'])('shows everything clearly in the theme %s', theme => {
    const colour = coloursOf(theme);
    const faint = PAIRS.filter(([front, back, least]) => contrast(colour(front), colour(back)) < least);
    // Compared with an empty list rather than by length, so that a failure prints the pairs
    // themselves.
    expect(faint).toEqual([]);
});
