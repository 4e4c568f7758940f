import { baiPolicy, type BaiProvince } from '@wire/ticketbai';
import { uuidv4 } from '@wire/uuid';
import { Application, Convert, Parse, SignedXml, xml } from 'xadesjs';
import { X509Certificate } from 'xmldsigjs';
import { fromBase64 } from '../values/base64';
import { pemBlocks, validity } from './pem';

const DSIG = 'http://www.w3.org/2000/09/xmldsig#';
const RSA = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' } as const;

export interface SignedDocument {
    readonly text: string;
    /** The signature in base64. */
    readonly value: string;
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

/** The public key of a certificate when it verifies a proof of the private one. Others in the file are those of issuers. */
async function publicKeyOf(certificate: string, proof: ArrayBuffer): Promise<CryptoKey | null> {
    try {
        const publicKey = await new X509Certificate(fromBase64(certificate)).exportKey(RSA);
        const isPair = await globalThis.crypto.subtle.verify(RSA, publicKey, proof, new Uint8Array(1));
        return isPair ? publicKey : null;
    } catch {
        // An issuer may use keys of another kind.
        return null;
    }
}

/** The certificate in base64, and its two keys. What can't sign now is found out here: a signed document is final. */
export async function readPem(pem: string) {
    const certificates = pemBlocks(pem, 'CERTIFICATE');
    if (!certificates.length) throw new Error('Invalid PEM content: could not find certificate');
    const [key] = pemBlocks(pem, 'PRIVATE KEY');
    if (!key) throw new Error('Invalid PEM content: could not find private key');
    const { subtle } = globalThis.crypto;
    const privateKey = await subtle.importKey('pkcs8', fromBase64(key), RSA, false, ['sign']);
    const proof = await subtle.sign(RSA, privateKey, new Uint8Array(1));
    for (const certificate of certificates) {
        const publicKey = await publicKeyOf(certificate, proof);
        if (!publicKey) continue;
        const { since, until } = validity(certificate)!;
        if (until < new Date()) throw new Error('Invalid PEM content: the certificate has expired');
        if (since > new Date()) throw new Error('Invalid PEM content: the certificate is not valid yet');
        return { certificate, privateKey, publicKey };
    }
    throw new Error('Invalid PEM content: the private key belongs to another certificate');
}

/**
 * Signs a document with the certificate and the key of a PEM file. The signature stands within the document and covers
 * all of it.
 */
export async function signXades(text: string, pem: string, province: BaiProvince | null): Promise<SignedDocument> {
    Application.setEngine('platform', globalThis.crypto);
    const { certificate, privateKey, publicKey } = await readPem(pem);
    const plain = text.replaceAll('\n', '');
    const signed = new SignedXml();
    const properties = signed.Properties!;
    const signature = signed.XmlSignature;
    const [reference, qualifying] = [`Reference-${uuidv4()}`, `Signature-${uuidv4()}`];
    properties.Id = qualifying;
    properties.SignedProperties.Id = `${qualifying}-SignedProperties`;
    signature.KeyInfo.Id = `${signature.Id}-KeyInfo`;
    properties.SignedProperties.SignedDataObjectProperties.DataObjectFormats.Add(describeData(reference));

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
    const end = plain.lastIndexOf('</');
    return {
        text: plain.slice(0, end) + signature.toString() + plain.slice(end),
        value: Convert.ToBase64(signed.Signature!),
    };
}
