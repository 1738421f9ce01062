/**
 * `npm start`: a till for practice. It opens the till's window, the window of the practice counter beside it,
 * and the practice shop's server. All three end together. Their data are in a folder of their own, so that
 * the next start continues where the last one ended.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, openSync, renameSync } from 'node:fs';
import { createServer } from 'node:net';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { systemProtection } from '../app/config/protection.ts';
import { createConfigStore } from '../app/config/store.ts';
import { runBrowser } from '../app/shell/browser.ts';
import { openCounter } from '../practice-shop/counter/counter.ts';
import { DEFAULT_RAW_PORT } from '../practice-shop/counter/printer/raw-port.ts';
import { connectTerminals } from '../practice-shop/counter/terminals/connect.ts';
import { people } from '../practice-shop/seed.ts';
import { createShop, OtherVersionError, type Shop } from '../practice-shop/server.ts';
import { buildPages } from './pages.ts';

/** Always the same port, because the till stores the address of its server. */
const PORT = Number(process.env.TORVEL_SHOP_PORT ?? 4780);
const COUNTER_WIDTH = 448;

const home = join(homedir(), '.torvel-practice');
const tillData = join(home, 'till');
const logFile = join(home, 'till.log');

const shop = await openShop();
const counter = await openCounter(shop, { rawPort: DEFAULT_RAW_PORT });
connectTerminals(shop, counter);
for (const bank of ['kaspi', 'halyk'] as const) counter[bank].keepLedgerIn(join(home, `${bank}.json`));
const log = openSync(logFile, 'w');
await buildPages();
const isPaired = await saveTillSettings(shop.url);
console.log(welcomeText(shop, isPaired));

showCounter();
let mustRestartTill = false;
let till = startTill();
counter.updates.restartTill = () => {
  mustRestartTill = true;
  till.kill();
};
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => till.kill(signal));

async function openShop(): Promise<Shop> {
  // Check the port first, because the folder of a running shop must not be renamed below.
  if (await isPortTaken(PORT)) {
    console.error(
      `Port ${PORT} is taken: the practice shop runs already, or set TORVEL_SHOP_PORT to a free one.`,
    );
    process.exit(1);
  }
  const startShop = () => {
    mkdirSync(tillData, { recursive: true });
    return createShop({ port: PORT, dataPath: join(home, 'shop.db') });
  };
  try {
    return await startShop();
  } catch (error) {
    if (!(error instanceof OtherVersionError)) throw error;
    // Rename the whole folder, because the till's token, shift and unsent sales mean nothing to a new shop.
    const aside = `${home}-until-${new Date().toISOString().slice(0, 19).replaceAll(':', '-')}`;
    renameSync(home, aside);
    console.log(`\nThe practice data were made by another version, so the shop begins anew.`);
    console.log(`The old ones lie in ${aside} and may be deleted.`);
    return startShop();
  }
}

function isPortTaken(port: number): Promise<boolean> {
  return new Promise((answer) => {
    const probe = createServer().once('error', () => answer(true));
    probe.listen(port, '127.0.0.1', () => probe.close(() => answer(false)));
  });
}

/**
 * Writes the server's address and the devices into the till's settings, so that a newcomer does not have to
 * enter them. Returns whether the till is already paired.
 */
async function saveTillSettings(url: string): Promise<boolean> {
  const protection = await systemProtection(tillData);
  const store = createConfigStore({ userDataPath: tillData, protection });
  const config = store.load();
  // At the first start, the till leaves space on the screen for the counter's window.
  const fullscreen = config.print_settings !== null && config.fullscreen;
  store.save({ ...config, ...counter.newTo(config), fullscreen, server_url: url });
  return store.isConfigured();
}

/**
 * Opens the counter's window. This happens before the till's window opens, so that the till gets the
 * keyboard. The browser ends when its pipe closes, so it ends together with this process.
 */
function showCounter(): void {
  runBrowser([
    `--app=${counter.url}?beside=${COUNTER_WIDTH}`,
    `--user-data-dir=${join(home, 'counter')}`,
    '--lang=ru',
    '--test-type',
    '--no-first-run',
    '--hide-crash-restore-bubble',
    '--password-store=basic',
    '--disable-features=Translate',
  ]);
}

function startTill(): ChildProcess {
  const child = spawn(process.execPath, ['app/start.mjs', ...process.argv.slice(2)], {
    cwd: resolve(import.meta.dirname, '..'),
    env: {
      ...process.env,
      ...counter.env,
      // The till uses the shop's time zone. Otherwise its clock and the server's times would differ by hours.
      TZ: shop.settings().timezone,
      TORVEL_USERDATA: tillData,
      TORVEL_DOWNLOADS: join(home, 'downloads'),
      TORVEL_BESIDE: String(COUNTER_WIDTH),
    },
    stdio: ['ignore', log, log, 'ipc'],
  });
  mustRestartTill = false;
  child.on('message', (message) => {
    mustRestartTill = message === 'relaunch';
  });
  child.on('exit', async (code) => {
    if (mustRestartTill) {
      till = startTill();
      return;
    }
    const status = code ?? (child.killed ? 0 : 1);
    if (status) console.error(`The till ended with an error. Its log: ${logFile}`);
    await shop.close();
    process.exit(status);
  });
  return child;
}

function welcomeText({ url, pairingCode, settings }: Shop, isPaired: boolean): string {
  const pins = people.map(
    ({ name, role, pin }) => `  ${pin ?? 'none'}  ${name}${role === 'admin' ? ', administrator' : ''}`,
  );
  const paired = isPaired ? ' (the till is paired already)' : ', to type after «Подключить по коду»';
  return `
${settings().shop_name} is open.

Pairing code: ${pairingCode()}${paired}

PINs:
${pins.join('\n')}

Receipts:        ${counter.url} (open beside the till)
Browser edition: ${url}/pos
Data and log:    ${home} (delete it to begin anew)

Close the till's window to end.`;
}
