/*
 * Holds one menu as plain data: groups of products, items outside the groups, offers and table
 * supplements, preceded by the option categories that its products use. Entries refer to each
 * other by name, not by code, so a rename has to be made wherever the name occurs. A course may
 * name a product or a whole group, such as "Postres"; the extras name groups and the area
 * "Terraza", which has to be spelled as in ESQUINA_AREAS because writeExtras compares the two
 * strings. Weekday strings start on Monday, so "0000011" means Saturday and Sunday. A price is a
 * whole number, or null where the dish has no fixed one.
 */
import type { Menu, MenuCategory } from './menu';

/**
 * One object shared by six soft drinks and "Tinto de verano", so an edit here changes the choices
 * of all seven. It is a single category and not a list, which is why each product wraps it in
 * brackets, unlike milk and bread. Both options are bare strings and so carry no surcharge; to
 * charge for one, turn it into a pair of name and amount, as milk does with "Avena". MULTIPLE lets
 * a guest take ice and lemon together.
 */
const ice: MenuCategory = { name: 'Al gusto', type: 'MULTIPLE', options: ['Con hielo', 'Con limón'] };

/**
 * The order matters: "Cortado" takes only milk[0], so the choice of milk has to stay first, while
 * "Café con leche" takes both categories. A pair gives an option and what it adds to the price: a
 * "Café con leche" at 170 with "Avena" comes to 200, and with "Vaso con hielo" as well to 210. The
 * readyMade entries of that product pick their options by these names, "Avena", "Entera" and
 * "Descafeinado", so renaming one here means renaming it there too. Their options may come from
 * either category, as "Entera" and "Descafeinado" do.
 */
const milk: readonly MenuCategory[] = [
    { name: 'Leche', type: 'SINGLE', options: ['Entera', 'Semidesnatada', 'Sin lactosa', ['Avena', 30]] },
    { name: 'Al gusto', type: 'MULTIPLE', options: ['Descafeinado', 'Templado', ['Vaso con hielo', 10]] },
];

/**
 * Five sandwiches use this list as it stands; the hamburger spreads it after its own "Punto", so
 * its categories run "Punto", "Pan", "Añadir". Without the spread the list would sit inside the
 * other as one element, which is not a MenuCategory. The surcharges are the same whatever the base
 * price: the hamburger at 980 with "Sin gluten" and "Bacon" comes to 980 + 80 + 100 = 1160. "Lomo
 * completo" names "Blanco" and the three additions, which add 0 + 80 + 60 + 100 = 240 to the 620
 * of the plain sandwich. Those names have to match the ones here.
 */
const bread: readonly MenuCategory[] = [
    { name: 'Pan', type: 'SINGLE', options: ['Blanco', 'Integral', ['Sin gluten', 80]] },
    {
        name: 'Añadir',
        type: 'MULTIPLE',
        options: [
            ['Queso', 80],
            ['Pimientos', 60],
            ['Bacon', 100],
        ],
    },
];

/**
 * Builds a choice between two sizes in which the small one costs the price of the product itself
 * and the large one adds to it. The last argument is therefore the difference, not the full price
 * of the large serving: the cod croquettes cost 890 for "6 unidades", and with 450 more "10
 * unidades" comes to 1340. Passing 1340 here would make it 2230. SINGLE keeps the two sizes from
 * being chosen together. Each call returns a new object, so products that use it share nothing,
 * unlike those that use ice, milk or bread; the caller puts the result in a list.
 */
const serving = (small: string, large: string, more: number): MenuCategory => ({
    name: 'Ración',
    type: 'SINGLE',
    options: [small, [large, more]],
});

// prettier-ignore
export const ESQUINA: Menu = {
    groups: [
        {
            name: 'Cervezas', photo: 'beer', type: 'BAR', items: [
                { name: 'Caña', code: 101, price: 180, photo: 'beer', sells: 'a9l3t5d9' },
                { name: 'Caña doble', code: 102, price: 260, photo: 'beer', sells: 'a3t2d5' },
                { name: 'Clara con limón', code: 103, price: 190, photo: 'beer-lemon', sells: 'a4l1t2d3' },
                { name: 'Jarra', code: 104, price: 420, photo: 'beer-pale', sells: 't1d2' },
                { name: 'Tercio', code: 105, price: 270, photo: 'beer', sells: 'a3d3' },
                { name: 'Tostada', code: 106, price: 320, photo: 'beer-toasted', sells: 'a1d2' },
                { name: 'Negra', code: 107, price: 340, photo: 'beer-dark', sells: 'd1' },
                { name: 'Sin alcohol', code: 108, price: 240, photo: 'beer-pale', sells: 'a2l1t1d2' },
                { name: 'De trigo', code: 109, price: 360, photo: 'beer-lemon', sells: 'd1', unavailable: true },
            ],
        },
        {
            name: 'Vinos', photo: 'wine-red', type: 'BAR', items: [
                { name: 'Tinto de la casa', code: 201, price: 220, photo: 'wine-red', sells: 'a3l3d5' },
                { name: 'Tinto crianza', code: 202, price: 320, photo: 'wine-red', sells: 'a2l1d4' },
                { name: 'Blanco verdejo', code: 203, price: 280, photo: 'wine-white', sells: 'a3l1d3' },
                { name: 'Albariño', code: 204, price: 360, photo: 'wine-white', sells: 'd2' },
                { name: 'Rosado', code: 205, price: 260, photo: 'wine-rose', sells: 'a1d1' },
                { name: 'Cava brut', code: 206, price: 380, photo: 'wine-sparkling', sells: 'd1' },
                { name: 'Tinto de verano', code: 207, price: 290, photo: 'soda-tomato', sells: 'a2l1t2d2', categories: [ice] },
                { name: 'Botella de crianza', code: 208, price: 1650, photo: 'wine-red', sells: 'd1' },
            ],
        },
        {
            name: 'Refrescos', photo: 'soda-orange', type: 'BAR', items: [
                { name: 'Cola', code: 301, price: 230, photo: 'soda-cola', sells: 'a3l2t4d4', categories: [ice] },
                { name: 'Cola sin azúcar', code: 302, price: 230, photo: 'soda-cola', sells: 'a2l1t3d2', categories: [ice] },
                { name: 'Naranja', code: 303, price: 230, photo: 'soda-orange', sells: 'a1l1t2d1', categories: [ice] },
                { name: 'Limón', code: 304, price: 230, photo: 'soda-lemon', sells: 'a1t2d1', categories: [ice] },
                { name: 'Tónica', code: 305, price: 240, photo: 'soda-tonic', sells: 't1d1', categories: [ice] },
                { name: 'Té frío', code: 306, price: 240, photo: 'soda-tea', sells: 't2', categories: [ice] },
                { name: 'Mosto', code: 307, price: 210, photo: 'soda-tomato', sells: 'a2' },
                { name: 'Zumo de naranja natural', code: 308, price: 320, photo: 'soda-orange', sells: 'b4' },
            ],
        },
        {
            name: 'Cafés e infusiones', photo: 'coffee-milk', type: 'BAR', items: [
                { name: 'Café con leche', code: 401, price: 170, photo: 'coffee-milk', sells: 'b9l2t6', categories: milk, readyMade: [
                    { name: 'Con leche de avena', code: 411, options: ['Avena'] },
                    { name: 'Descafeinado con leche', code: 412, options: ['Entera', 'Descafeinado'] },
                ] },
                { name: 'Café solo', code: 402, price: 140, photo: 'coffee-black', sells: 'b4l4t3d1' },
                { name: 'Cortado', code: 403, price: 150, photo: 'coffee-milk', sells: 'b4l3t3d1', categories: [milk[0]] },
                { name: 'Café con hielo', code: 404, price: 160, photo: 'coffee-black', sells: 'l1t2' },
                { name: 'Carajillo', code: 405, price: 260, photo: 'coffee-black', sells: 'l1t1', categories: [
                    { name: 'Licor', type: 'SINGLE', options: ['Brandy', 'Ron', 'Orujo', ['Whisky', 50]] },
                ] },
                { name: 'Chocolate a la taza', code: 406, price: 290, photo: 'coffee-cocoa', sells: 'b1t2' },
                { name: 'Infusión', code: 407, price: 170, photo: 'coffee-tea', sells: 'b1t2d1', categories: [
                    { name: 'Sabor', type: 'SINGLE', options: ['Manzanilla', 'Poleo menta', 'Té verde', 'Té negro'] },
                    { name: 'Con el té', type: 'MULTIPLE', options: ['Nube de leche', 'Limón'], when: ['Té verde', 'Té negro'] },
                ] },
                { name: 'Tostada con mermelada', code: 408, price: 240, photo: 'toast-jam', sells: 'b4', type: 'KIT' },
                { name: 'Tostada con jamón', code: 409, price: 390, photo: 'toast-ham', sells: 'b3', type: 'KIT' },
            ],
        },
        {
            name: 'Raciones', photo: 'calamari', type: 'KIT', items: [
                { name: 'Patatas bravas', code: 501, price: 590, photo: 'bravas', sells: 'a2l1t1d6', categories: [
                    { name: 'Salsa', type: 'SINGLE', options: ['Brava', 'Alioli', 'Mitad y mitad'] },
                ], description: 'Patata agria frita dos veces, salsa brava de la casa.' },
                { name: 'Calamares a la romana', code: 502, price: 1150, photo: 'calamari', sells: 'a1l2d5', description: 'Con limón y mayonesa de lima.' },
                { name: 'Tortilla de patatas', code: 503, price: 650, photo: 'tortilla', sells: 'b1a2l2d4', categories: [
                    { name: 'Cebolla', type: 'SINGLE', options: ['Con cebolla', 'Sin cebolla'] },
                ], description: 'Poco cuajada, hecha al momento.' },
                { name: 'Croquetas de bacalao', code: 504, price: 890, photo: 'croquettes-cod', sells: 'l1d2', categories: [serving('6 unidades', '10 unidades', 450)] },
                { name: 'Pimientos de Padrón', code: 505, price: 620, photo: 'salad', sells: 'a1d2' },
                { name: 'Ensaladilla rusa', code: 506, price: 580, photo: 'salad', sells: 'a2l1d3' },
                { name: 'Boquerones en vinagre', code: 507, price: 690, photo: 'fish', sells: 'a2d1' },
                { name: 'Tabla de quesos', code: 508, price: 1290, photo: 'cheesecake', sells: 'd1' },
                { name: 'Entrecot a la brasa', code: 509, price: 1790, photo: 'menu', sells: 'l1d2', categories: [
                    { name: 'Punto', type: 'SINGLE', options: ['Poco hecho', 'Al punto', 'Muy hecho'] },
                    { name: 'Guarnición', type: 'FIXED', least: 1, most: 2, options: ['Patatas fritas', 'Pimientos asados', 'Ensalada verde'] },
                    { name: 'Salsa para las patatas', type: 'MULTIPLE', options: ['Alioli', ['Queso azul', 90]], when: ['Patatas fritas'] },
                ] },
                { name: 'Gamba roja a la plancha', code: 510, price: null, photo: 'calamari', sells: '', description: 'Según mercado. Pregunta en la barra.' },
                { name: 'Chuletón de vaca', code: 511, price: 4200, photo: 'menu', sells: 'd1', weighed: true, description: 'Precio por kilo. Para compartir.' },
                { name: 'Crema de calabaza', code: 512, price: 620, photo: 'coffee-tea', sells: 'l2' },
            ],
        },
        {
            name: 'Bocadillos', photo: 'sandwich-loin', type: 'KIT', items: [
                { name: 'Bocadillo de lomo', code: 601, price: 620, photo: 'sandwich-loin', sells: 'b1a1t1d4', categories: bread, readyMade: [
                    { name: 'Lomo con queso', code: 611, options: ['Blanco', 'Queso'] },
                    { name: 'Lomo completo', code: 612, options: ['Blanco', 'Queso', 'Pimientos', 'Bacon'] },
                ] },
                { name: 'Bocadillo de calamares', code: 602, price: 680, photo: 'sandwich-squid', sells: 'a2d3', categories: bread },
                { name: 'Bocadillo de jamón', code: 603, price: 590, photo: 'sandwich-ham', sells: 'b2a1d2', categories: bread },
                { name: 'Bocadillo de tortilla', code: 604, price: 480, photo: 'sandwich-omelette', sells: 'b3a1d1', categories: bread },
                { name: 'Bocadillo vegetal', code: 605, price: 540, photo: 'sandwich-veggie', sells: 'd1', categories: bread },
                { name: 'Hamburguesa La Esquina', code: 606, price: 980, photo: 'sandwich-burger', sells: 'l1d4', categories: [
                    { name: 'Punto', type: 'SINGLE', options: ['Al punto', 'Muy hecha'] },
                    ...bread,
                ], description: 'Vaca madurada, queso ahumado y cebolla asada.' },
                { name: 'Sándwich mixto', code: 607, price: 420, photo: 'toast-ham', sells: 'b1t2d1' },
            ],
        },
        {
            name: 'Postres', photo: 'cheesecake', type: 'KIT', items: [
                { name: 'Flan casero', code: 701, price: 450, photo: 'flan', sells: 'l3d2' },
                { name: 'Tarta de queso', code: 702, price: 550, photo: 'cheesecake', sells: 'l1t2d3' },
                { name: 'Tarta de chocolate', code: 703, price: 520, photo: 'cake-chocolate', sells: 't1d2' },
                { name: 'Tarta de manzana', code: 704, price: 490, photo: 'cake-apple', sells: 't1d1' },
                { name: 'Fruta de temporada', code: 705, price: 380, photo: 'salad', sells: 'l2' },
                { name: 'Arroz con leche', code: 706, price: 430, photo: 'coffee-milk', sells: 'l2d1' },
            ],
        },
    ],
    items: [
        { name: 'Vermut de la casa', code: 14, price: 320, photo: 'vermouth', sells: 'a7t1d1', description: 'De grifo, con naranja y aceituna.' },
        { name: 'Agua mineral', code: 10, price: 180, photo: 'water', sells: 'b1a1l6t1d3' },
        { name: 'Gilda', code: 21, price: 240, photo: 'tapas', sells: 'a6d2', type: 'KIT', description: 'Aceituna, guindilla y anchoa.' },
        { name: 'Croquetas de jamón', code: 23, price: 850, photo: 'croquettes', sells: 'a2l1d6', type: 'KIT', description: 'Seis croquetas cremosas de jamón ibérico.' },
        { name: 'Pan con tomate', code: 22, price: 290, photo: 'toast', sells: 'b6a1d3', type: 'KIT' },
        { name: 'Ensalada mixta', code: 31, price: 750, photo: 'salad', sells: 'l3d3', type: 'KIT' },
        { name: 'Merluza a la plancha', code: 36, price: 1450, photo: 'fish', sells: 'l3d2', type: 'KIT', description: 'Con refrito de ajo y limón.' },
        { name: 'Comida del personal', code: 90, price: 500, photo: 'menu', sells: '', type: 'KIT', hidden: true },
    ],
    offers: [
        {
            name: 'Menú del día', description: 'Primero y segundo, con pan.', price: 1590, photo: 'menu', isMenu: true, periods: [],
            courses: [
                ['Ensalada mixta', 'Crema de calabaza', 'Ensaladilla rusa'],
                ['Merluza a la plancha', 'Entrecot a la brasa'],
            ],
            included: ['Queso azul'],
        },
        {
            name: 'Menú fin de semana', description: 'Primero, segundo, postre y vino.', price: 2450, photo: 'menu', isMenu: true,
            periods: [{ weekdays: '0000011', ini: '13:00', end: '17:00' }],
            courses: [
                ['Ensalada mixta', 'Croquetas de jamón', 'Crema de calabaza'],
                ['Merluza a la plancha', 'Entrecot a la brasa'],
                ['Postres'],
                ['Tinto de la casa', 'Blanco verdejo', 'Agua mineral'],
            ],
        },
        {
            name: 'Desayuno', description: 'Café y tostada.', price: 350, photo: 'coffee-milk', isMenu: false,
            periods: [{ weekdays: '1111100', ini: '08:00', end: '12:00' }],
            courses: [
                ['Café con leche', 'Café solo', 'Cortado'],
                ['Pan con tomate', 'Tostada con mermelada'],
            ],
        },
        {
            name: 'Vermut y gilda', description: 'El aperitivo de siempre.', price: 490, photo: 'vermouth', isMenu: false,
            periods: [{ weekdays: '1111111', ini: '12:00', end: '15:00' }],
            courses: [['Vermut de la casa'], ['Gilda']],
        },
    ],
    extras: [
        { name: 'Terraza', description: 'Suplemento de mesa', type: 'TICKET', price: 150, area: 'Terraza' },
        {
            name: 'Servicio de noche', description: 'Bebidas en la terraza a partir de las once', type: 'ITEMPCNT', price: 10,
            area: 'Terraza', items: ['Cervezas', 'Vinos', 'Refrescos'],
            periods: [{ weekdays: '0000110', ini: '23:00', end: '23:59' }],
        },
    ],
};
