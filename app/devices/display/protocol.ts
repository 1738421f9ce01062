/** One line of eight characters. The display never answers. */
export const DEFAULT_BAUD = 2400;
const WIDTH = 8;

export const CMD = {
  INIT: [0x1f, 0x23, 0x01],
  /** Code page 866. */
  CODE_TABLE_7: [0x1b, 0x74, 0x07],
  /** After it the display lights "0.00" by itself. */
  CLEAR: [0x0c],
  CLEAR_CURSOR: [0x18],
} as const;

/** Exactly eight characters; a long amount loses its decimals first. */
export function formatAmount(value: unknown): string {
  const amount = (number: number) => (Number.isFinite(number) ? number.toFixed(2) : '');
  const text = typeof value === 'number' ? amount(value) : String(value ?? '');
  return text.slice(0, WIDTH).padStart(WIDTH);
}

export function toCP866(text: string): Uint8Array {
  return Uint8Array.from({ length: text.length }, (_, at) => byteOf(text.charCodeAt(at)));
}

function byteOf(code: number): number {
  if (code >= 0x20 && code <= 0x7e) return code;
  if (code >= 0x410 && code <= 0x43f) return 0x80 + code - 0x410;
  if (code >= 0x440 && code <= 0x44f) return 0xe0 + code - 0x440;
  if (code === 0x401) return 0xf0;
  return code === 0x451 ? 0xf1 : 0x3f;
}
