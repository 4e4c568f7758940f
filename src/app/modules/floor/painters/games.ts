/*
 * Draws a billiard table and a table football from above. Nearly all measures are fractions of the
 * given width and height, so the drawings scale with the table, and later shapes lie over earlier
 * ones.
 */
import { Painter, rounded } from './painter';

/**
 * Players on each rod from left to right. Rods alternate between the teams, which gives both 10: 1
 * + 3 + 4 + 2 and 2 + 4 + 3 + 1.
 */
const PLAYERS = [1, 2, 3, 4, 4, 3, 2, 1];
/** The rods that are held at the upper side. */
const HELD_ABOVE = [0, 1, 3, 5];

export const drawBilliards: Painter = (pen, w, h) => {
    const cushion = w / 30;
    const ball = 1.2 * cushion;
    rounded(pen, 'body', 0, 0, w, h, 1.6 * cushion);
    rounded(pen, 'ground', cushion, cushion, w - 2 * cushion, h - 2 * cushion);
    const edges = [cushion, h - cushion];
    // Six pockets: three along each long edge, on the inner border of the cushion.
    pen.Circles(
        'dot',
        1.3 * cushion,
        [cushion, w / 2, w - cushion].flatMap(x => edges.map(y => [x, y] as const)),
    );
    const [tip, middle] = [w / 8 + 5 * ball, h / 2];
    // Fifteen balls in rows of 1 to 5, growing towards the left end. Subtracting half the row
    // centres each one: the last runs from -2 to 2 balls around the middle.
    const rack = [0, 1, 2, 3, 4].flatMap(row =>
        Array.from({ length: row + 1 }, (_, at) => [tip - row * ball, middle + (at - row / 2) * ball] as const),
    );
    pen.Circles('fitting', ball, rack);
    for (const y of [h / 4, (3 * h) / 4]) pen.Line('way', [w / 3, y], [(5 * w) / 6, y]);
};

export const drawFootball: Painter = (pen, w, h) => {
    const [end, side] = [h / 5, w / 40];
    const [fw, fh] = [w - 2 * end, h - 2 * side];
    rounded(pen, 'body', 0, 0, w, h, end / 2);
    // A very narrow or very flat table has no field left and stays a plain body.
    if (fw <= 0 || fh <= 0) return;
    pen.At({ x: end, y: side }, 0, () => {
        rounded(pen, 'ground', 0, 0, fw, fh);
        pen.Draw('fine', path => {
            path.moveTo(fw / 2, 0);
            path.lineTo(fw / 2, fh);
            path.rect(0, fh / 4, fw / 6, fh / 2);
            path.rect((5 * fw) / 6, fh / 4, fw / 6, fh / 2);
        });
        pen.Circle('fine', fw / 2, fh / 2, fw / 4);
        const [overhang, grip] = [fw / 8, fw / 10];
        // Eight rods divide the field into nine equal gaps, so none lies on its border.
        const rods = PLAYERS.map((players, rod) => ({ players, rod, x: ((rod + 1) * fw) / 9 }));
        pen.Lines('fine', ...rods.map(({ x }) => [x, -overhang, x, fh + overhang] as const));
        pen.Lines(
            'way',
            ...rods.map(({ rod, x }) => {
                // The grip covers the outer end of the rod, so below it has to start its own
                // length before that end.
                const end = HELD_ABOVE.includes(rod) ? -overhang : fh + overhang - grip;
                return [x, end, x, end + grip] as const;
            }),
        );
        for (const team of [0, 1]) {
            // Dividing by one more than the players keeps them off the borders: 4 on a field 75
            // high stand at 15, 30, 45 and 60.
            const places = rods
                .filter(({ rod }) => rod % 2 === team)
                .flatMap(({ players, x }) =>
                    Array.from({ length: players }, (_, at) => [x, ((at + 1) * fh) / (players + 1)] as const),
                );
            pen.Circles(team ? 'away' : 'dot', fw / 20, places);
        }
    });
};
