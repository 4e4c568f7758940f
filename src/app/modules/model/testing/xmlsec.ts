import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Verifies a signed document with a tool that is not ours; fails when a part of it isn't what was signed. */
export function verifyWithXmlsec(document: string, certificate: string): void {
    const folder = mkdtempSync(join(tmpdir(), 'zentabo-xml-'));
    const [xml, pem] = [join(folder, 'document.xml'), join(folder, 'certificate.pem')];
    writeFileSync(xml, document);
    writeFileSync(pem, certificate);
    const trusted = ['--trusted-pem', pem, '--id-attr:Id', 'http://uri.etsi.org/01903/v1.3.2#:SignedProperties'];
    try {
        execFileSync('xmlsec1', ['--verify', ...trusted, xml], { stdio: 'pipe' });
    } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
        throw new Error('xmlsec1 is missing; install it with: apt-get install xmlsec1');
    } finally {
        rmSync(folder, { recursive: true });
    }
}
