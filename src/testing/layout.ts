/** Nothing is laid out in these tests, so nothing ever changes its size. */
globalThis.ResizeObserver = class implements ResizeObserver {
    observe(): void {}
    unobserve(): void {}
    disconnect(): void {}
};

/** Nor is there anything out of sight. */
Element.prototype.scrollIntoView = () => undefined;

/** And no window is narrow. */
globalThis.matchMedia = () => Object.assign(new EventTarget(), { matches: false }) as unknown as MediaQueryList;
