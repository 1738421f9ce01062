import { encodeText } from '../../printing/escpos/text-encoding.ts';

/** One line of eight characters. The display never answers. */
export const DEFAULT_BAUD = 2400;
const DISPLAY_WIDTH = 8;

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
  const formatNumber = (number: number) => (Number.isFinite(number) ? number.toFixed(2) : '');
  const text = typeof value === 'number' ? formatNumber(value) : String(value ?? '');
  return text.slice(0, DISPLAY_WIDTH).padStart(DISPLAY_WIDTH);
}

/** Latin and Russian letters, digits and signs: anything else could be a command. */
export const toCP866 = (text: string): Uint8Array =>
  encodeText(text.replace(/[^ -~А-яЁё]/g, '?'), 'cp866').buf;
