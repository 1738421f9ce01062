import koffi from 'koffi';
import type { Protection } from './protection.ts';

/** CRYPTPROTECT_UI_FORBIDDEN: no dialog, because a till that starts by itself must not wait for an answer. */
const NO_DIALOGS = 0x1;

/**
 * Uses the data protection of Windows. Only the Windows account that runs the program can decrypt the text.
 */
export function windowsProtection(): Protection {
  const crypt32 = koffi.load('crypt32.dll');
  const kernel32 = koffi.load('kernel32.dll');
  const blob = koffi.struct({ size: 'uint32', data: 'uint8 *' });
  const parameters = [koffi.pointer(blob), 'void *', 'void *', 'void *', 'void *', 'uint32'];
  const outputBlob = koffi.out(koffi.pointer(blob));
  const protectData = crypt32.func('CryptProtectData', 'int', [...parameters, outputBlob]);
  const unprotectData = crypt32.func('CryptUnprotectData', 'int', [...parameters, outputBlob]);
  const localFree = kernel32.func('LocalFree', 'void *', ['void *']);

  function callDataProtection(run: typeof protectData, bytes: Buffer): Buffer {
    const result: { size: number; data: unknown } = { size: 0, data: null };
    const done = run({ size: bytes.length, data: bytes }, null, null, null, null, NO_DIALOGS, result);
    if (!done) throw new Error('The data protection of Windows refused the text');
    try {
      return Buffer.from(koffi.decode(result.data, 'uint8', result.size));
    } finally {
      localFree(result.data);
    }
  }

  return {
    conceal: (text) => callDataProtection(protectData, Buffer.from(text, 'utf8')).toString('base64'),
    reveal: (concealed) =>
      callDataProtection(unprotectData, Buffer.from(concealed, 'base64')).toString('utf8'),
  };
}
