/**
 * Opens the display's serial port and writes to it. After the port was lost, it opens only when the settings
 * are applied again.
 */

import { errorText } from '../../records/result.ts';
import { createTaskQueue } from '../../task-queue.ts';
import type { OpenPort, Ports } from '../ports.ts';
import type { DriverState } from '../records.ts';
import { CMD, DEFAULT_BAUD, formatAmount, toCP866 } from './protocol.ts';
import type { DisplayAnswer, DisplayConfig, DisplayFailure, DisplayStatus } from './records.ts';

/**
 * Formatted as "12345.00", it fills all eight places of the display.
 */
const TEST_AMOUNT = 12345;

const log = (...what: unknown[]) => console.warn('[customer-display]', ...what);

export function createDisplayDriver(ports: Ports) {
  let driver: DriverState = { serial_driver_loaded: false, load_error: null };
  let enabled = false;
  let portName: string | null = null;
  // A new object is made for each opening, so comparing objects tells whether a waiting write
  // still belongs to the open port. `isReady` becomes true after the first successful write.
  let connection: { port: OpenPort; isReady: boolean } | undefined;
  let lastShown = '';
  // Applying settings and closing share this queue, so that a close waits for an opening that is
  // still running.
  const enqueuePortTask = createTaskQueue();
  // Writes have a queue of their own, because a stuck write must not delay the closing of the port.
  const enqueueWrite = createTaskQueue();

  /** Returns why the serial module can't be loaded, or null. */
  async function loadDriver(): Promise<string | null> {
    const error = await ports.load();
    // Logged at the first failure, and not again while the module keeps failing to load.
    if (error && !driver.load_error) log('драйвер не загрузился:', error);
    driver = { serial_driver_loaded: !error, load_error: error };
    return error;
  }

  async function releasePort(): Promise<void> {
    const releasedPort = connection?.port;
    // Forgotten before the port is closed, so that waiting writes are skipped and no new write
    // starts on a closing port.
    connection = undefined;
    portName = null;
    enabled = false;
    await releasedPort?.close();
  }

  async function applySettings({ enabled: wanted, port }: DisplayConfig): Promise<DisplayAnswer> {
    if (!wanted) {
      await releasePort();
      return { ok: true, skipped_load: true };
    }
    if (await loadDriver()) {
      enabled = true;
      return { ok: true, noop: true, reason: 'serialport is not available' };
    }
    // The open port is kept, so the display is not initialised again. After a loss `connection` is
    // empty, and the same port is opened anew.
    if (connection && portName === port) return { ok: true, port };
    await releasePort();
    try {
      connection = { port: await ports.open(port, DEFAULT_BAUD, { lost: handlePortLoss }), isReady: false };
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
    portName = port;
    enabled = true;
    // Initialises and clears the display. It is not awaited, because a stuck write would hold up
    // the port queue. `showText` turns write errors into answers, so none is left unhandled.
    void showText('');
    return { ok: true, port };
  }

  // Keeps `enabled` and `portName`, so the status still names the lost port, with `is_open` false.
  function handlePortLoss(): void {
    log('порт закрылся:', portName);
    connection = undefined;
  }

  async function showText(text: string): Promise<DisplayFailure> {
    const usedConnection = connection;
    if (!usedConnection) return { ok: false, skipped: true };
    lastShown = text;
    return enqueueWrite(async () => {
      // The port may have been closed or replaced while this write waited. A text for the old
      // connection must not appear on the new one.
      if (connection !== usedConnection) return { ok: false, skipped: true };
      // The first clearing sends 1f 23 01 1b 74 07 0c 18, and later ones just 0c 18.
      const initBytes = usedConnection.isReady ? [] : [...CMD.INIT, ...CMD.CODE_TABLE_7];
      try {
        await usedConnection.port.write(
          Uint8Array.of(...initBytes, ...CMD.CLEAR, ...CMD.CLEAR_CURSOR, ...toCP866(text)),
        );
        // Set only after the write succeeded, so a failed first write is followed by another
        // initialisation.
        usedConnection.isReady = true;
        return undefined;
      } catch (error) {
        log('не отправлено:', errorText(error));
        return { ok: false, error: errorText(error) };
      }
    });
  }

  return {
    load: loadDriver,
    applySettings: (settings: DisplayConfig) => enqueuePortTask(() => applySettings(settings)),
    showAmount: (value: unknown) => showText(formatAmount(value)),
    clear: () => showText(''),
    async test(): Promise<DisplayAnswer> {
      const shown = formatAmount(TEST_AMOUNT);
      const failure = await showText(shown);
      // A skipped write has no error text, so the answer says that the port is not open.
      return failure ? { ok: false, error: failure.error ?? 'Порт не открыт' } : { ok: true, shown };
    },
    close: () => enqueuePortTask(releasePort),
    listPorts: () => loadDriver().then(ports.list),
    getStatus: (): DisplayStatus => ({
      enabled,
      port: portName,
      is_open: connection !== undefined,
      last_shown: lastShown,
      ...driver,
    }),
  };
}
