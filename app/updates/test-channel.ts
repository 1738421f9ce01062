import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import tls from 'node:tls';
import { onTestFinished } from 'vitest';
import { openChannel } from '../../practice-shop/counter/updates/channel.ts';
import { createTestHost } from '../test-host.ts';

/**
 * Creates a host of version 3.1.4, an empty folder and a real download server that this process trusts.
 * They are removed after the test.
 */
export async function setUpChannel() {
  const channel = await openChannel();
  tls.setDefaultCACertificates([channel.certificate]);
  const folder = mkdtempSync(join(tmpdir(), 'till-updates-'));
  onTestFinished(async () => {
    await channel.close();
    rmSync(folder, { recursive: true, force: true });
  });
  const publish = (name: string, manifest: object) => channel.files.set(name, JSON.stringify(manifest));
  const downloadRequests = () => channel.requests.filter(({ name }) => !name.endsWith('.json'));
  return { ...createTestHost(), channel, folder, publish, downloadRequests };
}
