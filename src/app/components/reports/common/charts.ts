import type { ChartConfiguration } from 'chart.js';

export const BLUE = { backgroundColor: 'rgba(66, 140, 255, 0.8)', borderColor: 'rgb(66, 140, 255)', borderWidth: 1 };
export const GREY = { backgroundColor: 'rgba(128, 128, 128, 0.8)', borderColor: 'rgb(128, 128, 128)', borderWidth: 1 };

const COLOURS = (
    '#3366cc #dc3912 #ff9900 #109618 #990099 #0099c6 #dd4477 #66aa00 #b82e2e #316395 #3366cc #994499 #22aa99 #aaaa11 ' +
    '#6633cc #e67300 #8b0707 #651067 #329262 #5574a6 #3b3eac #b77322 #16d620 #b91383 #f4359e #9c5935 #a9c413 #2a778d ' +
    '#668d1c #bea413 #0c5922 #743411'
).split(' ');

/** So many colours that tell bars and slices apart, a little translucent. */
export const palette = (length: number): string[] =>
    Array.from({ length }, (_, at) => `${COLOURS[at % COLOURS.length]}cc`);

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
            x: { stacked, grid: { display: false }, ticks: { maxRotation: 0 } },
            y: { stacked, beginAtZero: true, border: { display: false }, ticks: { maxTicksLimit: 6 } },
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

/** Names below each other, each with its own colour and none left out. */
export function rankingChart(label: string, bars: readonly Bar[]): ChartConfiguration {
    const { scales, ...options } = chartOptions();
    const y = { grid: { display: false }, ticks: { autoSkip: false } };
    return {
        type: 'bar',
        options: { ...options, indexAxis: 'y', scales: { x: { ...scales.y, stacked: false }, y } },
        data: series(label, bars, { backgroundColor: palette(bars.length) }),
    };
}

function series(label: string, bars: readonly Bar[], look: object): ChartConfiguration['data'] {
    const data = bars.map(({ value }) => value);
    return { labels: bars.map(bar => bar.label), datasets: [{ label, data, ...look }] };
}
