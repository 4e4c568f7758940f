const SLICE_MS = 15;

/** Long work rests between its steps, so that the page stays free to draw and to answer. */
export class TimeSlice {
    private _start = performance.now();

    async Rest(): Promise<void> {
        if (performance.now() - this._start < SLICE_MS) return;
        await new Promise(resolve => setTimeout(resolve));
        this._start = performance.now();
    }
}
