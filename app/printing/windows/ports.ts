/** Which printer ports have a device on them now. The spooler doesn't know: it keeps a port for ever. */
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import koffi from 'koffi';
import { readDeviceId } from '../helper/spooler.ts';
import type { PrinterCensus, UsbPort } from '../records.ts';
import { readNumber, readText, subkeys } from './registry.ts';
import { kernel32 } from './winspool.ts';

const SYSTEM = 'SYSTEM\\CurrentControlSet';
export const USB_PRINTERS = `${SYSTEM}\\Control\\DeviceClasses\\{28d78fad-5a12-11d1-ae5b-0000f803a8c2}`;

const locateDevice = koffi
  .load('cfgmgr32.dll')
  .func('uint32 __stdcall CM_Locate_DevNodeW(_Out_ uint32 *node, str16 id, uint32 flags)');
const createFile = kernel32.func(
  'intptr __stdcall CreateFileW(str16 path, uint32 access, uint32 share, void *security, uint32 how, uint32 flags, void *like)',
);
const control = kernel32.func(
  'int __stdcall DeviceIoControl(intptr device, uint32 code, void *input, uint32 inputSize, void *output, uint32 outputSize, void *returned, void *overlapped)',
);
const closeHandle = kernel32.func('int __stdcall CloseHandle(intptr handle)');

const GET_1284_ID = 0x220034;
const [SHARED, OPEN_EXISTING, NO_HANDLE] = [3, 3, -1];
const ASK_MS = 2000;

const isPresent = (device: string) => locateDevice([0], device, 0) === 0;

/** Windows keeps many names as "@file.inf,%key%;The name". */
function nameOf(device: string): string {
  const key = `${SYSTEM}\\Enum\\${device}`;
  return (readText(key, 'FriendlyName') || readText(key, 'DeviceDesc')).replace(/^@.*;/, '');
}

/** The devices that Windows has set up behind the ports of one bus. The port ends each one's id. */
function printersOn(bus: string): PrinterCensus['lpt'] {
  return subkeys(`${SYSTEM}\\Enum\\${bus}`).flatMap((model) =>
    subkeys(`${SYSTEM}\\Enum\\${bus}\\${model}`).flatMap((instance) => {
      const device = `${bus}\\${model}\\${instance}`;
      const port = /(USB|LPT)\d+/i.exec(instance)?.[0];
      return port && isPresent(device) ? [{ port: port.toUpperCase(), pnp: nameOf(device) || model }] : [];
    }),
  );
}

export const parallelPorts = () =>
  // Windows puts a stand-in of its own behind every parallel port, with or without a printer.
  printersOn('LPTENUM').filter(({ pnp }) => !/logical interface|логический интерфейс|RawPort/i.test(pnp));

/** Off this thread and for a bounded time: some printers never answer. */
async function askDeviceId(path: string): Promise<string> {
  const device = createFile(path, 0, SHARED, null, OPEN_EXISTING, 0, null);
  if (Number(device) === NO_HANDLE) return '';
  const id = Buffer.alloc(1024);
  const asked = promisify(control.async)(
    device,
    GET_1284_ID,
    null,
    0,
    id,
    id.length - 1,
    Buffer.alloc(4),
    null,
  );
  const answered = await Promise.race([asked.finally(() => closeHandle(device)), sleep(ASK_MS, 0)]);
  // Two bytes of length come first.
  return answered ? id.toString('latin1', 2).split('\0')[0]! : '';
}

export async function usbPorts(ask: boolean): Promise<UsbPort[]> {
  const printers = printersOn('USBPRINT');
  const ports: UsbPort[] = [];
  for (const link of subkeys(USB_PRINTERS)) {
    const key = `${USB_PRINTERS}\\${link}`;
    const hwid = readText(key, 'DeviceInstance');
    const number = readNumber(`${key}\\#\\Device Parameters`, 'Port Number');
    // Newer versions of Windows have no "Linked".
    const linked = readNumber(`${key}\\#\\Control`, 'Linked');
    if (number === null || !(linked ?? isPresent(hwid))) continue;
    const base = readText(`${key}\\#\\Device Parameters`, 'Base Name') || 'USB';
    const port = base + String(number).padStart(3, '0');
    const pnp = printers.find((printer) => printer.port === port)?.pnp ?? nameOf(hwid);
    const id = ask ? await askDeviceId(link.replace('##?#', '\\\\?\\')) : '';
    ports.push({ port, hwid, pnp, ...readDeviceId(id), asked: Number(ask) });
  }
  return ports;
}
