// Measures what people wait for: npm run bench [-- --json] [NAME..]
import { afterYears } from './after-years';
import { fiftyDevices } from './fifty-devices';
import { firstAnswer } from './first-answer';
import { firstLoad, restartLoad } from './first-load';
import { planRedraw, tablesOpen } from './floor-plan';
import { firstVisitBytes } from './first-visit-bytes';
import { guestFirstTap, guestMenu, guestMenuBytes, guestPhoto, loginForm } from './guest-menu';
import { loadSteps } from './load-steps';
import type { Bench } from './measure';
import { firstLogin, firstTable } from './next-screens';
import { productSearch } from './product-search';
import { roundsMemory } from './rounds-memory';
import { catalogueOpen, pickerOpen, tapToCart } from './taking-orders';
import { ticketRefresh } from './ticket-refresh';
import { sendOnDeadLine, sendToSlip, ticketsOpen, ticketsStep } from './tickets';
import { loginToVenue, restartToVenue } from './venue-shell';
import { yearReport, yearReportStep } from './year-report';

/**
 * The keys are the names that the command line takes and that the output prints; the name inside
 * each Figure is not read here. Benches run in the order of this table. The entries made by
 * afterYears are built as soon as the module loads, even when other benches are asked for.
 */
const BENCHES: Record<string, Bench> = {
    'first-visit-bytes': firstVisitBytes,
    'guest-menu-bytes': guestMenuBytes,
    'guest-menu': guestMenu,
    'guest-photo': guestPhoto,
    'guest-first-tap': guestFirstTap,
    'login-form': loginForm,
    'first-login': firstLogin,
    'first-table': firstTable,
    'login-to-venue': loginToVenue,
    'restart-to-venue': restartToVenue,
    'first-answer': firstAnswer,
    'first-load': firstLoad,
    'restart-load': restartLoad,
    'load-longest-step': loadSteps,
    'memory-of-10000-rounds': roundsMemory,
    'product-search': productSearch,
    'fifty-devices-p95': fiftyDevices,
    'order-among-guests-after-years': afterYears('order-among-guests'),
    'guest-news-after-years': afterYears('guest-news'),
    'device-start-after-years': afterYears('device-start'),
    'closing-after-years': afterYears('closing'),
    'paid-today-after-years': afterYears('paid-today'),
    'ticket-refresh': ticketRefresh,
    'picker-open': pickerOpen,
    'catalogue-open': catalogueOpen,
    'tap-to-cart': tapToCart,
    'send-to-slip': sendToSlip,
    'send-on-dead-line': sendOnDeadLine,
    'tickets-open': ticketsOpen,
    'tickets-longest-step': ticketsStep,
    'plan-redraw': planRedraw,
    'tables-open': tablesOpen,
    'year-report': yearReport,
    'year-report-longest-step': yearReportStep,
};

/**
 * The first two entries of argv are the paths of node and of the script. Anything with two leading
 * dashes is a switch and no name, so "--json tickets-open" leaves only "tickets-open".
 */
const asked = process.argv.slice(2).filter(argument => !argument.startsWith('--'));
const json = process.argv.includes('--json');

// The application's own lines would stand between the figures.
const say = console.info;
// console.info is a property of its own, so say still prints after these two are replaced.
// console.error keeps working too.
console.log = console.warn = () => undefined;

// One bench is awaited before the next starts, so they don't compete for the processor. A bench
// that throws ends the run, with the earlier figures already printed.
for (const [name, bench] of Object.entries(BENCHES)) {
    if (asked.length && !asked.includes(name)) continue;
    const { value, unit, floor, ratio } = await bench();
    // One object for each line, so a reader can parse the output line by line. JSON has no
    // infinity: a ratio over a floor of 0 comes out as null.
    if (json) say(JSON.stringify({ name, value, unit, floor, ratio }));
    else say(`${name}: ${value} ${unit}, floor ${floor}, ratio ${ratio}`);
}
