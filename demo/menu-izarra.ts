import type { Menu } from './menu';

// prettier-ignore
export const IZARRA: Menu = {
    groups: [
        {
            name: 'Pintxos', photo: 'tapas', type: 'KIT', items: [
                { name: 'Gilda', code: 11, price: 250, photo: 'tapas', sells: 'a6d4' },
                { name: 'Pintxo de tortilla', code: 12, price: 260, photo: 'tortilla', sells: 'b4a5d3' },
                { name: 'Croqueta de hongos', code: 13, price: 220, photo: 'croquettes', sells: 'a3d4' },
                { name: 'Bacalao al pil-pil', code: 14, price: 380, photo: 'fish', sells: 'a2l3d3' },
                { name: 'Pimiento relleno', code: 15, price: 320, photo: 'bravas', sells: 'a2d2' },
            ],
        },
        {
            name: 'Bebidas', photo: 'wine-white', type: 'BAR', items: [
                { name: 'Txakoli', code: 21, price: 240, photo: 'wine-white', sells: 'a6l2d5' },
                { name: 'Zurito', code: 22, price: 140, photo: 'beer', sells: 'a5d5' },
                { name: 'Crianza', code: 23, price: 270, photo: 'wine-red', sells: 'a3l2d4' },
                { name: 'Mosto', code: 24, price: 190, photo: 'soda-tomato', sells: 'a2d1' },
                { name: 'Agua', code: 25, price: 160, photo: 'water', sells: 'b1l3d2' },
            ],
        },
    ],
    items: [
        { name: 'Café con leche', code: 1, price: 170, photo: 'coffee-milk', sells: 'b8l2t5' },
        { name: 'Tarta de queso', code: 2, price: 490, photo: 'cheesecake', sells: 'l2t2d2', type: 'KIT' },
    ],
    offers: [
        {
            name: 'Pintxo pote', description: 'Pintxo y zurito, los jueves.', price: 300, photo: 'beer', isMenu: false,
            periods: [{ weekdays: '0001000', ini: '19:00', end: '22:00' }],
            courses: [['Pintxos'], ['Zurito']],
        },
    ],
    extras: [],
};
