/** The commands of the customer display. It has one line of eight characters, and never answers. */
import { encodeText } from '../../printing/escpos/text-encoding.ts';

export const DEFAULT_BAUD = 2400;
const DISPLAY_WIDTH = 8;

export const CMD = {
  INIT: [0x1f, 0x23, 0x01],
  /** Code page 866. */
  CODE_TABLE_7: [0x1b, 0x74, 0x07],
  /** After this command the display shows "0.00" by itself. */
  CLEAR: [0x0c],
  CLEAR_CURSOR: [0x18],
} as const;

/**
 * Returns exactly eight characters. A text that is too long is cut, so an amount first loses its decimals.
 */
export function formatAmount(value: unknown): string {
  const formatNumber = (number: number) => (Number.isFinite(number) ? number.toFixed(2) : '');
  const text = typeof value === 'number' ? formatNumber(value) : String(value ?? '');
  return text.slice(0, DISPLAY_WIDTH).padStart(DISPLAY_WIDTH);
}

/**
 * Keeps Latin and Russian letters, digits and signs. Other characters become "?", because the display could
 * take them for commands.
 */
export const toCP866 = (text: string): Uint8Array =>
  encodeText(text.replace(/[^ -~А-яЁё]/g, '?'), 'cp866').buf;
