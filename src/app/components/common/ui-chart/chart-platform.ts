import {
    ArcElement,
    BarController,
    BarElement,
    CategoryScale,
    Chart,
    ChartConfiguration,
    ChartType,
    DoughnutController,
    Filler,
    Legend,
    LineController,
    LineElement,
    LinearScale,
    PointElement,
    Title,
    Tooltip,
    TooltipItem,
} from 'chart.js';

Chart.register(BarController, BarElement, LineController, LineElement, PointElement, DoughnutController, ArcElement);
Chart.register(CategoryScale, LinearScale, Legend, Title, Tooltip, Filler);
Chart.defaults.maintainAspectRatio = false;
Chart.defaults.set('animation', { duration: matchMedia('(prefers-reduced-motion: reduce)').matches ? 0 : 180 });

/** Axes keep the colours that they were made with; asked for anew, they follow the theme. */
const token =
    (name: string) =>
    ({ chart }: { chart: Chart }) =>
        getComputedStyle(chart.canvas).getPropertyValue(name);
const [text, line] = [token('--zb-text-2'), token('--zb-line')];
Chart.defaults.set('scale', {
    ticks: { color: text },
    title: { color: text },
    grid: { color: line },
    border: { color: line },
});

/** A picture for a print layout that isn't on the screen has no width of its own. */
const PRINT_SIZE = [720, 250] as const;

/** A chart whose figures are written as `figure` does. */
export function drawChart(
    canvas: HTMLCanvasElement,
    { data, options, ...rest }: ChartConfiguration,
    figure: (value: number) => string,
): Chart {
    takeColours(canvas);
    const datasets = data.datasets.map(series => ({ ...series, ...coloursOf(canvas, series) }));
    const label = ({ dataset, raw }: TooltipItem<ChartType>) =>
        (dataset.label ? `${dataset.label}: ` : '') + figure(raw as number);
    const plugins = { ...options?.plugins, tooltip: { callbacks: { label } } };
    const chart = new Chart(canvas, {
        ...rest,
        data: { ...data, datasets },
        options: { ...options, plugins },
    } as ChartConfiguration);
    if (!canvas.offsetWidth && options?.animation === false) chart.resize(...PRINT_SIZE);
    return chart;
}

const onPaper = (_variable: string, given: string) => given;

/** A copy, as fine as paper and in the colours that are given for it: the chart on the screen may have the same record. */
export function forPaper({ data, options, ...rest }: ChartConfiguration): ChartConfiguration {
    const colour = (series: Series) => Object.assign(series, recoloured(series, onPaper));
    const { labels, datasets } = structuredClone(data);
    return {
        ...rest,
        data: { labels, datasets: datasets.map(colour) },
        options: { ...options, animation: false, devicePixelRatio: 2 },
    };
}

/** Takes over what an update may change, and the theme's colours; series that it lacks are hidden. */
export function updateChart(chart: Chart, { data }: ChartConfiguration, mode?: 'none'): void {
    takeColours(chart.canvas);
    chart.data.labels = data.labels;
    chart.data.datasets.forEach((series, at) => {
        const next = data.datasets[at];
        chart.setDatasetVisibility(at, !!next);
        if (next) Object.assign(series, { data: next.data }, coloursOf(chart.canvas, next));
    });
    chart.update(mode);
}

type Series = ChartConfiguration['data']['datasets'][number];

function coloursOf(canvas: HTMLCanvasElement, series: Series): Partial<Series> {
    const style = getComputedStyle(canvas);
    return recoloured(series, variable => style.getPropertyValue(variable).trim());
}

/** A series names its colours as style sheets do, "var(--zb-blue, #428cff)", which a canvas doesn't understand. */
function recoloured(
    { backgroundColor, borderColor }: Series,
    choose: (variable: string, given: string) => string,
): Partial<Series> {
    const one = (colour: unknown) => {
        const [, variable, given] = /^var\((--[\w-]+), (.+)\)$/.exec(String(colour)) ?? [];
        return variable ? choose(variable, given) : colour;
    };
    const all = (colours: unknown) => (Array.isArray(colours) ? colours.map(one) : one(colours)) as string;
    return { backgroundColor: all(backgroundColor), borderColor: all(borderColor) };
}

/** The platform knows one set of colours for all charts, and reads it while it draws. */
function takeColours(canvas: HTMLCanvasElement): void {
    const style = getComputedStyle(canvas);
    Chart.defaults.font.family = style.fontFamily;
    // They grow with the letters of the page, as far as there is room between the lines.
    Chart.defaults.font.size = Math.min(
        20,
        (13 / 16) * parseFloat(getComputedStyle(document.documentElement).fontSize),
    );
    Chart.defaults.color = style.getPropertyValue('--zb-text-2');
    Chart.defaults.borderColor = style.getPropertyValue('--zb-line');
    Chart.defaults.elements.arc.borderColor = style.getPropertyValue('--zb-surface');
}
