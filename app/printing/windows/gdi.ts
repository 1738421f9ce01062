/**
 * Prints a picture through the printer's driver on Windows. Each call blocks its thread until the driver
 * returns, however long that takes.
 */
import koffi from 'koffi';
import { dotsToMillimetres, inkColumns, type Picture } from '../picture.ts';
import type { PictureJob } from '../print-system.ts';
import type { Printer } from '../records.ts';
import { placeOnTape } from './placement.ts';
import {
  CONNECTED_PRINTERS,
  defaultPrinter,
  type Handle,
  LOCAL_PRINTERS,
  lastWindowsError,
  printerNames,
  winspool,
  withPrinter,
} from './winspool.ts';

const gdi32 = koffi.load('gdi32.dll');
const DOCINFO = koffi.struct({
  size: 'int',
  title: 'str16',
  file: 'str16',
  datatype: 'str16',
  flags: 'uint32',
});
const documentProperties = winspool.func(
  'int __stdcall DocumentPropertiesW(void *window, void *printer, str16 name, void *output, void *input, uint32 mode)',
);
const createDC = gdi32.func(
  'void * __stdcall CreateDCW(str16 driver, str16 name, void *port, void *devmode)',
);
const deleteDC = gdi32.func('int __stdcall DeleteDC(void *dc)');
const getDeviceCaps = gdi32.func('int __stdcall GetDeviceCaps(void *dc, int what)');
const startDoc = gdi32.func('__stdcall', 'StartDocW', 'int', ['void *', koffi.pointer(DOCINFO)]);
const startPage = gdi32.func('int __stdcall StartPage(void *dc)');
const endPage = gdi32.func('int __stdcall EndPage(void *dc)');
const endDoc = gdi32.func('int __stdcall EndDoc(void *dc)');
const abortDoc = gdi32.func('int __stdcall AbortDoc(void *dc)');
const stretchBits = gdi32.func(
  'int __stdcall StretchDIBits(void *dc, int x, int y, int width, int height, int fromX, int fromY, int fromWidth, int fromHeight, void *bits, void *info, uint32 usage, uint32 operation)',
);

const DeviceCap = { width: 8, height: 10, dpiAcross: 88, dpiDown: 90, paperHeight: 111, offset: 112 };
/** Byte offsets of the fields in the Windows structure DEVMODEW. */
const DevmodeOffset = { fields: 72, orientation: 76, paper: 78, length: 80, width: 82, copies: 86 };
const DevmodeField = { orientation: 1, paper: 2, length: 4, width: 8, copies: 0x100, form: 0x10000 };
const [READ_MODE, TAKE_MODE] = [2, 8];
const [PORTRAIT, LONGEST_PAPER] = [1, 32760];
/**
 * Some drivers accept a size of our own only for the paper number 256 ("user's
 * paper"), others only without a number.
 */
const CUSTOM_PAPERS = [256, 0] as const;
const COPY_PIXELS = 0xcc0020;

export function listPrinters(): Printer[] {
  const defaultName = defaultPrinter();
  // The print helper reads the state of the printers. Here it would take too long, because Windows waits for
  // every computer that shares a printer.
  return printerNames(LOCAL_PRINTERS | CONNECTED_PRINTERS).map((name) => ({
    name,
    displayName: name,
    isDefault: name === defaultName,
    status: 0,
  }));
}

function queueOrDefault(printer: string): string {
  const name = printer || defaultPrinter();
  if (!name) throw new Error('Принтер не выбран, и принтера по умолчанию нет');
  return name;
}

function withDeviceContext<Result>(name: string, mode: Buffer | null, use: (dc: Handle) => Result): Result {
  const dc = createDC('WINSPOOL', name, null, mode);
  if (!dc) throw lastWindowsError('OPEN_FAILED');
  try {
    return use(dc);
  } finally {
    deleteDC(dc);
  }
}

export function resolution(printer: string): number {
  const name = queueOrDefault(printer);
  return withPrinter(name, () =>
    withDeviceContext(name, null, (dc) => getDeviceCaps(dc, DeviceCap.dpiAcross)),
  );
}

/**
 * The driver's settings for a paper of this size in millimetres, or null if the
 * driver does not give its settings.
 */
function settingsForPaper(name: string, paper: number, wide: number, long: number): Buffer | null {
  return withPrinter(name, (printer) => {
    const mode = Buffer.alloc(Math.max(0, documentProperties(null, printer, name, null, null, 0)));
    if (!mode.length || documentProperties(null, printer, name, mode, null, READ_MODE) < 0) return null;
    const others = mode.readInt32LE(DevmodeOffset.fields) & ~(DevmodeField.form | DevmodeField.paper);
    const ours =
      DevmodeField.orientation |
      DevmodeField.length |
      DevmodeField.width |
      DevmodeField.copies |
      (paper && DevmodeField.paper);
    mode.writeInt32LE(others | ours, DevmodeOffset.fields);
    mode.writeInt16LE(PORTRAIT, DevmodeOffset.orientation);
    mode.writeInt16LE(paper, DevmodeOffset.paper);
    mode.writeInt16LE(Math.round(wide * 10), DevmodeOffset.width);
    mode.writeInt16LE(Math.min(LONGEST_PAPER, Math.ceil(long * 10)), DevmodeOffset.length);
    // Many receipt drivers ignore the number of copies. So the driver gets 1, and
    // the till draws each copy itself.
    mode.writeInt16LE(1, DevmodeOffset.copies);
    const checked = Buffer.alloc(mode.length);
    return documentProperties(null, printer, name, checked, mode, READ_MODE | TAKE_MODE) < 0 ? mode : checked;
  });
}

/**
 * The driver's settings for one page that holds the whole picture. A driver does not say that it refuses a
 * size, so the resulting page is measured.
 */
function settingsForPicture(name: string, { width, height, dpi }: Picture): Buffer | null {
  // Add one millimetre. Otherwise the driver's rounding may put the last row on a second page, after a cut.
  const [wide, long] = [dotsToMillimetres(width, dpi), dotsToMillimetres(height, dpi) + 1];
  for (const paper of CUSTOM_PAPERS) {
    const mode = settingsForPaper(name, paper, wide, long);
    const [whole = 0, reached = 0] = withDeviceContext(name, mode, (dc) =>
      [DeviceCap.paperHeight, DeviceCap.height].map((what) =>
        dotsToMillimetres(getDeviceCaps(dc, what), getDeviceCaps(dc, DeviceCap.dpiDown)),
      ),
    );
    if (Math.abs(whole - long) < 2) return settingsForPaper(name, paper, wide, 2 * long - reached);
  }
  return settingsForPaper(name, CUSTOM_PAPERS[0], wide, long);
}

/**
 * Converts some rows to a Windows bitmap. The bottom row comes first, each row is filled up to a multiple of
 * four bytes, and the palette is white and black.
 */
function toGdiBitmap({ width, rows }: Picture, top: number, height: number) {
  const stride = Math.ceil(width / 32) * 4;
  const bits = Buffer.alloc(stride * height);
  for (let row = 0; row < height; row++) {
    const start = ((top + row) * width) / 8;
    bits.set(rows.subarray(start, start + width / 8), (height - 1 - row) * stride);
  }
  const info = Buffer.alloc(48);
  info.writeInt32LE(40, 0);
  info.writeInt32LE(width, 4);
  info.writeInt32LE(height, 8);
  info.writeInt16LE(1, 12);
  info.writeInt16LE(1, 14);
  info.writeUInt32LE(0xffffff, 40);
  return [bits, info];
}

/** If the driver refused the paper's length, the picture is split into pages of the driver's own length. */
function drawPages(dc: Handle, picture: Picture): void {
  const [across, down] = [DeviceCap.dpiAcross, DeviceCap.dpiDown].map((what) => {
    const factor = getDeviceCaps(dc, what) / picture.dpi;
    // Drivers report 203 dots per inch for 203.2. The picture is not scaled then, because each of its
    // dots must stay one dot on paper.
    return Math.abs(factor - 1) < 0.01 ? 1 : factor;
  }) as [number, number];
  const { from, to } = inkColumns(picture);
  const printHead = {
    offset: getDeviceCaps(dc, DeviceCap.offset),
    width: getDeviceCaps(dc, DeviceCap.width),
  };
  const { left, scale } = placeOnTape({ from: from * across, to: to * across }, printHead);
  const rowsPerPage = Math.max(1, Math.floor(getDeviceCaps(dc, DeviceCap.height) / (down * scale)));

  for (let top = 0; top < picture.height; top += rowsPerPage) {
    const rows = Math.min(rowsPerPage, picture.height - top);
    const size = [picture.width * across, rows * down].map((dots) => Math.round(dots * scale));
    const source = [0, 0, picture.width, rows, ...toGdiBitmap(picture, top, rows)];
    const drawn = startPage(dc) > 0 && stretchBits(dc, left, 0, ...size, ...source, 0, COPY_PIXELS) > 0;
    if (!drawn || endPage(dc) <= 0) throw lastWindowsError('WRITE_FAILED');
  }
}

/**
 * `isWanted` is checked again just before the job is finished. If the cashier was told that printing failed,
 * the receipt must not be printed later.
 */
export function printPicture({ printer, title, copies, picture }: PictureJob, isWanted = () => true): void {
  const name = queueOrDefault(printer);
  withDeviceContext(name, settingsForPicture(name, picture), (dc) => {
    const documentInfo = { size: koffi.sizeof(DOCINFO), title, file: null, datatype: null, flags: 0 };
    if (startDoc(dc, documentInfo) <= 0) throw lastWindowsError('START_FAILED');
    try {
      for (let copy = 0; copy < copies && isWanted(); copy++) drawPages(dc, picture);
      if (!isWanted()) throw new Error('Печать отменена');
      if (endDoc(dc) <= 0) throw lastWindowsError('WRITE_FAILED');
    } catch (error) {
      abortDoc(dc);
      throw error;
    }
  });
}
