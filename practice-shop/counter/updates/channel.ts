/**
 * A small copy of the maker's download server. It uses HTTPS with its own certificate, supports range
 * requests, and can spoil downloads for tests.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { selfSignedCertificate } from '../../certificate.ts';

const DOWNLOAD_PATH = '/downloads/cashier';
const CHUNK_BYTES = 64 * 1024;

/** Faults of downloads. Manifests are always sent whole. */
interface DownloadFaults {
  /** Before this byte of the file, `cutAt` closes the connection, and `stallAt` stops sending. */
  cutAt?: number;
  stallAt?: number;
  ignoresRange?: boolean;
  bytesPerSecond?: number;
}

/**
 * The content of a file, a function that makes the content for each request, or only a status and
 * its headers.
 */
export type ServedFile =
  Buffer | string | (() => Buffer | string | null) | { status: number; location?: string };

export async function openChannel() {
  const { key, cert } = selfSignedCertificate();
  const server = createServer({ key, cert }, (request, response) => void serveFile(request, response));
  await once(server.listen(0, '127.0.0.1'), 'listening');

  const channel = {
    base: `https://127.0.0.1:${(server.address() as AddressInfo).port}${DOWNLOAD_PATH}`,
    /** A program must trust this certificate to download from this server. */
    certificate: cert,
    files: new Map<string, ServedFile>(),
    line: {} as DownloadFaults,
    requests: [] as { name: string; range?: string }[],

    /** Offers a file for download. Returns what a manifest says about it. */
    offer(name: string, content: Buffer) {
      channel.files.set(name, content);
      const sha256 = createHash('sha256').update(content).digest('hex');
      return { url: `${channel.base}/${name}`, size: content.length, sha256 };
    },

    async close(): Promise<void> {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };

  async function serveFile({ url = '', headers }: IncomingMessage, response: ServerResponse): Promise<void> {
    const name = url.split('?')[0]!.slice(DOWNLOAD_PATH.length + 1);
    channel.requests.push({ name, range: headers.range });
    const served = channel.files.get(name);
    const found = (typeof served === 'function' ? served() : served) ?? { status: 404 };
    if (typeof found === 'object' && 'status' in found) {
      response.writeHead(found.status, found.location ? { location: found.location } : {}).end();
      return;
    }
    const content = Buffer.from(found);
    const downloadFaults = name.endsWith('.json') ? {} : channel.line;
    const from = downloadFaults.ignoresRange
      ? 0
      : Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1] ?? 0);
    if (from > 0 && from >= content.length) return void response.writeHead(416).end();
    response.writeHead(from > 0 ? 206 : 200, {
      'content-length': content.length - from,
      ...(from > 0 && { 'content-range': `bytes ${from}-${content.length - 1}/${content.length}` }),
    });
    response.flushHeaders();
    const end = Math.min(downloadFaults.cutAt ?? downloadFaults.stallAt ?? content.length, content.length);
    for (let at = from; at < end && !response.destroyed; at += CHUNK_BYTES) {
      response.write(content.subarray(at, Math.min(at + CHUNK_BYTES, end)));
      if (downloadFaults.bytesPerSecond) await wait((CHUNK_BYTES / downloadFaults.bytesPerSecond) * 1000);
    }
    if (end === content.length) response.end();
    else if (downloadFaults.cutAt !== undefined) response.socket?.end();
  }

  return channel;
}
