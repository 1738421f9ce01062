/**
 * Finds the printer ports to which a device is connected now. The Windows spooler does not know that,
 * because it keeps every port for ever.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import koffi from 'koffi';
import { parseDeviceId } from '../helper/spooler.ts';
import type { PrinterCensus, UsbPort } from '../records.ts';
import { listSubkeys, readNumber, readText } from './registry.ts';
import { kernel32 } from './winspool.ts';

const SYSTEM_KEY = 'SYSTEM\\CurrentControlSet';
export const USB_PRINTERS_KEY = `${SYSTEM_KEY}\\Control\\DeviceClasses\\{28d78fad-5a12-11d1-ae5b-0000f803a8c2}`;

const locateDevice = koffi
  .load('cfgmgr32.dll')
  .func('uint32 __stdcall CM_Locate_DevNodeW(_Out_ uint32 *node, str16 id, uint32 flags)');
const createFile = kernel32.func(
  'intptr __stdcall CreateFileW(str16 path, uint32 access, uint32 share, void *security, uint32 how, uint32 flags, void *like)',
);
const deviceIoControl = kernel32.func(
  'int __stdcall DeviceIoControl(intptr device, uint32 code, void *input, uint32 inputSize, void *output, uint32 outputSize, void *returned, void *overlapped)',
);
const closeHandle = kernel32.func('int __stdcall CloseHandle(intptr handle)');

const GET_1284_ID = 0x220034;
const [SHARED, OPEN_EXISTING, NO_HANDLE] = [3, 3, -1];
const ASK_TIMEOUT_MS = 2000;

const isDevicePresent = (device: string) => locateDevice([0], device, 0) === 0;

/** Windows stores many names as "@file.inf,%key%;The name". Only the last part is the name. */
function deviceName(device: string): string {
  const key = `${SYSTEM_KEY}\\Enum\\${device}`;
  return (readText(key, 'FriendlyName') || readText(key, 'DeviceDesc')).replace(/^@.*;/, '');
}

/** Lists the connected printers of one bus, such as USB. The id of each device ends with its port. */
function printersOnBus(bus: string): PrinterCensus['lpt'] {
  return listSubkeys(`${SYSTEM_KEY}\\Enum\\${bus}`).flatMap((model) =>
    listSubkeys(`${SYSTEM_KEY}\\Enum\\${bus}\\${model}`).flatMap((instance) => {
      const device = `${bus}\\${model}\\${instance}`;
      const port = /(USB|LPT)\d+/i.exec(instance)?.[0];
      return port && isDevicePresent(device)
        ? [{ port: port.toUpperCase(), pnp: deviceName(device) || model }]
        : [];
    }),
  );
}

export const parallelPorts = () =>
  // Windows lists a device of its own for every parallel port, even without a printer. It is left out here.
  printersOnBus('LPTENUM').filter(({ pnp }) => !/logical interface|логический интерфейс|RawPort/i.test(pnp));

/**
 * Asks a printer for its device id. This runs in another thread and for a limited
 * time, because some printers never answer.
 */
async function askDeviceId(path: string): Promise<string> {
  const device = createFile(path, 0, SHARED, null, OPEN_EXISTING, 0, null);
  if (Number(device) === NO_HANDLE) return '';
  const id = Buffer.alloc(1024);
  const asked = promisify(deviceIoControl.async)(
    device,
    GET_1284_ID,
    null,
    0,
    id,
    id.length - 1,
    Buffer.alloc(4),
    null,
  );
  const answered = await Promise.race([asked.finally(() => closeHandle(device)), sleep(ASK_TIMEOUT_MS, 0)]);
  // The first two bytes are the length.
  return answered ? id.toString('latin1', 2).split('\0')[0]! : '';
}

export async function usbPorts(ask: boolean): Promise<UsbPort[]> {
  const printers = printersOnBus('USBPRINT');
  const ports: UsbPort[] = [];
  for (const link of listSubkeys(USB_PRINTERS_KEY)) {
    const key = `${USB_PRINTERS_KEY}\\${link}`;
    const hwid = readText(key, 'DeviceInstance');
    const number = readNumber(`${key}\\#\\Device Parameters`, 'Port Number');
    // Newer versions of Windows do not write "Linked". There, ask Windows whether the device is connected.
    const linked = readNumber(`${key}\\#\\Control`, 'Linked');
    if (number === null || !(linked ?? isDevicePresent(hwid))) continue;
    const base = readText(`${key}\\#\\Device Parameters`, 'Base Name') || 'USB';
    const port = base + String(number).padStart(3, '0');
    const pnp = printers.find((printer) => printer.port === port)?.pnp ?? deviceName(hwid);
    const id = ask ? await askDeviceId(link.replace('##?#', '\\\\?\\')) : '';
    ports.push({ port, hwid, pnp, ...parseDeviceId(id), asked: Number(ask) });
  }
  return ports;
}
