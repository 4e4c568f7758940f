/** Work that goes on after its request has been answered, such as a mail. A stopping server finishes it first. */
export class Afterwards {
    private readonly _running = new Set<Promise<void>>();

    run(task: () => Promise<void> | void): void {
        const done = Promise.resolve()
            .then(task)
            .catch(error => console.error('[SERVER] after an answer', error))
            .finally(() => this._running.delete(done));
        this._running.add(done);
    }

    async finish(): Promise<void> {
        while (this._running.size > 0) await Promise.all(this._running);
    }
}
