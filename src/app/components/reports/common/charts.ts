import type { ChartConfiguration } from 'chart.js';

/** Bars stand close, with round shoulders. Each colour is the theme's on the screen, and the one behind it on paper. */
const BARS = {
    borderWidth: 1,
    borderRadius: { topLeft: 4, topRight: 4 },
    categoryPercentage: 0.96,
    barPercentage: 0.92,
};
export const BLUE = {
    ...BARS,
    backgroundColor: 'var(--zb-blue, rgba(66, 140, 255, 0.8))',
    borderColor: 'var(--zb-blue, rgb(66, 140, 255))',
};
export const PALE = { ...BLUE, backgroundColor: 'var(--zb-blue-soft, rgba(66, 140, 255, 0.2))' };
export const GREY = {
    ...BARS,
    backgroundColor: 'var(--zb-blue, rgba(128, 128, 128, 0.8))',
    borderColor: 'var(--zb-blue, rgb(128, 128, 128))',
};

const COLOURS = (
    '#3366cc #dc3912 #ff9900 #109618 #990099 #0099c6 #dd4477 #66aa00 #b82e2e #316395 #3366cc #994499 #22aa99 #aaaa11 ' +
    '#6633cc #e67300 #8b0707 #651067 #329262 #5574a6 #3b3eac #b77322 #16d620 #b91383 #f4359e #9c5935 #a9c413 #2a778d ' +
    '#668d1c #bea413 #0c5922 #743411'
).split(' ');

/** Letters of a name that have room beside its bar on paper. */
const LONGEST = 36;
const TOKENS = ['blue', 'amber', 'green', 'red', 'edge'];

/** So many colours that tell bars and slices apart, a little translucent. The first ones are the theme's on the screen. */
export const palette = (length: number): string[] =>
    Array.from({ length }, (_, at) => {
        const given = `${COLOURS[at % COLOURS.length]}cc`;
        return at < TOKENS.length ? `var(--zb-${TOKENS[at]}, ${given})` : given;
    });

/** Hairlines, few figures, and labels that stay level. */
export function chartOptions({ legend = false, stacked = false } = {}) {
    return {
        maintainAspectRatio: false,
        plugins: {
            legend: {
                display: legend,
                position: 'bottom',
                align: 'end',
                labels: { usePointStyle: true, pointStyle: 'line' },
            },
        },
        scales: {
            x: { stacked, grid: { display: false }, ticks: { maxRotation: 0, autoSkipPadding: 16 } },
            y: { stacked, beginAtZero: true, border: { display: false }, ticks: { maxTicksLimit: 6, precision: 0 } },
        },
    } satisfies ChartConfiguration['options'];
}

export interface Bar {
    readonly label: string;
    readonly value: number;
}

/** One series over time. */
export function barChart(label: string, bars: readonly Bar[], look = BLUE): ChartConfiguration {
    return { type: 'bar', options: chartOptions(), data: series(label, bars, look) };
}

const shortened = (name: string) => (name.length > LONGEST ? `${name.slice(0, LONGEST - 1).trim()}…` : name);

/** Names below each other, each with its own colour and none left out. */
export function rankingChart(label: string, bars: readonly Bar[]): ChartConfiguration {
    const { scales, ...options } = chartOptions();
    // What is too long for its place would lose its beginning.
    const callback = (_value: unknown, at: number) => shortened(bars[at].label);
    const y = { grid: { display: false }, ticks: { autoSkip: false, callback } };
    return {
        type: 'bar',
        options: { ...options, indexAxis: 'y', scales: { x: { ...scales.y, stacked: false }, y } },
        data: series(label, bars, { backgroundColor: palette(bars.length) }),
    };
}

/** The parts of a ring, in their order and colours. */
export function slicesOf(chart: ChartConfiguration | null) {
    const { labels = [], datasets: [series] = [] } = chart?.data ?? {};
    const colours = series?.backgroundColor as string[];
    return labels.map((label, at) => ({
        label: label as string,
        value: series!.data[at] as number,
        colour: colours[at],
    }));
}

function series(label: string, bars: readonly Bar[], look: object): ChartConfiguration['data'] {
    const data = bars.map(({ value }) => value);
    return { labels: bars.map(bar => bar.label), datasets: [{ label, data, ...look }] };
}
