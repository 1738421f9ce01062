/**
 * Checks for all requests to card terminals. With these requests, pages can reach the shop's network, but not
 * the internet.
 */
import { parseIpv4, TERMINAL_PORT } from '../../records/terminal.ts';

export const BAD_IP = 'Неверный IP терминала';
export const BAD_PORT = 'Неверный порт терминала';
/** By this text the page recognises that the terminal did not answer in time. */
export const TIMED_OUT = 'Terminal request timeout';

export function _isLocalIPv4(text: string): boolean {
  const [first, second = 0] = parseIpv4(text) ?? [];
  return (
    first === 10 ||
    first === 127 ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 192 && second === 168) ||
    (first === 169 && second === 254) ||
    (first === 100 && second >= 64 && second <= 127)
  );
}

/** Null if the number can't be a port. */
export function readPortNumber(value: unknown): number | null {
  const port = Number(value) || TERMINAL_PORT;
  return Number.isInteger(port) && port >= 1 && port <= 65_535 ? port : null;
}

export function limitTimeout(requested: unknown, defaultMs: number, maxMs: number): number {
  const milliseconds = Number(requested);
  return Math.min(
    Math.max(Number.isFinite(milliseconds) && milliseconds > 0 ? milliseconds : defaultMs, 1000),
    maxMs,
  );
}

/** Undefined if the text is not JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
