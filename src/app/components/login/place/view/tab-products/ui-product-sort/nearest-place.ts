import type { Point } from '../../../../../../modules/floor/floor-fit';

type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/** Which of some boxes, in reading order, is nearest to a point. Whatever lies behind the last one or below it is the last. */
export function nearestPlace(boxes: readonly Box[], { x, y }: Point): number {
    const far = ({ left, top, right, bottom }: Box, at: number) => {
        const isLast = at === boxes.length - 1;
        const [across, down] = [
            Math.max(left - x, isLast ? 0 : x - right, 0),
            Math.max(top - y, isLast ? 0 : y - bottom, 0),
        ];
        return Math.hypot(across, down);
    };
    const distances = boxes.map(far);
    return distances.lastIndexOf(Math.min(...distances));
}
