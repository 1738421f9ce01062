/**
 * Lists the devices that Windows uses as keyboards. A scanner in this list is plugged in, but its keys may
 * still not reach the till.
 */
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import type { InputDevice, InputDeviceList } from './records.ts';

const QUERY_TIMEOUT_MS = 10_000;

const SCANNER_VENDORS: Record<string, string> = {
  '05F9': 'Datalogic / PSC',
  '05E0': 'Symbol / Zebra',
  '0C2E': 'Honeywell / Metrologic',
  '0536': 'Honeywell (Hand Held Products)',
  '1EAB': 'Newland',
  '1A86': 'CH340 (частый мост в недорогих сканерах)',
};

/**
 * A PowerShell script that lists the keyboards. It finds them by the GUID of their class, which old versions
 * of Windows know, too. Without UTF-8, the console's encoding would damage the names.
 */
const KEYBOARDS_QUERY = `[Console]::OutputEncoding = [Text.Encoding]::UTF8
Get-WmiObject Win32_PnPEntity -Filter "ClassGuid='{4d36e96b-e325-11ce-bfc1-08002be10318}'" |
  Select-Object Name, DeviceID, Status | ConvertTo-Csv -NoTypeInformation`;

export async function listInputDevices(): Promise<InputDeviceList> {
  if (process.platform !== 'win32') return { ok: false, error: 'Список устройств доступен только в Windows' };
  const shell = join(
    process.env.SystemRoot ?? 'C:\\Windows',
    'System32/WindowsPowerShell/v1.0/powershell.exe',
  );
  const query = Buffer.from(KEYBOARDS_QUERY, 'utf16le').toString('base64');
  const child = spawn(shell, ['-NoProfile', '-NonInteractive', '-EncodedCommand', query], {
    windowsHide: true,
    stdio: ['ignore', 'pipe', 'ignore'],
    timeout: QUERY_TIMEOUT_MS,
  });
  let output = '';
  child.stdout.setEncoding('utf8').on('data', (text) => {
    output += text;
  });
  return new Promise((resolve) => {
    child.on('error', ({ message }) => resolve({ ok: false, error: `PowerShell не запустился: ${message}` }));
    child.on('close', () => resolve({ ok: true, devices: parseDevicesCsv(output) }));
  });
}

export function parseDevicesCsv(csv: string): InputDevice[] {
  return csv.split(/\r?\n/).flatMap((line) => {
    const cells = [...line.matchAll(/"((?:[^"]|"")*)"/g)].map(([, cell]) => cell!.replaceAll('""', '"'));
    const [name = '', device_id, status = ''] = cells;
    if (device_id === undefined || name === 'Name') return [];
    const ids = /VID_([\dA-Fa-f]{4})&PID_([\dA-Fa-f]{4})/.exec(device_id);
    const [vid = '', pid = ''] = ids?.slice(1).map((id) => id.toUpperCase()) ?? [];
    const usb = vid !== '' && /^(HID|USB)\\/i.test(device_id);
    return [{ name, device_id, status, vid, pid, vendor: SCANNER_VENDORS[vid] ?? '', usb }];
  });
}
