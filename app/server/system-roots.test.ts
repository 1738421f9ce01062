import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { selfSignedCertificate } from '../../practice-shop/certificate.ts';
import { send } from './send.ts';

// The store of Windows can't be moved, and takes no root without a question on the screen.
test.skipIf(process.platform === 'win32')(
  'a server is trusted when the system trusts its root, is asked once, and any other is refused',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'till-roots-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const got: string[] = [];
    async function serve(name: string, certificate = selfSignedCertificate()): Promise<string> {
      const server = createServer(certificate, async (request, response) => {
        got.push(`${name} ${await text(request)}`);
        response.end();
      }).listen(0, '127.0.0.1');
      onTestFinished(() => void server.close());
      await once(server, 'listening');
      return `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
    }
    const known = selfSignedCertificate();
    const [shop, stranger] = [await serve('shop', known), await serve('stranger')];
    process.env.SSL_CERT_FILE = join(folder, 'root.pem');
    process.env.SSL_CERT_DIR = folder;
    writeFileSync(process.env.SSL_CERT_FILE, known.cert);

    const post = (url: string, body: string) =>
      send({ url: new URL(url), method: 'POST', headers: {}, body }, { signal: AbortSignal.timeout(10_000) });
    const answers = await Promise.allSettled([
      post(shop, 'sale 1'),
      post(shop, 'sale 2'),
      post(stranger, 'PIN'),
    ]);
    expect(answers.map(({ status }) => status)).toEqual(['fulfilled', 'fulfilled', 'rejected']);
    await expect(post(stranger, 'PIN')).rejects.toThrow('self-signed certificate');
    expect(got.toSorted()).toEqual(['shop sale 1', 'shop sale 2']);
  },
);
