import { loadSerial } from '../../devices/serial.ts';
import { inTurn } from '../../in-turn.ts';
import { pause } from '../../pause.ts';
import { errorText } from '../../records/result.ts';
import type { RawPrintStatus, RawSendResult, TransportOptions } from './records.ts';
import {
  type Delivery,
  onTheWireMs,
  type QueueHelper,
  toFile,
  toNetwork,
  toQueue,
  toSerial,
} from './ways.ts';

const JOB_TIMEOUT_MS = 25_000;
/**
 * Opening a port clears what its adapter still holds of the job before. It is assumed to hold no more than this; none
 * was measured.
 */
const ADAPTER_BYTES = 640;

export type RawPrint = ReturnType<typeof createRawPrint>;

export function _escposTransport(given: Partial<TransportOptions> = {}): TransportOptions {
  return {
    transport: String(given.transport || 'spooler'),
    printerName: String(given.printerName || ''),
    host: String(given.host || ''),
    port: Number(given.port) || 9100,
    path: String(given.path || ''),
    baudRate: Number(given.baudRate) || 9600,
  };
}

/** Finished bytes to the printer, past its driver. `folder` is the only place that the way "file" writes to. */
export function createRawPrint(helper: QueueHelper, folder: string, limitMs = JOB_TIMEOUT_MS) {
  let lastError: string | null = null;
  let lastOkAt: string | null = null;
  const ports = new Map<string, ReturnType<typeof inTurn>>();

  /** The port is open as long as the paper before is being printed, and can be open only once. */
  function toPort(bytes: Uint8Array, way: TransportOptions): Promise<Delivery> {
    const name = way.path.toUpperCase();
    const jobs = ports.get(name) ?? inTurn();
    ports.set(name, jobs);
    const delivery = jobs(() => toSerial(bytes, way, limitMs));
    void jobs(async () => {
      const end = await delivery;
      // After a wrong speed that no port takes, such as 1, the right one would wait for hours.
      if ('job' in end || end.written) await pause(onTheWireMs(ADAPTER_BYTES, way.baudRate));
    });
    return delivery;
  }

  async function deliver(bytes: Uint8Array, way: TransportOptions): Promise<Delivery> {
    if (way.transport === 'spooler') return toQueue(helper, bytes, way.printerName, limitMs);
    if (way.transport === 'tcp') return toNetwork(bytes, way, limitMs);
    if (way.transport === 'serial') return toPort(bytes, way);
    if (way.transport === 'file') return toFile(bytes, way.path, folder);
    return { error: `Неизвестный транспорт: ${way.transport}` };
  }

  return {
    /** Never rejects. */
    async send(bytes: Uint8Array, options?: Partial<TransportOptions>): Promise<RawSendResult> {
      const way = _escposTransport(options);
      const about = { transport: way.transport, bytes: bytes.length };
      const delivery = await deliver(bytes, way).catch((error): Delivery => ({ error: errorText(error) }));
      if ('job' in delivery) {
        lastOkAt = new Date().toISOString();
        return { success: true, ...about, job: delivery.job };
      }
      lastError = delivery.error;
      return { success: false, error: delivery.error, ...about, ...(delivery.written && { written: true }) };
    },

    async getStatus(): Promise<RawPrintStatus> {
      const serialportAvailable = Boolean((await loadSerial()).Port);
      const { running: _running, ...ofHelper } = helper.getStatus();
      const last = { lastError: lastError ?? ofHelper.lastError, lastOkAt };
      return { platform: process.platform, ...ofHelper, ...last, serialportAvailable };
    },
  };
}
