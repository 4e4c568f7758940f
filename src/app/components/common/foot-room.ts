/** What was just pressed must stay under the finger until it is released. */
const STILL_MS = 300;

const heights = new Map<Element, number>();
const leaving = new Map<Element, ReturnType<typeof setTimeout>>();

const sizes = new ResizeObserver(entries => {
    for (const { target } of entries) heights.set(target, (target as HTMLElement).offsetHeight);
    giveRoom();
});

/**
 * Pages and dialogs end above what covers the foot of the window, such as a notice or the keyboard on the screen: the
 * style sheets know the highest of them as `--zb-foot`. The result takes the room back.
 */
export function CoverFoot(element: Element): () => void {
    clearTimeout(leaving.get(element));
    sizes.observe(element);
    return () => {
        sizes.unobserve(element);
        clearTimeout(leaving.get(element));
        leaving.set(
            element,
            setTimeout(() => {
                heights.delete(element);
                giveRoom();
            }, STILL_MS),
        );
    };
}

function giveRoom(): void {
    const height = Math.max(0, ...heights.values());
    document.documentElement.style.setProperty('--zb-foot', `${height}px`);
    const field = document.activeElement;
    if (height && field?.matches('input, textarea')) field.scrollIntoView({ block: 'nearest' });
}
