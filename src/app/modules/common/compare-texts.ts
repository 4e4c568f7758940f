type Text = string | null | undefined;

/** For sorting by character codes. What has no text comes first. */
export function compareTexts(one: Text, other: Text): number {
    const [text, next] = [one ?? '', other ?? ''];
    return text === next ? 0 : text < next ? -1 : 1;
}
