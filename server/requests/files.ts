/*
 * Answers requests for two kinds of pictures and files by name: uploads are read from the data
 * folder, while the QR code of a table is drawn anew from its record at each request. Both share
 * one 404 answer for whatever cannot be found.
 */
import { toBuffer } from 'qrcode';
import { Raw, type Handler } from '../http/answer';
import { typeOf } from '../files';

const missing = new Raw('text/plain', '', 404);

/** An upload. Its name is its protection, and its content never changes. */
export const upload: Handler = ({ name, site }) => {
    const type = typeOf(name);
    // The folder is asked only when the name has a known type, which also becomes the content
    // type.
    const file = type && site.folder.open('upload', name);
    if (!type || !file) return missing;
    const headers = {
        'content-length': String(file.size),
        'cache-control': 'private, max-age=31536000, immutable',
        'content-security-policy': 'sandbox',
    };
    return new Raw(type, file.content, 200, headers);
};

/** The picture that guests scan at a table. */
export const qrcode: Handler = async ({ name, site, store }) => {
    // "qr_12_code.png" gives the id "12".
    const [, id] = /^qr_(\d{1,15})_code\.png$/.exec(name) ?? [];
    const table = store.get('QRCODE', id);
    if (!table || table.status === 'DE') return missing;
    const link = site.page('qr-access', { validQR: table.authorization as string, table: table.objid });
    const picture = await toBuffer(link, { type: 'png', width: 480, margin: 2, errorCorrectionLevel: 'M' });
    return new Raw('image/png', picture, 200, { 'cache-control': 'private, max-age=3600' });
};
