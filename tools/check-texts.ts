// Finds keys without a text, and texts whose placeholders get no value.
import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { ErrorCode } from '../wire/errors';
import { Endings, Text, Texts, problemsOfTexts } from './texts';

const LANGUAGES = ['es', 'en'];
const MODULES = ['base', 'main', 'guest', 'delivery'];

/**
 * A numeric enum lists its names among its values too, so only the numbers are kept. Success is no
 * error and needs no text.
 */
const codes = Object.values(ErrorCode).filter(code => typeof code === 'number' && code !== ErrorCode.Success);
const ENDINGS: Endings = { '@service_request_error_': codes.map(String) };

/**
 * Specs and the helpers in testing folders are left out, so a key that only they use isn't asked
 * for. The path stays with the code.
 */
const sources = readdirSync('src/app', { recursive: true, encoding: 'utf8' })
    .filter(path => /\.(ts|html)$/.test(path) && !/\.spec\.ts$|[\\/]testing[\\/]/.test(path))
    .map(path => ({ path: join('src/app', path), code: readFileSync(join('src/app', path), 'utf8') }));

function textsOf(language: string): Texts {
    const tables = MODULES.map(module => readFileSync(`public/assets/lang/${module}/${language}.json`, 'utf8'));
    // Keyed by id over all modules: where two tables share an id, the one later in MODULES wins.
    return new Map(tables.flatMap(table => (JSON.parse(table) as Text[]).map(text => [text.id, text] as const)));
}

const languages = new Map(LANGUAGES.map(language => [language, textsOf(language)]));
const problems = problemsOfTexts(sources, languages, ENDINGS);
problems.forEach(problem => console.error(problem));
console.log(problems.length ? `${problems.length} faults in the texts` : 'Every text is there');
// Setting the code instead of exiting lets the messages above be written out first.
process.exitCode = problems.length ? 1 : 0;
