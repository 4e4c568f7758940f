// Runs everything that must pass, to the end, and closes with how many tests ran: node tools/test.mjs [STEP]..
import { spawn } from 'node:child_process';
import { stripVTControlCharacters } from 'node:util';

const STEPS = {
    format: 'check:format',
    types: 'check:types',
    lint: 'check:lint',
    texts: 'check:texts',
    unit: 'test:unit',
    screens: 'test:screens',
    build: 'build',
    journeys: 'test:journeys',
};

function run(script) {
    return new Promise(done => {
        const child = spawn('npm', ['run', script], { stdio: ['ignore', 'pipe', 'inherit'], shell: true });
        let output = '';
        child.stdout.on('data', part => {
            process.stdout.write(part);
            output += part;
        });
        child.once('close', code => done({ passed: code === 0, output: stripVTControlCharacters(output) }));
    });
}

/** What a runner says at its end, such as "Tests  1 failed | 12 passed (13)", as it says it. */
function closingLines(output) {
    return [...output.matchAll(/^ *(Test Files|Tests) .+\(\d+\)$/gm)].slice(-2).map(([line]) => line);
}

const asked = process.argv.slice(2);
const failures = [];
const closing = [];
for (const [name, script] of Object.entries(STEPS)) {
    if (asked.length && !asked.includes(name)) continue;
    const { passed, output } = await run(script);
    if (!passed) failures.push(name);
    const lines = closingLines(output);
    if (lines.length) closing.push(`${name}:`, ...lines);
}

console.log(failures.length ? `\nThese steps failed: ${failures.join(', ')}` : '\nEverything passed');
console.log(closing.join('\n'));
process.exitCode = failures.length ? 1 : 0;
