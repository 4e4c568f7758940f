// Draws the demo venue's photos and the application's stand-ins for missing ones from its art: node tools/draw-pictures.mjs
// A picture may be a recoloured copy of another, so that a shelf of drinks does not look like one drink.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';

const ART = 'demo/art';
/** Shown by the application itself. */
const HARBOUR = 'public/assets/images/venue-harbour.svg';
/**
 * The folder has to exist already, as writing a file doesn't create it.
 */
const OUT = 'demo/pictures';
const STAND_INS = 'public/assets/image';

/**
 * These helpers pair the colours that stand in a drawing with their replacements. The keys must be
 * written exactly as in the art, in lower case; when the art changes a colour, its key has to
 * follow.
 */
const wine = (light, dark, top, back) => ({ '#a4243f': light, '#7f1731': dark, '#c2455c': top, '#543238': back });
const beer = (light, dark, back) => ({ '#f0ac2e': light, '#d98d1d': dark, '#463c28': back });
const soda = (light, dark, back) => ({ '#f47b3f': light, '#d8602a': dark, '#274249': back });
const cup = (drink, swirl, back) => ({ '#7a4a2b': drink, '#d9b48c': swirl, '#4c382b': back });
const bread = (filling, leaf, back) => ({ '#c9463b': filling, '#6f9c44': leaf, '#413e28': back });
/**
 * The dessert has four colours to exchange, as its cream and the side of it are shaded separately.
 */
const cake = (cream, side, crust, back) => ({ '#fbe7b8': cream, '#efcf8d': side, '#b9743a': crust, '#483746': back });

/** Name of the picture: [art, colours to exchange]. */
const PICTURES = {
    'venue-corner': ['venue-corner'],
    'venue-tavern': ['venue-tavern'],
    'person-owner': ['person-me'],
    'person-waiter': ['person-waiter'],
    'person-waitress': ['person-me', { '#2f7f9c': '#7a5c99', '#33211b': '#7a3f22', '#f3efe6': '#20262e' }],
    'person-cook': ['person-waiter', { '#fcba43': '#5e9c84', '#20262e': '#f3efe6', '#4a2f22': '#1d1a1c' }],
    beer: ['product-beer'],
    'beer-toasted': ['product-beer', beer('#b9682c', '#94491b', '#3d3030')],
    'beer-pale': ['product-beer', beer('#f6cf5a', '#e5b33a', '#2f4340')],
    'beer-dark': ['product-beer', beer('#5a3020', '#402015', '#4a4034')],
    'beer-lemon': ['product-beer', beer('#f7e07a', '#ecc94c', '#40452c')],
    'wine-red': ['product-wine'],
    'wine-white': ['product-wine', wine('#e8d27a', '#d3b956', '#f2e3a0', '#39452f')],
    'wine-rose': ['product-wine', wine('#e98a8f', '#d76d77', '#f3b0b0', '#4a3447')],
    'wine-sparkling': ['product-wine', wine('#f0dc95', '#dfc672', '#fbf0c8', '#2c4150')],
    'soda-orange': ['product-soda'],
    'soda-cola': ['product-soda', soda('#5b2d20', '#432015', '#4a3232')],
    'soda-lemon': ['product-soda', soda('#f2d64b', '#dcbc2f', '#3a4430')],
    'soda-tonic': ['product-soda', soda('#cfe3ea', '#b3cfd9', '#2b3d56')],
    'soda-tea': ['product-soda', soda('#c9782f', '#ad5f1f', '#34433a')],
    'soda-tomato': ['product-soda', soda('#d13f33', '#b22d25', '#443a2c')],
    'coffee-milk': ['product-coffee', cup('#b98455', '#f0d9b8', '#4c382b')],
    'coffee-black': ['product-coffee', cup('#3b2117', '#7a4a2b', '#3a3340')],
    'coffee-cocoa': ['product-coffee', cup('#5a2f22', '#a3705a', '#52342f')],
    'coffee-tea': ['product-coffee', cup('#c98b32', '#ecc67d', '#33453f')],
    vermouth: ['product-vermouth'],
    water: ['product-water'],
    tapas: ['product-tapas'],
    croquettes: ['product-croquettes'],
    'croquettes-cod': ['product-croquettes', { '#513629': '#2b4150' }],
    toast: ['product-toast'],
    'toast-ham': ['product-toast', { '#d8452f': '#b5474a', '#f2836a': '#e9a3a0', '#52342f': '#3b3f2c' }],
    'toast-jam': ['product-toast', { '#d8452f': '#8d2347', '#f2836a': '#c3567d', '#52342f': '#483746' }],
    salad: ['product-salad'],
    fish: ['product-fish'],
    bravas: ['product-bravas'],
    calamari: ['product-calamari'],
    tortilla: ['product-tortilla'],
    menu: ['product-menu'],
    'sandwich-loin': ['product-sandwich'],
    'sandwich-squid': ['product-sandwich', bread('#e8c684', '#f2efe2', '#274249')],
    'sandwich-ham': ['product-sandwich', bread('#a63a44', '#d8452f', '#4c382b')],
    'sandwich-omelette': ['product-sandwich', bread('#f0c24b', '#d99f2e', '#3a3a4a')],
    'sandwich-veggie': ['product-sandwich', bread('#d8452f', '#5f9c3c', '#2f4238')],
    'sandwich-burger': ['product-sandwich', bread('#6b3a24', '#f2b93c', '#52342f')],
    cheesecake: ['product-dessert'],
    'cake-chocolate': ['product-dessert', cake('#6d3f2c', '#57301f', '#3d2015', '#4c4030')],
    'cake-apple': ['product-dessert', cake('#f3d27c', '#dcae55', '#a8602a', '#33453f')],
    flan: ['product-flan'],
};

/** Name of the stand-in: [art, width]. Rows and older clients know them by these names. */
const SHARED = {
    'user.png': ['person-unknown', 256],
    'waiter.png': ['person-waiter', 256],
    'place.png': ['venue-square', 800],
    'newplace.jpg': ['venue-fresh', 800],
    'product.png': ['product-menu', 400],
    'offer.png': ['product-menu', 400],
    'various.png': ['product-various', 400],
    'extra.png': ['venue-harbour', 400],
    'success.png': ['result-success', 320],
    'failure.png': ['result-failure', 320],
};

/** The venue's own mark, black on white because receipts carry it. */
const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 150"><rect width="400" height="150" fill="#fff"/>
<path d="M40 46h80v12a10 10 0 0 1-20 0 10 10 0 0 1-20 0 10 10 0 0 1-20 0 10 10 0 0 1-20 0z"/><path d="M44 34h72v8H44z"/>
<path d="M48 74h8v34h48V74h8v42H48z"/><path d="M72 78h16v26H72z"/>
<text x="140" y="70" font-family="Figtree, sans-serif" font-weight="500" font-size="24" letter-spacing="3">BAR</text>
<text x="138" y="112" font-family="Figtree, sans-serif" font-weight="800" font-size="44">La Esquina</text></svg>`;

function recoloured(art, colours = {}) {
    // The harbour is the one drawing that lies outside the art folder, since the application shows
    // it too.
    const svg = readFileSync(art === 'venue-harbour' ? HARBOUR : join(ART, `${art}.svg`), 'utf8');
    for (const colour of Object.keys(colours)) {
        // Only a warning: the picture is still drawn, but keeps its old colour there. It shows
        // that a key no longer fits the art.
        if (!svg.includes(colour)) console.warn(`${art} has no ${colour}`);
    }
    // All colours are exchanged in one pass, so a new colour isn't exchanged again. In
    // coffee-black the swirl becomes #7a4a2b, which is itself a key for the drink, and it stays
    // so.
    return svg.replace(/#[0-9a-f]{6}/g, colour => colours[colour] ?? colour);
}

/**
 * playwright-core brings no browser of its own, so one must be installed; CHROMIUM names its path
 * where it isn't the usual one.
 */
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' });
/**
 * One page serves for all pictures, which are drawn one after another.
 */
const page = await browser.newPage();
/**
 * Turns the text of a drawing into an image file of the given width. The browser does the drawing,
 * and Node writes the result.
 */
async function draw(path, svg, width, type) {
    const base64 = await page.evaluate(
        async ({ svg, width, type }) => {
            // The function runs inside the page and sees nothing of this module, so all it needs
            // is handed over as its argument. What it returns must be plain data too, hence the
            // base64 text.
            const image = new Image();
            // Encoded because a bare # in a data URL begins the fragment, and the drawing would
            // end at its first colour.
            image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
            // Before the image is decoded it has no natural size and there is nothing to draw.
            await image.decode();
            const canvas = document.createElement('canvas');
            canvas.width = width;
            // Keeps the proportions of the art: a drawing twice as wide as it is high becomes 200
            // high at a width of 400.
            canvas.height = Math.round((width * image.naturalHeight) / image.naturalWidth);
            canvas.getContext('2d').drawImage(image, 0, 0, canvas.width, canvas.height);
            // The quality of 0.86 applies to WebP and JPEG; PNG ignores it. What stands before the
            // comma is the head of the data URL, and only the base64 behind it belongs in the
            // file.
            return canvas.toDataURL(type, 0.86).split(',')[1];
        },
        { svg, width, type },
    );
    writeFileSync(path, Buffer.from(base64, 'base64'));
}
for (const [name, [art, colours]] of Object.entries(PICTURES)) {
    // The width goes by the art, not by the name of the picture: person-owner is drawn from
    // person-me and becomes 200 wide, venue-corner 400.
    await draw(join(OUT, `${name}.webp`), recoloured(art, colours), art.startsWith('person') ? 200 : 400, 'image/webp');
}
// The logo comes from the text above rather than from a file, and is a PNG, so its edges stay free
// of the traces of lossy compression.
await draw(join(OUT, 'venue-logo.png'), LOGO, 400, 'image/png');
for (const [name, [art, width]] of Object.entries(SHARED)) {
    // The type follows the ending, so that the content fits the name: newplace.jpg becomes a JPEG,
    // the others PNG.
    const type = name.endsWith('.jpg') ? 'image/jpeg' : 'image/png';
    // Here the width comes from the table, so one drawing can serve several sizes: person-waiter
    // is 256 wide as waiter.png but 200 among the demo pictures.
    await draw(join(STAND_INS, name), recoloured(art), width, type);
}
// Without this the browser would stay open and keep the script from ending.
await browser.close();
