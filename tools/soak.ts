// Evenings at a bar while everything fails around it: npm run soak -- [--seeds N] [--first SEED] [--steps N] [--loud]
// SOAK_KEEP=1 leaves the data folders behind.
import '@angular/compiler';
import type { VenueKind } from '../src/app/modules/data/testing/kinds';
import { soak } from '../src/app/modules/data/testing/soak';

const given = (name: string, otherwise: number) => {
    const at = process.argv.indexOf(`--${name}`);
    return at < 0 ? otherwise : Number(process.argv[at + 1]);
};

/** `--kind` plays evenings at one kind of venue only. */
const kindAt = process.argv.indexOf('--kind');
const kind = kindAt < 0 ? undefined : (process.argv[kindAt + 1] as VenueKind);

const say = console.info;
if (!process.argv.includes('--loud')) console.log = console.warn = console.error = () => undefined;

const first = given('first', Math.floor(Math.random() * 1_000_000));
let failures = 0;
for (let seed = first; seed < first + given('seeds', 10); seed++) {
    try {
        const { orders, crashes } = await soak(seed, given('steps', 40), kind);
        say(`seed ${seed}: all agree after ${orders} orders and ${crashes} crashes`);
    } catch (error) {
        failures++;
        say(`seed ${seed} FAILED: ${error instanceof Error ? error.message : error}`);
    }
}
process.exit(failures ? 1 : 0);
