/** Adds a real print queue for tests. It uses Wine's PostScript driver and prints into a file. */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import koffi from 'koffi';
import { PRINTER_INFO_2 } from './spooler.ts';
import { lastWindowsError, winspool } from './winspool.ts';

/**
 * The tests run only under Wine. Real Windows does not have this driver, and a test must not change
 * the printers of a real computer.
 */
export const isWine = Boolean(process.env.WINECONFIGDIR);

/**
 * Describes a printer for paper that is 80 mm wide, of which the print head reaches 72 mm.
 * The paper can have any length.
 */
const PRINTER_DESCRIPTION = `*PPD-Adobe: "4.3"
*NickName: "Tape"
*LanguageLevel: "2"
*ColorDevice: False
*DefaultResolution: 180dpi
*OpenUI *PageSize: PickOne
*DefaultPageSize: Roll
*PageSize Roll/Roll: "<</PageSize[227 283]>>setpagedevice"
*CloseUI: *PageSize
*DefaultImageableArea: Roll
*ImageableArea Roll/Roll: "11.3 0 215.7 283"
*DefaultPaperDimension: Roll
*PaperDimension Roll/Roll: "227 283"
*DefaultFont: Courier
*Font Courier: Standard "(002.004S)" Standard ROM
`;

const DRIVER_INFO_2 = koffi.struct({
  version: 'uint32',
  name: 'str16',
  environment: 'str16',
  driver: 'str16',
  data: 'str16',
  config: 'str16',
});
const winspoolFunction = (
  name: string,
  result: string,
  parameters: (string | ReturnType<typeof koffi.pointer>)[],
) => winspool.func('__stdcall', name, result, parameters);
const addDriver = winspoolFunction('AddPrinterDriverExW', 'int', [
  'void *',
  'uint32',
  koffi.pointer(DRIVER_INFO_2),
  'uint32',
]);
const addPrinter = winspoolFunction('AddPrinterW', 'void *', [
  'void *',
  'uint32',
  koffi.pointer(PRINTER_INFO_2),
]);
const deletePrinter = winspoolFunction('DeletePrinter', 'int', ['void *']);
const closePrinter = winspoolFunction('ClosePrinter', 'int', ['void *']);
const setDefault = winspoolFunction('SetDefaultPrinterW', 'int', ['str16']);
const COPY_ALL_FROM_FOLDER = 0x14;

export function addTestQueue(name: string) {
  const folder = mkdtempSync(join(tmpdir(), 'till-queue-'));
  const [data, port] = [join(folder, 'tape.ppd'), join(folder, 'paper.prn')];
  writeFileSync(data, PRINTER_DESCRIPTION);
  const driver = {
    version: 3,
    name: 'Tape',
    environment: null,
    driver: 'wineps.drv',
    config: 'wineps.drv',
    data,
  };
  if (!addDriver(null, 2, driver, COPY_ALL_FROM_FOLDER)) throw lastWindowsError('NO_DRIVER');
  const printer = addPrinter(null, 2, { name, port, driver: 'Tape', processor: 'WinPrint', datatype: 'RAW' });
  if (!printer) throw lastWindowsError('NO_QUEUE');
  setDefault(name);
  return {
    name,
    port,
    /** What the last job sent to the printer. */
    output: () => readFileSync(port),
    remove(): void {
      deletePrinter(printer);
      closePrinter(printer);
      rmSync(folder, { recursive: true });
    },
  };
}
