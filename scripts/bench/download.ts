/*
 * Starts a practice shop with a large catalogue, pairs a test host with it and downloads
 * everything several times while the delay of this process's event loop is recorded. A second
 * program that does nothing records its own delay meanwhile, which shows how much comes from the
 * machine. The worst round is reported.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import type { AppConfig } from '../../app/config/schema.ts';
import { createTestHost } from '../../app/test-host.ts';
import { reportTime } from './report.ts';

const PRODUCTS = 100_000;
const ROUNDS = 5;

/** Measures for how long the host blocks scans and the POS page while it downloads the whole catalogue. */
async function benchDownload(): Promise<void> {
  const root = resolve(import.meta.dirname, '../..');
  const folder = mkdtempSync(join(tmpdir(), 'till-bench-'));
  const shop = fork(join(root, 'practice-shop/main.ts'), ['--json', '--products', String(PRODUCTS)], {
    silent: true,
  });
  const idle = fork(join(import.meta.dirname, 'idle.ts'));
  const { log } = console;
  try {
    const [about] = await once(shop.stdout!, 'data');
    // Keeps the host's messages out of the results. The function is put back before the report,
    // and in `finally` if a round fails.
    console.log = () => {};
    const { host } = createTestHost({
      userDataPath: folder,
      settings: await pairWithShop(JSON.parse(about)),
    });
    await host.database.init();
    const delay = monitorEventLoopDelay({ resolution: 1 });
    const waits: { ours: number; idle: number }[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // Asking also resets the idle program's maximum, so this drops what it gathered before the
      // round.
      await takeLongestIdleDelay(idle);
      delay.reset();
      delay.enable();
      const { success, count, error } = await host.sync.syncProductsFromServer();
      // An incomplete download would look faster than it is.
      if (!success || Number(count) < PRODUCTS) throw new Error(error ?? `Only ${count} products came`);
      // A delay is recorded only when the timer fires again, so a block at the very end needs this
      // time to show up.
      await wait(100);
      delay.disable();
      // The histogram counts in nanoseconds: 20,000,000 becomes 20 ms.
      waits.push({ ours: delay.max / 1e6, idle: await takeLongestIdleDelay(idle) });
    }
    console.log = log;
    await host.database.close();
    const worst = waits.toSorted((a, b) => b.ours - a.ours)[0]!;
    reportTime("the host's event loop waited during a catalogue download", worst.ours, 20);
    console.log(`  (a program that does nothing waited ${worst.idle.toFixed(1)} ms meanwhile)`);
  } finally {
    console.log = log;
    shop.kill();
    idle.kill();
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * Trades the pairing code for a token, as a new till does, and returns the settings for the host.
 */
async function pairWithShop({ url, pairing_code }: { url: string; pairing_code: string }) {
  const body = JSON.stringify({ code: pairing_code });
  const answer = await fetch(`${url}/api/cashier-app/pair`, { method: 'POST', body });
  const { shop_code, token } = (await answer.json()) as AppConfig;
  return { server_url: url, shop_code, token, cash_register_id: 1 };
}

/** The longest delay of the idle program since the last call, in milliseconds. */
async function takeLongestIdleDelay(idle: ChildProcess): Promise<number> {
  // The content does not matter; any message makes the idle program answer.
  idle.send('');
  const [waited] = await once(idle, 'message');
  return waited;
}

if (process.argv[1] === import.meta.filename) await benchDownload();
