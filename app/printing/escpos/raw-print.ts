import { loadSerial } from '../../devices/serial.ts';
import { pause } from '../../pause.ts';
import { errorText } from '../../records/result.ts';
import { createTaskQueue } from '../../task-queue.ts';
import type { RawPrintStatus, RawSendResult, TransportOptions } from './records.ts';
import {
  type DeliveryResult,
  type QueueHelper,
  sendToNetwork,
  sendToQueue,
  sendToSerialPort,
  transmissionMs,
  writeToFile,
} from './transports.ts';

const JOB_TIMEOUT_MS = 25_000;
/**
 * The till assumes that a serial adapter holds up to this many bytes that it has not sent to
 * the printer yet; no adapter was measured. Opening the port for the next job deletes these
 * bytes, so the next job has to wait.
 */
const ADAPTER_BUFFER_BYTES = 640;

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

/** Sends finished bytes to the printer without its driver. The transport "file" writes only into `folder`. */
export function createRawPrint(helper: QueueHelper, folder: string, limitMs = JOB_TIMEOUT_MS) {
  let lastError: string | null = null;
  let lastOkAt: string | null = null;
  const ports = new Map<string, ReturnType<typeof createTaskQueue>>();

  /** A serial port can be open only once, and stays open while a paper is sent. So the next paper waits. */
  function sendToPortInTurn(bytes: Uint8Array, target: TransportOptions): Promise<DeliveryResult> {
    const name = target.path.toUpperCase();
    const jobs = ports.get(name) ?? createTaskQueue();
    ports.set(name, jobs);
    const delivery = jobs(() => sendToSerialPort(bytes, target, limitMs));
    void jobs(async () => {
      const result = await delivery;
      // If no byte was sent, don't wait. A wrong speed that no port accepts, such as 1,
      // would make this pause hours long.
      if ('job' in result || result.written)
        await pause(transmissionMs(ADAPTER_BUFFER_BYTES, target.baudRate));
    });
    return delivery;
  }

  async function deliverBytes(bytes: Uint8Array, target: TransportOptions): Promise<DeliveryResult> {
    if (target.transport === 'spooler') return sendToQueue(helper, bytes, target.printerName, limitMs);
    if (target.transport === 'tcp') return sendToNetwork(bytes, target, limitMs);
    if (target.transport === 'serial') return sendToPortInTurn(bytes, target);
    if (target.transport === 'file') return writeToFile(bytes, target.path, folder);
    return { error: `Неизвестный транспорт: ${target.transport}` };
  }

  return {
    /** Returns a failure, and never rejects. */
    async send(bytes: Uint8Array, options?: Partial<TransportOptions>): Promise<RawSendResult> {
      const target = _escposTransport(options);
      const jobFields = { transport: target.transport, bytes: bytes.length };
      const delivery = await deliverBytes(bytes, target).catch(
        (error): DeliveryResult => ({ error: errorText(error) }),
      );
      if ('job' in delivery) {
        lastOkAt = new Date().toISOString();
        return { success: true, ...jobFields, job: delivery.job };
      }
      lastError = delivery.error;
      return {
        success: false,
        error: delivery.error,
        ...jobFields,
        ...(delivery.written && { written: true }),
      };
    },

    async getStatus(): Promise<RawPrintStatus> {
      const serialportAvailable = Boolean((await loadSerial()).Port);
      const { running: _running, ...helperStatus } = helper.getStatus();
      const last = { lastError: lastError ?? helperStatus.lastError, lastOkAt };
      return { platform: process.platform, ...helperStatus, ...last, serialportAvailable };
    },
  };
}
