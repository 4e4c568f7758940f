import {
    ArcElement,
    BarController,
    BarElement,
    CategoryScale,
    Chart,
    ChartConfiguration,
    DoughnutController,
    Filler,
    Legend,
    LineController,
    LineElement,
    LinearScale,
    PointElement,
    Title,
    Tooltip,
} from 'chart.js';

Chart.register(BarController, BarElement, LineController, LineElement, PointElement, DoughnutController, ArcElement);
Chart.register(CategoryScale, LinearScale, Legend, Title, Tooltip, Filler);
Chart.defaults.maintainAspectRatio = false;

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

export function drawChart(canvas: HTMLCanvasElement, configuration: ChartConfiguration): Chart {
    takeColours(canvas);
    const chart = new Chart(canvas, configuration);
    if (!canvas.offsetWidth && configuration.options?.animation === false) chart.resize(...PRINT_SIZE);
    return chart;
}

/** Takes over what an update may change; series that it lacks are hidden. */
export function updateChart(chart: Chart, { data }: ChartConfiguration): void {
    takeColours(chart.canvas);
    chart.data.labels = data.labels;
    chart.data.datasets.forEach((series, at) => {
        const next = data.datasets[at];
        chart.setDatasetVisibility(at, !!next);
        if (!next) return;
        series.data = next.data;
        series.backgroundColor = next.backgroundColor;
        series.borderColor = next.borderColor;
    });
    chart.update();
}

export function recolourChart(chart: Chart): void {
    takeColours(chart.canvas);
    chart.update('none');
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
