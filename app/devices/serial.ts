/** The one way to a serial port. Most tills have none, so the native module is loaded only when it is asked for. */
import { basename, join } from 'node:path';
import type { SerialPort } from 'serialport';
import { errorText } from '../records/result.ts';

export type { SerialPort };

export type SerialModule =
  { Port: typeof SerialPort; error?: undefined } | { Port?: undefined; error: string };

let loadingModule: Promise<SerialModule> | undefined;

/** Tried once: a module that is missing now will be missing until the program is installed again. */
export function loadSerial(): Promise<SerialModule> {
  loadingModule ??= import('serialport').then(
    (module) => ({ Port: module.SerialPort }),
    (error) => ({ error: errorText(error) }),
  );
  return loadingModule;
}

/** A folder whose entries are this machine's ports, in place of the system's own: it lists no pseudo-terminals. */
export const portsFolder = () => process.env.TORVEL_PORTS;

function resolvePortPath(path: string): string {
  const folder = portsFolder();
  return folder && path && path === basename(path) ? join(folder, path) : path;
}

/** Eight data bits, no parity, one stop bit, no flow control. Not open yet; throws for a bad path or speed. */
export function createSerialPort(Port: typeof SerialPort, path: string, baudRate: number): SerialPort {
  const port = new Port({ path: resolvePortPath(path), baudRate, autoOpen: false });
  // Every call has its own answer; an event that nobody hears would end the program.
  return port.on('error', () => {});
}

const callAsPromise = (call: (done: (error?: Error | null) => void) => void) =>
  new Promise<void>((resolve, reject) => call((error) => (error ? reject(error) : resolve())));

/** A port that opens after the limit is closed again: nobody would, and it can be open only once. */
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

/** Ends when the bytes are on the wire. The write to a port that was pulled may never be answered by itself. */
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

/** Never fails, and waits only for a moment. */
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
