/** A canvas for tests: it refuses what a browser refuses, and counts what was drawn in each colour. */
export function strictCanvas(): { context: CanvasRenderingContext2D; drawn: Record<string, number> } {
    const drawn: Record<string, number> = {};
    const state: Record<string, unknown> = {};
    const count = (colour: unknown) => (drawn[String(colour)] = (drawn[String(colour)] ?? 0) + 1);
    const radii: Readonly<Record<string, readonly number[]>> = { arc: [2], ellipse: [2, 3], roundRect: [4] };
    // There is no trap for writing, so assigned properties such as fillStyle land in the state,
    // where the getter finds them before it takes a name for a method.
    const context = new Proxy(state, {
        get: (_state, name: string) => {
            if (name in state) return state[name];
            if (name === 'getTransform') return () => ({ a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 });
            return (...values: readonly unknown[]) => {
                // Lists are flattened and texts dropped, so the positions in radii count numbers
                // only: in roundRect(x, y, w, h, radius) the radius is number 4.
                const numbers = values.flat().filter(value => typeof value === 'number');
                if (numbers.some(value => !Number.isFinite(value))) throw new Error(`${name}(${numbers.join()})`);
                if (radii[name]?.some(at => numbers[at] < 0)) throw new RangeError(`${name} has a negative radius`);
                // Counts under the colour set at this moment; text written with fillText isn't
                // counted.
                if (name === 'fill') count(state['fillStyle']);
                if (name === 'stroke') count(state['strokeStyle']);
            };
        },
    });
    return { context: context as unknown as CanvasRenderingContext2D, drawn };
}
