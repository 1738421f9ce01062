/** As many arguments as a call surely takes. */
const PORTION = 0x2000;

export function escposBytesToBase64(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; at += PORTION) {
    text += Reflect.apply(String.fromCharCode, null, bytes.subarray(at, at + PORTION));
  }
  return btoa(text);
}
