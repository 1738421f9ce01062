/**
 * The four ways to send bytes to a printer: print queue, network, serial port and file. Each job opens its
 * own connection and closes it. Failures are returned, not thrown.
 */
import { mkdir, open } from 'node:fs/promises';
import { connect } from 'node:net';
import { join } from 'node:path';
import {
  closePort,
  createSerialPort,
  loadSerial,
  openPort,
  type SerialPort,
  writePort,
} from '../../devices/serial.ts';
import { errorText } from '../../records/result.ts';
import type { PrintHelper } from '../print-helper.ts';
import { mayHavePrinted } from './may-have-printed.ts';
import type { TransportOptions } from './records.ts';

export type DeliveryResult = { job: number } | { error: string; written?: boolean };

export type QueueHelper = Pick<PrintHelper, 'available' | 'getStatus' | 'send'>;

const DELIVERED = { job: 0 };

export async function sendToQueue(
  helper: QueueHelper,
  bytes: Uint8Array,
  queue: string,
  limitMs: number,
): Promise<DeliveryResult> {
  if (!helper.available()) {
    if (process.platform !== 'win32')
      return { error: 'Печать через очередь Windows доступна только на Windows' };
    const path = helper.getStatus().helper;
    return { error: `ERR:HELPER_START Помощник печати ${path ? `не найден: ${path}` : 'не подключён'}` };
  }
  if (!queue) return { error: 'Не выбран принтер: имя очереди Windows пустое' };
  const sent = await helper.send(queue, bytes, limitMs);
  return sent.success ? { job: sent.job } : { error: sent.error, written: mayHavePrinted(sent.error) };
}

/**
 * A network printer closes the connection when it has received the whole job.
 * Only then the job counts as sent.
 */
export function sendToNetwork(bytes: Uint8Array, { host, port }: TransportOptions, idleMs: number) {
  return new Promise<DeliveryResult>((resolve) => {
    if (!host) return resolve({ error: 'Не задан адрес сетевого принтера' });
    const socket = connect({ host, port, timeout: idleMs, noDelay: true });
    let written = false;
    let answerTimer: NodeJS.Timeout | undefined;

    function finishConnection(error?: string): void {
      clearTimeout(answerTimer);
      socket.destroy();
      resolve(error ? { error, written } : DELIVERED);
    }
    const failAsSilent = () => finishConnection(`Сетевой принтер ${host}:${port} не отвечает`);

    socket.on('connect', () => {
      written = bytes.length > 0;
      socket.end(bytes);
    });
    // Some printers send their status again and again, so the connection never becomes idle and `timeout`
    // never comes. This timer ends the job anyway.
    socket.on('finish', () => {
      answerTimer = setTimeout(failAsSilent, idleMs);
    });
    socket.on('timeout', failAsSilent);
    // If the printer's name has several addresses, the error has no message of its own, only a code.
    socket.on('error', (error: NodeJS.ErrnoException) =>
      finishConnection(`Сеть: ${error.message || error.code}`),
    );
    socket.on('close', () => finishConnection());
    // Read what the printer sends, and ignore it. Otherwise Node.js never reports the end of the connection.
    socket.resume();
  });
}

/**
 * How long a serial port needs for these bytes. Each byte takes ten bits, because
 * it has a start and a stop bit.
 */
export const transmissionMs = (bytes: number, baudRate: number) => (bytes * 10 * 1000) / baudRate;

export async function sendToSerialPort(
  bytes: Uint8Array,
  { path, baudRate }: TransportOptions,
  limitMs: number,
): Promise<DeliveryResult> {
  const { Port, error } = await loadSerial();
  if (!Port) return { error: `Модуль serialport недоступен: ${error}` };
  if (!path) return { error: 'Не задан COM-порт' };
  let port: SerialPort;
  try {
    port = createSerialPort(Port, path, baudRate);
  } catch (error) {
    return { error: `COM-порт: ${errorText(error)}` };
  }
  let written = false;
  try {
    await openPort(port, limitMs);
    written = bytes.length > 0;
    // On a slow port, a picture takes minutes. So the time limit grows with the number of bytes.
    await writePort(port, bytes, limitMs + 2 * transmissionMs(bytes.length, baudRate));
    return DELIVERED;
  } catch (error) {
    return { error: `COM-порт ${path}: ${errorText(error)}`, written };
  } finally {
    await closePort(port);
  }
}

/**
 * Takes only the file name from the path that a page sends. Characters and names by which Windows would open
 * a device, or a hidden part of another file, are changed.
 */
function safeFileName(path: string): string {
  const name = path
    .split(/[\\/]/)
    .at(-1)!
    .replace(/[^\p{L}\d._-]/gu, '_');
  return /^(\.*$|(con|prn|aux|nul|com\d|lpt\d)(\.|$))/i.test(name) ? `_${name}` : name;
}

export async function writeToFile(bytes: Uint8Array, path: string, folder: string): Promise<DeliveryResult> {
  if (!path) return { error: 'Не задан путь файла' };
  let written = false;
  try {
    await mkdir(folder, { recursive: true });
    const file = await open(join(folder, safeFileName(path)), 'w');
    written = bytes.length > 0;
    await file.writeFile(bytes).finally(() => file.close());
    return DELIVERED;
  } catch (error) {
    return { error: errorText(error), written };
  }
}
