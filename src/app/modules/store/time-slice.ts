const SLICE_MS = 15;

/** A message comes round after whatever else waits; timers would add 4 ms to each of many short rests. */
export function nextTurn(): Promise<void> {
    return new Promise(resolve => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => {
            port1.close();
            resolve();
        };
        port2.postMessage(null);
    });
}

/** Long work rests between its steps, so that the page stays free to draw and to answer. */
export class TimeSlice {
    private _start = performance.now();

    get IsOver(): boolean {
        return performance.now() - this._start >= SLICE_MS;
    }

    async Rest(): Promise<void> {
        if (!this.IsOver) return;
        await nextTurn();
        this._start = performance.now();
    }
}
