import { createHash, X509Certificate } from 'node:crypto';
import { createSecureContext } from 'node:tls';
import { expect, test } from 'vitest';
import { createServerIdentity } from './certificate.ts';

test('the certificate signs and names its own key', () => {
  const { key, cert, fingerprint } = createServerIdentity();
  const certificate = new X509Certificate(cert);
  const keyInfo = certificate.publicKey.export({ type: 'spki', format: 'der' });
  expect(certificate.verify(certificate.publicKey)).toBe(true);
  expect(createHash('sha256').update(keyInfo).digest('base64')).toBe(fingerprint);
  expect(() => createSecureContext({ key, cert })).not.toThrow();
});
