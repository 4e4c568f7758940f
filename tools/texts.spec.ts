/*
 * Gives small pieces of code and tables to the checker of texts, and compares its messages word
 * for word and in order.
 */
import { expect, it } from 'vitest';
import { Text, countValues, problemsOfTexts } from './texts';

const table = (...texts: Text[]) => new Map(texts.map(text => [text.id, text]));

const plain = { id: '@ok', tr: 'OK' };
const sum = { id: '@sum', tr: '{{amount}} of {{total}}', args: ['amount', 'total'] };
const error = { id: '@error_1', tr: 'Broken' };

function problems(code: string, es = [plain, sum, error], en = es): string[] {
    const languages = new Map(Object.entries({ es: table(...es), en: table(...en) }));
    return problemsOfTexts([{ path: 'a.ts', code }], languages, { '@error_': ['1'] });
}

// Commas within brackets or quotes part no values, so the second row gives two. A variable in
// place of the array can't be counted and passes.
it.each([
    [`tr('@ok')`, []],
    [`<b title="@ok">{{ tr('@sum', [price(1, 2), "a, b"]) }}</b>`, []],
    [`tr('@sum', values)`, []],
    ['tr(`@error_${code}`)', []],
    [`import { x } from '@angular/core'`, []],
    [`tr('@gone')`, [`a.ts: @gone has no text in 'es'`, `a.ts: @gone has no text in 'en'`]],
    [`tr('@gone_' + code)`, [`a.ts: no text in 'es' begins with @gone_`, `a.ts: no text in 'en' begins with @gone_`]],
    [`tr('@sum')`, ['a.ts: @sum takes 2 values and gets 0']],
    [`tr('@sum', [1])`, ['a.ts: @sum takes 2 values and gets 1']],
])('judges %s', (code, expected) => {
    expect(problems(code)).toEqual(expected);
});

// That `en` has another text with this beginning is not enough: the listed ending counts.
it('finds an ending of a built key that has no text', () => {
    expect(problems(`'@error_' + code`, [error], [{ id: '@error_2', tr: 'Lost' }])).toEqual([
        `a.ts: @error_1 has no text in 'en'`,
    ]);
});

it('finds placeholders that no value reaches, and args in another order', () => {
    const bare = { id: '@bare', tr: '{{name}}' };
    const turned = { ...sum, args: ['total', 'amount'] };
    expect(problems('', [bare, sum], [turned])).toEqual([
        `@bare: a placeholder in 'es' is missing from its args`,
        '@sum: its args differ between the languages',
    ]);
});

// Counting starts at 1, just past the opening bracket. A comma at the end adds no value, and a
// spread makes the number unknown.
it.each([
    ['[]', 0],
    ['[a, [b, c], f(d, e),]', 3],
    [`['],', a]`, 2],
    ['[...all]', null],
])('counts the values of %s', (code, count) => {
    expect(countValues(code, 1)).toBe(count);
});
