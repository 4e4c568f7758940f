import { ErrorCode } from '@wire/errors';
import { X509Certificate } from 'node:crypto';
import { Refusal, type AccountCall, type Handler } from '../../answer';
import { text } from '../../input';

/** Tells whose certificate a file holds: an uploaded one of the caller's own venues, or one that is sent. */
export const readcert: Handler<AccountCall> = call => {
    const { query, raw } = call;
    const pem =
        raw.length > 0
            ? Buffer.from(raw.toString('latin1').replace(/["\s]/g, ''), 'base64')
            : stored(call, text(query.pemfile));
    const [block] =
        /-----BEGIN CERTIFICATE-----[^]*?-----END CERTIFICATE-----/.exec(pem?.toString('latin1') ?? '') ?? [];
    if (!block) throw new Refusal(ErrorCode.Certificate);
    try {
        return holder(new X509Certificate(block).subject);
    } catch {
        throw new Refusal(ErrorCode.Certificate);
    }
};

function stored({ store, site, user }: AccountCall, name: string): Buffer | null {
    const places = store.find('PLACE', { user }).map(({ objid }) => objid);
    const links = store.find('PLACELINK', { place: places }).filter(({ link }) => link === 'pemcert');
    if (!links.some(({ url }) => String(url).split('/').pop() === name)) throw new Refusal(ErrorCode.NotFound);
    return site.folder.read('keys', name);
}

/** Spanish certificates name the holder's tax id in one of several places. */
function holder(subject: string): { certnam: string; certnif: string } {
    const parts = new Map(subject.split('\n').map(line => [line.split('=')[0], line.slice(line.indexOf('=') + 1)]));
    const common = parts.get('CN') ?? '';
    const marked = parts.get('organizationIdentifier') ?? parts.get('2.5.4.97') ?? parts.get('serialNumber') ?? '';
    const [nif] =
        /[A-Z]?\d{7,8}[A-Z0-9]$/i.exec(marked.trim()) ??
        /\b([A-Z]\d{7}[A-Z0-9]|[XYZ]?\d{7,8}[A-Z])\b/i.exec(common) ??
        [];
    return {
        certnam: parts.get('O') ?? common.replace(/\s*-\s*(NIF\s*)?[XYZ]?\d{7,8}[A-Z]\s*$/i, ''),
        certnif: nif ?? '',
    };
}
