/**
 * Reads the Windows registry under HKEY_LOCAL_MACHINE. A key or value that this user
 * may not read counts as missing.
 */
import koffi from 'koffi';

const advapi32 = koffi.load('advapi32.dll');
const openKey = advapi32.func(
  'int __stdcall RegOpenKeyExW(intptr root, str16 path, uint32 options, uint32 access, _Out_ intptr *key)',
);
const closeKey = advapi32.func('int __stdcall RegCloseKey(intptr key)');
const enumKey = advapi32.func('int __stdcall RegEnumKeyW(intptr key, uint32 at, void *name, uint32 size)');
const getValue = advapi32.func(
  'int __stdcall RegGetValueW(intptr root, str16 path, str16 name, uint32 types, void *type, void *data, _Inout_ uint32 *size)',
);

const LOCAL_MACHINE = 0x80000002 | 0;
const READ_ACCESS = 0x20019;
const [TEXT, NUMBER] = [0x2, 0x10];

const decodeText = (data: Buffer) => data.toString('utf16le').split('\0')[0]!;

export function listSubkeys(path: string): string[] {
  const key = [0];
  if (openKey(LOCAL_MACHINE, path, 0, READ_ACCESS, key)) return [];
  const names: string[] = [];
  const name = Buffer.alloc(512);
  while (!enumKey(key[0], names.length, name, name.length / 2)) names.push(decodeText(name));
  closeKey(key[0]);
  return names;
}

function readValue(path: string, name: string, type: number): Buffer | null {
  const data = Buffer.alloc(2048);
  return getValue(LOCAL_MACHINE, path, name, type, null, data, [data.length]) ? null : data;
}

export const readText = (path: string, name: string) =>
  decodeText(readValue(path, name, TEXT) ?? Buffer.of());
export const readNumber = (path: string, name: string) =>
  readValue(path, name, NUMBER)?.readUInt32LE() ?? null;
