/** Serial ports that stay open for hours. The drivers get `Ports` as an argument, so tests can replace it. */
import { readdir } from 'node:fs/promises';
import { errorText } from '../records/result.ts';
import type { PortEntry } from './records.ts';
import { closePort, createSerialPort, loadSerial, openPort, portsFolder, writePort } from './serial.ts';

const OPEN_MS = 5000;
const WRITE_MS = 2000;
const CABLE_CHECK_MS = 1000;

interface PortListener {
  data?(chunk: Buffer): void;
  /** The port was lost, for example because the cable was pulled out. Never called after `close`. */
  lost?(): void;
}

export interface OpenPort {
  write(bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
}

export interface Ports {
  /** Returns why the serial module can't be loaded, or null. */
  load(): Promise<string | null>;
  /** Returns an empty list if the system can't list its ports. */
  list(): Promise<PortEntry[]>;
  /** Throws the system's error if the port can't be opened. */
  open(path: string, baud: number, listener?: PortListener): Promise<OpenPort>;
}

export const systemPorts: Ports = {
  load: async () => (await loadSerial()).error ?? null,
  list: listPorts,
  open: openWatchedPort,
};

async function listPorts(): Promise<PortEntry[]> {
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

async function openWatchedPort(
  path: string,
  baud: number,
  { data, lost }: PortListener = {},
): Promise<OpenPort> {
  const { Port, error } = await loadSerial();
  if (!Port) throw new Error(error);
  const port = createSerialPort(Port, path, baud);
  await openPort(port, OPEN_MS);

  let isInUse = true;
  // If the cable is pulled out during a read, Linux returns empty reads without end and never closes the
  // port. So check the port every second.
  const closePortIfUnplugged = () => port.drain((gone) => gone && void closePort(port));
  const cableTimer =
    process.platform === 'linux' ? setInterval(closePortIfUnplugged, CABLE_CHECK_MS).unref() : undefined;
  // Read even if the device never sends, because only a read notices that the cable is gone.
  port.on('data', (chunk: Buffer) => isInUse && data?.(chunk));
  port.once('close', () => {
    clearInterval(cableTimer);
    if (isInUse) lost?.();
    isInUse = false;
  });
  return {
    write: (bytes) => writePort(port, bytes, WRITE_MS),
    close() {
      isInUse = false;
      clearInterval(cableTimer);
      return closePort(port);
    },
  };
}
