/*
 * Checks that a terminal can restart while a raw TCP client, which never starts TLS, holds a
 * connection open.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createKaspi } from './kaspi.ts';

test('a terminal restarts, even if a till has connected but not finished its TLS handshake', async () => {
  const kaspi = await createKaspi();
  const till = connect(kaspi.port, '127.0.0.1').on('error', () => {});
  await once(till, 'connect');
  await wait(50);
  // The race turns a restart that hangs into a failed comparison after two seconds.
  expect(await Promise.race([kaspi.restart().then(() => 'restarted'), wait(2000)])).toBe('restarted');
  till.destroy();
  await kaspi.close();
});
