import { Painter, rounded } from './painter';

const PLAYERS = [1, 2, 3, 4, 4, 3, 2, 1];
/** The rods that are held at the upper side. */
const HELD_ABOVE = [0, 1, 3, 5];

export const drawBilliards: Painter = (pen, w, h) => {
    const cushion = w / 30;
    const ball = 1.2 * cushion;
    rounded(pen, 'body', 0, 0, w, h, 1.6 * cushion);
    rounded(pen, 'ground', cushion, cushion, w - 2 * cushion, h - 2 * cushion);
    for (const x of [cushion, w / 2, w - cushion])
        for (const y of [cushion, h - cushion]) pen.Circle('dot', x, y, 1.3 * cushion);
    const [tip, middle] = [w / 8 + 5 * ball, h / 2];
    for (let row = 0; row < 5; row++)
        for (let at = 0; at <= row; at++) pen.Circle('fitting', tip - row * ball, middle + (at - row / 2) * ball, ball);
    for (const y of [h / 4, (3 * h) / 4]) pen.Line('way', [w / 3, y], [(5 * w) / 6, y]);
};

export const drawFootball: Painter = (pen, w, h) => {
    const [end, side] = [h / 5, w / 40];
    const [fw, fh] = [w - 2 * end, h - 2 * side];
    rounded(pen, 'body', 0, 0, w, h, end / 2);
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
        const [gap, overhang, grip] = [fw / 9, fw / 8, fw / 10];
        PLAYERS.forEach((players, rod) => {
            const x = (rod + 1) * gap;
            pen.Line('fine', [x, -overhang], [x, fh + overhang]);
            if (HELD_ABOVE.includes(rod)) pen.Line('way', [x, -overhang], [x, grip - overhang]);
            else pen.Line('way', [x, fh + overhang], [x, fh + overhang - grip]);
            for (let player = 1; player <= players; player++)
                pen.Circle(rod % 2 ? 'away' : 'dot', x, (player * fh) / (players + 1), fw / 20);
        });
    });
};
