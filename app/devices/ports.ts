/** Ports that stay open for hours. The drivers get all this as an argument, so that tests can hand in their own. */
import { readdir } from 'node:fs/promises';
import { errorText } from '../records/result.ts';
import type { PortEntry } from './records.ts';
import { closePort, loadSerial, openPort, portsFolder, serialPort, writePort } from './serial.ts';

const OPEN_MS = 5000;
const WRITE_MS = 2000;
const LOOK_EVERY_MS = 1000;

interface Listener {
  data?(chunk: Buffer): void;
  /** The cable was pulled. Never after `close`. */
  lost?(): void;
}

export interface Line {
  write(bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
}

export interface Ports {
  /** Answers why the serial module can't be loaded, or null. */
  load(): Promise<string | null>;
  /** Empty when the system can't tell. */
  list(): Promise<PortEntry[]>;
  /** Throws the system's own message. */
  open(path: string, baud: number, listener?: Listener): Promise<Line>;
}

export const systemPorts: Ports = {
  load: async () => (await loadSerial()).error ?? null,
  list,
  open,
};

async function list(): Promise<PortEntry[]> {
  const { Port } = await loadSerial();
  if (!Port) return [];
  try {
    const folder = portsFolder();
    const found: Partial<Record<keyof PortEntry, string | undefined>>[] = folder
      ? (await readdir(folder)).map((path) => ({ path }))
      : await Port.list();
    return found.map((port) => ({
      path: port.path ?? '',
      manufacturer: port.manufacturer ?? '',
      friendlyName: port.friendlyName ?? '',
      pnpId: port.pnpId ?? '',
      vendorId: port.vendorId ?? '',
      productId: port.productId ?? '',
      serialNumber: port.serialNumber ?? '',
    }));
  } catch (error) {
    console.warn('[serial] список портов не получен:', errorText(error));
    return [];
  }
}

async function open(path: string, baud: number, { data, lost }: Listener = {}): Promise<Line> {
  const { Port, error } = await loadSerial();
  if (!Port) throw new Error(error);
  const port = serialPort(Port, path, baud);
  await openPort(port, OPEN_MS);

  let isHeld = true;
  // Pulled in the middle of a read, a port of Linux gives empty reads without end and never closes.
  const look = () => port.drain((gone) => gone && void closePort(port));
  const watch = process.platform === 'linux' ? setInterval(look, LOOK_EVERY_MS).unref() : undefined;
  // Only a port that is being read notices that its cable is gone, so even a mute device is listened to.
  port.on('data', (chunk: Buffer) => isHeld && data?.(chunk));
  port.once('close', () => {
    clearInterval(watch);
    if (isHeld) lost?.();
    isHeld = false;
  });
  return {
    write: (bytes) => writePort(port, bytes, WRITE_MS),
    close() {
      isHeld = false;
      clearInterval(watch);
      return closePort(port);
    },
  };
}
