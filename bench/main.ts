// Measures what people wait for: npm run bench [-- --json] [NAME..]
import { fiftyDevices } from './fifty-devices';
import { firstAnswer } from './first-answer';
import { firstLoad, restartLoad } from './first-load';
import { firstVisitBytes } from './first-visit-bytes';
import type { Bench } from './measure';
import { productSearch } from './product-search';
import { ticketRefresh } from './ticket-refresh';
import { loginToVenue, restartToVenue } from './venue-shell';

const BENCHES: Record<string, Bench> = {
    'first-visit-bytes': firstVisitBytes,
    'login-to-venue': loginToVenue,
    'restart-to-venue': restartToVenue,
    'first-answer': firstAnswer,
    'first-load': firstLoad,
    'restart-load': restartLoad,
    'product-search': productSearch,
    'fifty-devices-p95': fiftyDevices,
    'ticket-refresh': ticketRefresh,
};

const asked = process.argv.slice(2).filter(argument => !argument.startsWith('--'));
const json = process.argv.includes('--json');

for (const [name, bench] of Object.entries(BENCHES)) {
    if (asked.length && !asked.includes(name)) continue;
    const { value, unit, floor, ratio } = await bench();
    if (json) console.log(JSON.stringify({ name, value, unit, floor, ratio }));
    else console.log(`${name}: ${value} ${unit}, floor ${floor}, ratio ${ratio}`);
}
