import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import tls from 'node:tls';
import { expect, onTestFinished, test } from 'vitest';
import {
  type Certificate,
  issueCertificate,
  selfSignedCertificate,
} from '../../practice-shop/certificate.ts';
import { sendRequest } from './send-request.ts';

// Not on Windows: its certificate store can't be replaced for a test, and it accepts a new root only after a
// question on the screen.
test.skipIf(process.platform === 'win32')(
  'only servers whose root the system trusts get the request, and they get it once',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'till-roots-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const got: string[] = [];
    async function startServer(name: string, ...chain: [Certificate, ...Certificate[]]): Promise<string> {
      const certificate = { key: chain[0].key, cert: chain.map(({ cert }) => cert).join('') };
      const server = createServer(certificate, async (request, response) => {
        got.push(`${name} ${await text(request)}`);
        response.end();
      }).listen(0, '127.0.0.1');
      onTestFinished(() => void server.close());
      await once(server, 'listening');
      return `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
    }
    const post = (url: string, body: string) =>
      sendRequest(
        { url: new URL(url), method: 'POST', headers: {}, body },
        { signal: AbortSignal.timeout(10_000) },
      );

    const here = ['127.0.0.1'];
    const root = selfSignedCertificate();
    const office = issueCertificate('Office', here, root);
    const shop = issueCertificate('Shop', here, root);
    const namesake = selfSignedCertificate();
    process.env.SSL_CERT_FILE = join(folder, 'root.pem');
    process.env.SSL_CERT_DIR = folder;
    writeFileSync(process.env.SSL_CERT_FILE, root.cert);

    // The first four certificates are valid. But until the system's root certificates are read, Node.js
    // refuses each of them with a different error.
    const servers = await Promise.all([
      startServer('root', root),
      startServer('antivirus', shop),
      startServer('antivirus with its root', shop, root),
      startServer('office', issueCertificate('Shop', here, office), office),
      startServer('stranger', namesake),
      startServer('stranger’s antivirus', issueCertificate('Shop', here, namesake)),
      startServer('other address', issueCertificate('Shop', ['10.0.0.1'], root)),
    ]);
    await Promise.allSettled(servers.map((url) => post(url, 'sale')));
    expect(got.toSorted()).toEqual([
      'antivirus sale',
      'antivirus with its root sale',
      'office sale',
      'root sale',
    ]);
    await expect(post(servers[4], 'PIN')).rejects.toThrow('self-signed certificate');
    // The root certificates of Node.js must stay in use, because Windows itself downloads many root
    // certificates only when one of its own programs needs them.
    expect(tls.getCACertificates('default').length).toBeGreaterThan(tls.rootCertificates.length);
  },
);
