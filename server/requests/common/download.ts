import { ErrorCode } from '@wire/errors';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { Raw, Refusal, type Call, type Handler } from '../../http/answer';
import { storedName } from '../../files';
import { text } from '../../http/input';
import { application } from '../android';
import { qrcode, upload } from '../files';
import { isLoopback } from '../../http/origins';
import { isStaff } from '../../rights/caller';

const FILES: Readonly<Record<string, Handler>> = { upload, qrcode, android: application };

/** A venue's certificate signs in its name, so only its staff gets it. */
const certificate: Handler = ({ caller, store, site, name }) => {
    const links = store.find('PLACELINK', { link: 'pemcert' }).filter(({ url }) => storedName(url) === name);
    if (!links.some(({ place }) => caller && isStaff(caller.roleAt(place as string)))) {
        throw new Refusal(ErrorCode.NotAuthorized);
    }
    return new Raw('application/x-pem-file', site.folder.read('keys', name) ?? '');
};

/** Hands a stored file to the application as text, because a phone cannot read it from another address. */
export const download: Handler = async call => {
    const found = fileOf(call);
    const file = found && (await found.handler({ ...call, name: found.name }));
    if (!(file instanceof Raw) || file.status !== 200) throw new Refusal(ErrorCode.NotFound);
    const content = file.data instanceof Readable ? await buffer(file.data) : Buffer.from(file.data);
    return { base64: content.toString('base64') };
};

/** Only addresses of this server's own files are served: it fetches nothing for anybody. */
function fileOf({ query, site }: Call): { handler: Handler; name: string } | null {
    let address = text(query.url, 2000);
    // Phones encode the address once more.
    for (let round = 0; round < 2 && !/^https?:\/\//i.test(address); round++) {
        try {
            address = decodeURIComponent(address);
        } catch {
            return null;
        }
    }
    if (!URL.canParse(address)) return null;
    const [wanted, root] = [new URL(address), new URL(site.root)];
    // On one machine the application may come through another port.
    const isOurs = wanted.host === root.host || (isLoopback(wanted.hostname) && isLoopback(root.hostname));
    if (!isOurs || !wanted.pathname.startsWith(root.pathname)) return null;
    const [, folder, name] = /^(\w+)\/([\w.-]+)$/.exec(wanted.pathname.slice(root.pathname.length)) ?? [];
    if (folder === 'upload' && name.endsWith('.pem')) return { handler: certificate, name };
    return folder && Object.hasOwn(FILES, folder) ? { handler: FILES[folder], name } : null;
}
