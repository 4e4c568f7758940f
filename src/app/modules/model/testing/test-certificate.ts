/*
 * Makes a self-signed RSA certificate and its private key, and returns both as PEM text for tests
 * that sign. The metadata import stands first because the certificate library needs it when it
 * loads.
 */
import 'reflect-metadata';
import { X509CertificateGenerator } from '@peculiar/x509';

/**
 * The exponent bytes 1, 0, 1 are 65537, highest byte first.
 */
const RSA = {
    name: 'RSASSA-PKCS1-v1_5',
    hash: 'SHA-256',
    publicExponent: Uint8Array.of(1, 0, 1),
    modulusLength: 2048,
} as const;

const block = (kind: string, bytes: ArrayBuffer) => {
    const lines = Buffer.from(bytes)
        .toString('base64')
        .match(/.{1,64}/g)!;
    return `-----BEGIN ${kind}-----\n${lines.join('\n')}\n-----END ${kind}-----\n`;
};

/** A certificate of its own for a test, with its key, as PEM blocks. */
export async function testCertificate(
    notAfter = '2100-01-01',
    name = 'CN=Bar La Esquina, C=ES',
    notBefore = '2020-01-01',
): Promise<{ certificate: string; key: string }> {
    // The keys have to be extractable, or exportKey below would reject.
    const keys = await crypto.subtle.generateKey(RSA, true, ['sign', 'verify']);
    const made = await X509CertificateGenerator.createSelfSigned({
        serialNumber: '01',
        name,
        notBefore: new Date(notBefore),
        notAfter: new Date(notAfter),
        signingAlgorithm: RSA,
        keys,
    });
    const key = await crypto.subtle.exportKey('pkcs8', keys.privateKey);
    return { certificate: block('CERTIFICATE', made.rawData), key: block('PRIVATE KEY', key) };
}
