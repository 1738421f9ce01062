/**
 * Listens to serial ports for some seconds: to check what one port receives, or to find the scanner's port.
 */
import { setTimeout } from 'node:timers/promises';
import type { OpenPort, Ports } from '../ports.ts';
import { isSamePort } from '../records.ts';
import {
  DEFAULT_BAUD,
  type FindOptions,
  KNOWN_BAUDS,
  type ScannerFindResult,
  type ScannerProbeResult,
} from './records.ts';
import { decodeScan } from './scan-splitter.ts';
import { describeOpenError, SETTINGS_CHANGED } from './texts.ts';

/** The speed is right if this share of the bytes is printable. At a wrong speed, most bytes are not. */
const READABLE_SHARE = 0.7;
const FIRST_SCAN_MS = 20_000;
const PER_BAUD_MS = 6000;
/** How long to wait for the rest of a code after its first byte. */
const REST_OF_CODE_MS = 250;

/** Ends early when `stop` is aborted. */
export const pause = (ms: number, stop: AbortSignal): Promise<void> =>
  setTimeout(ms, undefined, { signal: stop, ref: false }).catch(() => {});

function printableShare(bytes: Buffer): number {
  return bytes.filter((byte) => byte >= 0x20 && byte <= 0x7e).length / (bytes.length || 1);
}

export function probeResult(port: string, baud: number, chunks: Buffer[]): ScannerProbeResult {
  const bytes = Buffer.concat(chunks);
  const share = printableShare(bytes);
  const readable = share >= READABLE_SHARE;
  const unreadable = bytes.length
    ? 'Байты идут, но читаются как мусор: порт верный, а скорость (baud) — нет. Попробуйте другую скорость или «Найти сканер».'
    : 'Ничего не пришло. Либо сканер не в режиме COM-порта, либо это другой порт, либо он не отправляет по этому кабелю.';
  return {
    ok: true,
    port,
    baud,
    bytes: bytes.length,
    text: decodeScan(bytes).slice(0, 200),
    hex: Array.from(bytes.subarray(0, 64), (byte) => byte.toString(16).padStart(2, '0')).join(' '),
    printable: Math.round(share * 100),
    readable,
    verdict: readable ? 'Порт и скорость верные — код читается.' : unreadable,
  };
}

export async function probePort(
  ports: Ports,
  { port, baud, ms }: { port: string; baud: number; ms: number },
  stop: AbortSignal,
): Promise<ScannerProbeResult> {
  const chunks: Buffer[] = [];
  try {
    const line = await ports.open(port, baud, { data: (chunk) => chunks.push(chunk) });
    await pause(ms, stop);
    await line.close();
  } catch (error) {
    return { ok: false, error: describeOpenError(error, port) };
  }
  return probeResult(port, baud, chunks);
}

/**
 * Listens to several ports until one of them receives data. Returns this port as `winner`, with the data.
 * `openErrors` are the errors of ports that could not be opened.
 */
async function findSendingPort(
  ports: Ports,
  paths: string[],
  baud: number,
  waitMs: number,
  stop: AbortSignal,
) {
  const openPorts: OpenPort[] = [];
  const openErrors: string[] = [];
  const chunks: Buffer[] = [];
  const firstData = new AbortController();
  let winner = undefined as string | undefined;

  for (const path of paths) {
    if (stop.aborted) break;
    const handleData = (chunk: Buffer) => {
      winner ??= path;
      if (winner === path) chunks.push(chunk);
      firstData.abort();
    };
    try {
      openPorts.push(await ports.open(path, baud, { data: handleData }));
    } catch (error) {
      openErrors.push(describeOpenError(error, path));
    }
  }
  if (openPorts.length > 0) await pause(waitMs, AbortSignal.any([stop, firstData.signal]));
  if (winner) await pause(REST_OF_CODE_MS, stop);
  for (const line of openPorts) await line.close();

  const bytes = Buffer.concat(chunks);
  const isReadable = printableShare(bytes) >= READABLE_SHARE;
  return { winner, isReadable, sample: decodeScan(bytes).slice(0, 120), openErrors };
}

/**
 * Finds the scanner's port and speed. The cashier scans once for the port, and once for each further speed.
 */
export async function searchPorts(
  ports: Ports,
  { waitMs, perBaudMs, exclude = [] }: FindOptions,
  stop: AbortSignal,
): Promise<ScannerFindResult> {
  const allPaths = (await ports.list()).map(({ path }) => path);
  const tried = allPaths.filter((path) => !exclude.some((taken) => isSamePort(taken, path)));
  if (tried.length === 0) {
    const error = allPaths.length
      ? 'Все COM-порты в системе заняты другими устройствами (например, дисплеем покупателя).'
      : 'В системе нет ни одного COM-порта. Скорее всего, сканер работает как клавиатура (USB-HID) — переведите его в режим USB-VCP штрихкодом из инструкции к модели.';
    return { ok: false, ports_total: allPaths.length, error };
  }

  const first = await findSendingPort(ports, tried, DEFAULT_BAUD, waitMs || FIRST_SCAN_MS, stop);
  const port = first.winner;
  if (!port) {
    // The search leaves out the ports of other devices. If the scanner has swapped cables with such a device,
    // its port was not searched. So tell the cashier about these ports.
    const taken = allPaths.filter((path) => !tried.includes(path)).join(', ');
    const swapped = taken
      ? ` Порты других устройств не проверялись: ${taken}. Если кабели поменялись местами, выключите то устройство в его окне и повторите поиск.`
      : '';
    const error =
      first.openErrors.length === tried.length
        ? first.openErrors[0]!
        : `За время ожидания ни в один порт ничего не пришло. Проверьте, что сканер переведён в режим COM-порта и вы сканировали штрихкод.${swapped}`;
    return { ok: false, tried, error };
  }
  if (first.isReadable) return { ok: true, port, baud: DEFAULT_BAUD, sample: first.sample, tried };

  for (const baud of KNOWN_BAUDS.slice(1)) {
    if (stop.aborted) return SETTINGS_CHANGED;
    const { isReadable, sample } = await findSendingPort(ports, [port], baud, perBaudMs || PER_BAUD_MS, stop);
    if (isReadable) return { ok: true, port, baud, sample, retried_baud: true, tried };
  }
  const error = `Порт ${port} отвечает, но ни на одной скорости код не читается. Возможно, у сканера включён другой формат передачи (проверьте инструкцию: 8 бит, без чётности, 1 стоп-бит).`;
  return { ok: false, port, error };
}
