/*
 * Turns an XML text and a PEM file into a signed XML text with an enveloped XAdES signature. The
 * PEM is read and tested first, so a key or certificate that fails stops the work before anything
 * is signed. The text then loses its line breaks, is parsed and signed, and the signature is
 * spliced into that same string. The caller gets the finished text together with the bare
 * signature value.
 */
import { baiPolicy, type BaiProvince } from '@wire/ticketbai';
import { uuidv4 } from '@wire/uuid';
import { Application, Convert, Parse, SignedXml, xml } from 'xadesjs';
import { X509Certificate } from 'xmldsigjs';
import { fromBase64 } from './base64';

const DSIG = 'http://www.w3.org/2000/09/xmldsig#';
const RSA = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' } as const;

export interface SignedDocument {
    readonly text: string;
    /** The signature in base64. */
    readonly value: string;
}

/** The content of the first block of a kind in a PEM file. */
export function pemBlock(pem: string, kind: string): string | null {
    // Only the exact label matches, so a block headed "RSA PRIVATE KEY" isn't found when "PRIVATE
    // KEY" is asked for. Of several certificates the first is taken, so the signer's own has to
    // stand before the rest of its chain.
    const block = new RegExp(`-----BEGIN ${kind}-----([A-Za-z0-9+/=\\s]+)-----END ${kind}-----`).exec(pem);
    return block && block[1].replace(/\s/g, '');
}

function policyOf(province: BaiProvince) {
    const { identifier, qualified, digest } = baiPolicy(province);
    const qualifiers = qualified ? [identifier] : [];
    return { hash: 'SHA-256', identifier: { value: identifier }, qualifiers, digestValue: digest };
}

/** Says what the signed reference holds: an XML text. */
function describeData(reference: string): xml.DataObjectFormat {
    const format = new xml.DataObjectFormat();
    format.ObjectReference = reference;
    format.ObjectIdentifier.Identifier.Qualifier = 'OIDAsURN';
    format.ObjectIdentifier.Identifier.Value = 'urn:oid:1.2.840.10003.5.109.10';
    format.MimeType = 'text/xml';
    return format;
}

class Certificate extends X509Certificate {
    get IsExpired(): boolean {
        return this.simpl.notAfter.value < new Date();
    }
}

/** The certificate in base64, and its two keys. What can't sign now is found out here: a signed document is final. */
export async function readPem(pem: string) {
    const certificate = pemBlock(pem, 'CERTIFICATE');
    if (!certificate) throw new Error('Invalid PEM content: could not find certificate');
    const key = pemBlock(pem, 'PRIVATE KEY');
    if (!key) throw new Error('Invalid PEM content: could not find private key');
    const { subtle } = globalThis.crypto;
    // The key can't be exported again and serves only to sign. Its hash is fixed at import, which
    // is why the same RSA constant goes into each call.
    const privateKey = await subtle.importKey('pkcs8', fromBase64(key), RSA, false, ['sign']);
    const holder = new Certificate(fromBase64(certificate));
    if (holder.IsExpired) throw new Error('Invalid PEM content: the certificate has expired');
    const publicKey = await holder.exportKey(RSA);
    // Key and certificate come from separate blocks, so a trial signature over one zero byte shows
    // whether they are a pair.
    const proof = await subtle.sign(RSA, privateKey, new Uint8Array(1));
    if (!(await subtle.verify(RSA, publicKey, proof, new Uint8Array(1)))) {
        throw new Error('Invalid PEM content: the private key belongs to another certificate');
    }
    return { certificate, privateKey, publicKey };
}

/**
 * Signs a document with the certificate and the key of a PEM file. The signature stands within the document and covers
 * all of it.
 */
export async function signXades(text: string, pem: string, province: BaiProvince | null): Promise<SignedDocument> {
    Application.setEngine('platform', globalThis.crypto);
    const { certificate, privateKey, publicKey } = await readPem(pem);
    // Has to come before parsing: what is signed and what is returned must be the same text. A
    // line break inside a value goes too, so "a\nb" becomes "ab".
    const plain = text.replaceAll('\n', '');
    const signed = new SignedXml();
    const properties = signed.Properties!;
    const signature = signed.XmlSignature;
    const [reference, qualifying] = [`Reference-${uuidv4()}`, `Signature-${uuidv4()}`];
    // The ids are set before signing, since the signed properties are themselves covered by the
    // signature.
    properties.Id = qualifying;
    properties.SignedProperties.Id = `${qualifying}-SignedProperties`;
    signature.KeyInfo.Id = `${signature.Id}-KeyInfo`;
    properties.SignedProperties.SignedDataObjectProperties.DataObjectFormats.Add(describeData(reference));

    // The empty uri means the whole document, and the transforms leave the signature itself out of
    // the digest. Without a province no policy is named.
    await signed.Sign(RSA, privateKey, Parse(plain), {
        keyValue: publicKey,
        x509: [certificate],
        signingCertificate: certificate,
        references: [
            {
                id: reference,
                uri: '',
                type: `${DSIG}Object`,
                hash: 'SHA-512',
                transforms: [
                    'c14n',
                    'enveloped',
                    { name: 'xpath', selector: 'not(ancestor-or-self::ds:Signature)', namespaces: { ds: DSIG } },
                ],
            },
        ],
        policy: province ? policyOf(province) : undefined,
    });
    // The last closing tag is that of the root, so the signature becomes its last child: in
    // <a><b/></a> the cut is at 7, before </a>. The root therefore needs a closing tag of its own.
    const end = plain.lastIndexOf('</');
    return {
        text: plain.slice(0, end) + signature.toString() + plain.slice(end),
        value: Convert.ToBase64(signed.Signature!),
    };
}
