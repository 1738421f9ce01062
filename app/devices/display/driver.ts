/** Holds the display's port. A lost port stays lost until the settings are applied again. */
import { inTurn } from '../../in-turn.ts';
import { errorText } from '../../records/result.ts';
import type { Line, Ports } from '../ports.ts';
import type { DriverState } from '../records.ts';
import { CMD, DEFAULT_BAUD, formatAmount, toCP866 } from './protocol.ts';
import type { DisplayAnswer, DisplayConfig, DisplayStatus, Unsent } from './records.ts';

const TEST_AMOUNT = 12345;

const log = (...what: unknown[]) => console.warn('[customer-display]', ...what);

export function createDisplayDriver(ports: Ports) {
  let driver: DriverState = { serial_driver_loaded: false, load_error: null };
  let enabled = false;
  let portName: string | null = null;
  let held: { line: Line; isReady: boolean } | undefined;
  let lastShown = '';
  const changes = inTurn();
  // A queue of their own: writes that wait for a stuck port must not keep it from being closed.
  const writes = inTurn();

  /** Answers why the serial module is missing, or null. */
  async function load(): Promise<string | null> {
    const error = await ports.load();
    if (error && !driver.load_error) log('драйвер не загрузился:', error);
    driver = { serial_driver_loaded: !error, load_error: error };
    return error;
  }

  async function release(): Promise<void> {
    const line = held?.line;
    held = undefined;
    portName = null;
    enabled = false;
    await line?.close();
  }

  async function apply({ enabled: wanted, port }: DisplayConfig): Promise<DisplayAnswer> {
    if (!wanted) {
      await release();
      return { ok: true, skipped_load: true };
    }
    if (await load()) {
      enabled = true;
      return { ok: true, noop: true, reason: 'serialport is not available' };
    }
    if (held && portName === port) return { ok: true, port };
    await release();
    try {
      held = { line: await ports.open(port, DEFAULT_BAUD, { lost }), isReady: false };
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
    portName = port;
    enabled = true;
    void send('');
    return { ok: true, port };
  }

  function lost(): void {
    log('порт закрылся:', portName);
    held = undefined;
  }

  async function send(text: string): Promise<Unsent> {
    const own = held;
    if (!own) return { ok: false, skipped: true };
    lastShown = text;
    return writes(async () => {
      if (held !== own) return { ok: false, skipped: true };
      const greeting = own.isReady ? [] : [...CMD.INIT, ...CMD.CODE_TABLE_7];
      try {
        await own.line.write(Uint8Array.of(...greeting, ...CMD.CLEAR, ...CMD.CLEAR_CURSOR, ...toCP866(text)));
        own.isReady = true;
        return undefined;
      } catch (error) {
        log('не отправлено:', errorText(error));
        return { ok: false, error: errorText(error) };
      }
    });
  }

  return {
    load,
    applySettings: (settings: DisplayConfig) => changes(() => apply(settings)),
    showAmount: (value: unknown) => send(formatAmount(value)),
    clear: () => send(''),
    async test(): Promise<DisplayAnswer> {
      const shown = formatAmount(TEST_AMOUNT);
      const unsent = await send(shown);
      return unsent ? { ok: false, error: unsent.error ?? 'Порт не открыт' } : { ok: true, shown };
    },
    close: () => changes(release),
    listPorts: () => load().then(ports.list),
    getStatus: (): DisplayStatus => ({
      enabled,
      port: portName,
      is_open: held !== undefined,
      last_shown: lastShown,
      ...driver,
    }),
  };
}
