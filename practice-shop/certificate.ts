/*
 * Builds X.509 certificates by hand from nested DER elements, because `node:crypto` can sign data
 * but not issue certificates. Small helpers wrap the bytes, and `issueCertificate` assembles the
 * part to be signed, signs it and encodes the whole as PEM. Its result can serve as `issuer` of
 * the next certificate.
 */
import { generateKeyPairSync, randomBytes, sign } from 'node:crypto';
import { isIPv4 } from 'node:net';

const DAY_MS = 86_400_000;

/** One element in DER, the binary format of certificates. */
function derElement(tag: number, ...content: Uint8Array[]): Buffer {
  const body = Buffer.concat(content);
  const { length } = body;
  // From 128 on, the first byte tells how many length bytes follow: 300 becomes 82 01 2c. Two
  // bytes are the most, so a body must stay below 65,536 bytes.
  const size =
    length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.from([tag, ...size]), body]);
}

const derSequence = (...content: Uint8Array[]) => derElement(0x30, ...content);
const derObjectId = (hex: string) => derElement(0x06, Buffer.from(hex, 'hex'));
/**
 * 2026-12-30T14:47:00.000Z becomes 261230144700Z. The two-digit year is only valid for 1950 to
 * 2049.
 */
const derTime = (at: number) =>
  derElement(0x17, Buffer.from(new Date(at).toISOString().replace(/^..|[-:T]|\.\d+/g, '')));
const derHostName = (host: string) =>
  isIPv4(host)
    ? derElement(0x87, Buffer.from(host.split('.').map(Number)))
    : derElement(0x82, Buffer.from(host));

const ECDSA_WITH_SHA256 = derSequence(derObjectId('2a8648ce3d040302'));
const COMMON_NAME = derObjectId('550403');
const ALT_NAMES = derObjectId('551d11');
const BASIC_CONSTRAINTS = derObjectId('551d13');
const CA_EXTENSION = derSequence(
  BASIC_CONSTRAINTS,
  derElement(0x04, derSequence(derElement(0x01, Buffer.from([0xff])))),
);

export interface Certificate {
  name: string;
  key: string;
  cert: string;
}

/** Makes a new key and a certificate signed by it, both as PEM. So no key has to lie in the repository. */
export function selfSignedCertificate(hosts = ['127.0.0.1']): Certificate {
  return issueCertificate('Torvel practice', hosts);
}

/** `issuer` signs the new certificate. Without `issuer`, the certificate is signed by its own key. */
export function issueCertificate(name: string, hosts: string[], issuer?: Certificate): Certificate {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const derCommonName = (text: string) =>
    derSequence(derElement(0x31, derSequence(COMMON_NAME, derElement(0x0c, Buffer.from(text)))));
  const version3 = derElement(0xa0, derElement(0x02, Buffer.from([2])));
  // The leading 1 keeps the serial number positive, whatever the random bytes are.
  const serial = derElement(0x02, Buffer.from([1]), randomBytes(8));
  // X.509 fixes this order. The issuer's name must equal the name in its own certificate, or no
  // chain can be built. Starting a day ago tolerates clocks that run behind.
  const signedPart = derSequence(
    version3,
    serial,
    ECDSA_WITH_SHA256,
    derCommonName(issuer?.name ?? name),
    derSequence(derTime(Date.now() - DAY_MS), derTime(Date.now() + 365 * DAY_MS)),
    derCommonName(name),
    publicKey.export({ type: 'spki', format: 'der' }),
    derElement(
      0xa3,
      derSequence(
        CA_EXTENSION,
        derSequence(ALT_NAMES, derElement(0x04, derSequence(...hosts.map(derHostName)))),
      ),
    ),
  );
  // The 0 says that the bit string has no unused bits. The signature covers exactly these bytes,
  // so the same buffer goes into the certificate.
  const signature = derElement(0x03, Buffer.from([0]), sign('sha256', signedPart, issuer?.key ?? privateKey));
  const lines = derSequence(signedPart, ECDSA_WITH_SHA256, signature)
    .toString('base64')
    .match(/.{1,64}/g)!;
  return {
    name,
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    cert: ['-----BEGIN CERTIFICATE-----', ...lines, '-----END CERTIFICATE-----', ''].join('\n'),
  };
}
