// Evenings at a bar while everything fails around it: npm run soak -- [--seeds N] [--first SEED] [--steps N] [--loud]
// The seed decides how the venue works; `--kind bar` and the other names in `kinds.ts` play evenings at one kind only.
// `--conflicts ROUNDS` composes conflicts over thirty orders a round instead.
// SOAK_KEEP=1 leaves the data folders behind.
import '@angular/compiler';
import { kindOf, type VenueKind } from '../src/app/modules/data/testing/kinds';
import { playConflicts } from '../src/app/modules/data/testing/conflicts';
import { soak } from '../src/app/modules/data/testing/soak';

const given = (name: string, otherwise: number) => {
    const at = process.argv.indexOf(`--${name}`);
    return at < 0 ? otherwise : Number(process.argv[at + 1]);
};

const kindAt = process.argv.indexOf('--kind');
const wanted = kindAt < 0 ? null : (process.argv[kindAt + 1] as VenueKind);

const say = console.info;
if (!process.argv.includes('--loud')) console.log = console.warn = console.error = () => undefined;

const first = given('first', Math.floor(Math.random() * 1_000_000));
let failures = 0;
const rounds = given('conflicts', 0);
if (rounds) {
    const faults = await playConflicts(first, rounds, true, wanted ?? 'bar');
    say(faults.join('\n\n') || `seed ${first}: ${rounds} rounds of conflicts ended well`);
    process.exit(faults.length ? 1 : 0);
}
for (let seed = first; seed < first + given('seeds', 10); seed++) {
    const kind = wanted ?? kindOf(seed);
    try {
        const { orders, crashes } = await soak(seed, given('steps', 40), kind);
        say(`seed ${seed} (${kind}): all agree after ${orders} orders and ${crashes} crashes`);
    } catch (error) {
        failures++;
        say(`seed ${seed} (${kind}) FAILED: ${error instanceof Error ? error.message : error}`);
    }
}
process.exit(failures ? 1 : 0);
