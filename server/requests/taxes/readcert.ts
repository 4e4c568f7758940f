import { ErrorCode } from '@wire/errors';
import { X509Certificate } from 'node:crypto';
import { Refusal, type AccountCall, type Handler } from '../../http/answer';
import { storedName } from '../../files';
import { text } from '../../http/input';

const LARGEST = 1024 * 1024;

/**
 * Tells whose certificate a file holds: an uploaded one of the caller's own venues, or one that is sent. It has to be
 * able to sign today: otherwise only missing documents would show that it has expired.
 */
export const readcert: Handler<AccountCall> = async call => {
    const { query, raw } = call;
    const { readPem } = await import('../../../src/app/modules/model/tax/ticket-bai-signature');
    const pem = raw.length > 0 ? decoded(raw) : (stored(call, text(query.pemfile))?.toString('latin1') ?? '');
    try {
        const { certificate } = await readPem(pem);
        return holder(new X509Certificate(Buffer.from(certificate, 'base64')));
    } catch {
        throw new Refusal(ErrorCode.Certificate);
    }
};

function decoded(raw: Buffer): string {
    if (raw.length > LARGEST) throw new Refusal(ErrorCode.Certificate);
    return Buffer.from(raw.toString('latin1').replace(/["\s]/g, ''), 'base64').toString('latin1');
}

function stored({ store, site, user }: AccountCall, name: string): Buffer | null {
    const places = store.find('PLACE', { user }).map(({ objid }) => objid);
    const links = store.find('PLACELINK', { place: places }).filter(({ link }) => link === 'pemcert');
    if (!links.some(({ url }) => storedName(url) === name)) throw new Refusal(ErrorCode.NotFound);
    return site.folder.read('keys', name);
}

/** Spanish certificates name the holder's tax id in one of several places. */
function holder(certificate: X509Certificate): { certnam: string; certnif: string } {
    // The subject as one text would have its commas escaped.
    const parts = certificate.toLegacyObject().subject as unknown as Record<string, string | string[] | undefined>;
    const part = (...names: string[]) => [names.map(name => parts[name]).find(Boolean) ?? ''].flat()[0];
    const common = part('CN');
    const marked = part('organizationIdentifier', '2.5.4.97', 'serialNumber');
    const [nif] =
        /[A-Z]?\d{7,8}[A-Z0-9]$/i.exec(marked.trim()) ??
        /\b([A-Z]\d{7}[A-Z0-9]|[XYZ]?\d{7,8}[A-Z])\b/i.exec(common) ??
        [];
    return {
        certnam: part('O') || common.replace(/-\s*(NIF\s*)?[XYZ]?\d{7,8}[A-Z]\s*$/i, '').trim(),
        certnif: nif ?? '',
    };
}
