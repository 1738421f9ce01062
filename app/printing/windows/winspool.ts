/**
 * The functions of the Windows print spooler that are used both by the print helper
 * and for printing through drivers.
 */
import koffi from 'koffi';
import { SpoolerError } from '../helper/spooler.ts';

export const winspool = koffi.load('winspool.drv');
export const kernel32 = koffi.load('kernel32.dll');

const getLastError = kernel32.func('uint32 __stdcall GetLastError()');
const formatMessage = kernel32.func(
  'uint32 __stdcall FormatMessageW(uint32 flags, void *from, uint32 id, uint32 language, void *text, uint32 size, void *args)',
);
const openPrinter = winspool.func(
  'int __stdcall OpenPrinterW(str16 name, _Out_ void **printer, void *access)',
);
const closePrinter = winspool.func('int __stdcall ClosePrinter(void *printer)');
const getDefaultPrinter = winspool.func('int __stdcall GetDefaultPrinterW(void *name, _Inout_ uint32 *size)');
const enumPrinters = winspool.func(
  'int __stdcall EnumPrintersW(uint32 flags, void *server, uint32 level, void *list, uint32 size, _Out_ uint32 *needed, _Out_ uint32 *count)',
);

export type Struct = ReturnType<typeof koffi.struct>;
export type Handle = unknown;

const INSUFFICIENT_BUFFER = 122;
const SYSTEM_TEXT = 0x1200;
export const [LOCAL_PRINTERS, CONNECTED_PRINTERS] = [2, 4];

/** Makes an error from the Windows call that has just failed, with the message of Windows. */
export function lastWindowsError(code: string, number: number = getLastError()): SpoolerError {
  const text = Buffer.alloc(1024);
  const length = formatMessage(SYSTEM_TEXT, null, number, 0, text, text.length / 2, null);
  return new SpoolerError(code, text.toString('utf16le', 0, length * 2).trim() || `Ошибка ${number}`, number);
}

/**
 * Repeats the call with a larger buffer until the whole list fits. A new job can come between
 * asking for the size and reading.
 */
export function readRecords<Row>(
  code: string,
  type: Struct,
  call: (list: Buffer, size: number, needed: number[], count: number[]) => number,
): Row[] {
  const [needed, count] = [[4096], [1]];
  for (;;) {
    const list = Buffer.alloc(needed[0]!);
    if (call(list, list.length, needed, count)) {
      return Array.from({ length: count[0]! }, (_, at) => koffi.decode(list, at * koffi.sizeof(type), type));
    }
    const error = getLastError();
    if (error !== INSUFFICIENT_BUFFER || needed[0]! <= list.length) throw lastWindowsError(code, error);
  }
}

export const readPrinters = <Row>(flags: number, level: number, type: Struct) =>
  readRecords<Row>('LIST_FAILED', type, (...list) => enumPrinters(flags, null, level, ...list));

const PRINTER_INFO_4 = koffi.struct({ name: 'str16', server: 'str16', attributes: 'uint32' });

/** Reads the names from the registry only, so it does not wait for other computers. */
export const printerNames = (flags: number) =>
  readPrinters<{ name: string }>(flags, 4, PRINTER_INFO_4).map(({ name }) => name);

export function defaultPrinter(): string {
  const name = Buffer.alloc(2048);
  const size = [name.length / 2];
  return getDefaultPrinter(name, size) ? name.toString('utf16le').split('\0')[0]! : '';
}

export function openQueue(name: string): { printer: Handle; close(): void } {
  const printer: Handle[] = [null];
  if (!openPrinter(name, printer, null)) throw lastWindowsError('OPEN_FAILED');
  return { printer: printer[0], close: () => void closePrinter(printer[0]) };
}

export function withPrinter<Result>(name: string, use: (printer: Handle) => Result): Result {
  const { printer, close } = openQueue(name);
  try {
    return use(printer);
  } finally {
    close();
  }
}
