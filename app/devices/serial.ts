/**
 * All serial ports are opened here. Most tills have no serial device, so the native module is loaded only
 * when it is needed.
 */
import { basename, join } from 'node:path';
import type { SerialPort } from 'serialport';
import { errorText } from '../records/result.ts';

export type { SerialPort };

export type SerialModule =
  { Port: typeof SerialPort; error?: undefined } | { Port?: undefined; error: string };

let loadingModule: Promise<SerialModule> | undefined;

/** Tries only once: a missing module stays missing until the program is installed again. */
export function loadSerial(): Promise<SerialModule> {
  loadingModule ??= import('serialport').then(
    (module) => ({ Port: module.SerialPort }),
    (error) => ({ error: errorText(error) }),
  );
  return loadingModule;
}

/**
 * `TORVEL_PORTS` can name a folder whose entries are used as serial ports (`COM2`, `COM3` …) instead of the
 * computer's own. Practice devices need this, because the system does not list their pseudo-terminals.
 */
export const portsFolder = () => process.env.TORVEL_PORTS;

function resolvePortPath(path: string): string {
  const folder = portsFolder();
  return folder && path && path === basename(path) ? join(folder, path) : path;
}

/**
 * Creates a port with eight data bits, no parity, one stop bit and no flow control. The port is not open yet.
 * Throws if the path or the speed is wrong.
 */
export function createSerialPort(Port: typeof SerialPort, path: string, baudRate: number): SerialPort {
  const port = new Port({ path: resolvePortPath(path), baudRate, autoOpen: false });
  // Each call reports its own error. But without a listener, an `error` event would end the program.
  return port.on('error', () => {});
}

const callAsPromise = (call: (done: (error?: Error | null) => void) => void) =>
  new Promise<void>((resolve, reject) => call((error) => (error ? reject(error) : resolve())));

/** If the port opens only after the limit, closes it again. Otherwise it would stay open and in use. */
export function openPort(port: SerialPort, limitMs: number): Promise<void> {
  const opening = callAsPromise((done) => port.open(done));
  return withTimeout(limitMs, opening).catch((error) => {
    opening.then(
      () => closePort(port),
      () => {},
    );
    throw error;
  });
}

/**
 * Waits until the bytes are sent. If the cable is pulled out, the write itself may never end. So the closing
 * of the port ends it, too.
 */
export async function writePort(port: SerialPort, bytes: Uint8Array, limitMs: number): Promise<void> {
  if (!port.isOpen) throw new Error('порт закрыт');
  const closed = Promise.withResolvers<never>();
  const onClose = (error?: Error | null) => closed.reject(error ?? new Error('порт закрыт'));
  port.once('close', onClose);
  const sent = callAsPromise((done) => port.write(bytes, done)).then(() =>
    callAsPromise((done) => port.drain(done)),
  );
  try {
    await withTimeout(limitMs, Promise.race([sent, closed.promise]));
  } finally {
    port.off('close', onClose);
  }
}

const CLOSE_MS = 2000;

/** Never throws, and waits for two seconds at most. */
export async function closePort(port: SerialPort): Promise<void> {
  if (!port.isOpen) return;
  const closing = callAsPromise((done) => port.close(done));
  await withTimeout(CLOSE_MS, closing).catch(() => {});
}

function withTimeout(limitMs: number, work: Promise<void>): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(
      () => reject(new Error(`нет ответа за ${Math.round(limitMs / 1000)} с`)),
      limitMs,
    );
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
