/** A key and a certificate for one run. The browser knows them by the key's fingerprint and trusts nothing else of them. */
import { createHash, generateKeyPairSync, sign } from 'node:crypto';

export function createServerIdentity() {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' });
  const publicKeyInfo = publicKey.export({ type: 'spki', format: 'der' });
  const name = sequence(element(0x31, sequence(commonName, element(0x0c, Buffer.from('telvaro')))));
  const validity = sequence(utcTime('700101000000Z'), utcTime('491231235959Z'));
  const content = sequence(element(0x02, Buffer.from([1])), ecdsaWithSha256, name, validity, name, publicKeyInfo);
  const certificate = sequence(content, ecdsaWithSha256, element(0x03, Buffer.from([0]), sign('sha256', content, privateKey)));
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    cert: `-----BEGIN CERTIFICATE-----\n${certificate.toString('base64')}\n-----END CERTIFICATE-----\n`,
    /** What `--ignore-certificate-errors-spki-list` takes. */
    fingerprint: createHash('sha256').update(publicKeyInfo).digest('base64'),
  };
}

/** Certificates are written in DER: a tag, the length, the content. */
function element(tag: number, ...content: readonly Buffer[]): Buffer {
  const body = Buffer.concat(content);
  return Buffer.concat([Buffer.from([tag, ...lengthBytes(body.length)]), body]);
}

function lengthBytes(length: number): readonly number[] {
  if (length < 0x80) return [length];
  return length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
}

const sequence = (...content: readonly Buffer[]) => element(0x30, ...content);
const utcTime = (time: string) => element(0x17, Buffer.from(time));
const commonName = Buffer.from('0603550403', 'hex');
const ecdsaWithSha256 = Buffer.from('300a06082a8648ce3d040302', 'hex');
