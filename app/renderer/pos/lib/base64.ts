/** Bytes for one call of `String.fromCharCode`, because the number of arguments of a call is limited. */
const CHUNK_SIZE = 0x2000;

export function escposBytesToBase64(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; at += CHUNK_SIZE) {
    text += Reflect.apply(String.fromCharCode, null, bytes.subarray(at, at + CHUNK_SIZE));
  }
  return btoa(text);
}
