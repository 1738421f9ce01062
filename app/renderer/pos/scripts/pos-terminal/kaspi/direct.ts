import { errorText, isRecord } from '../../../../../records/result.ts';
import type { KaspiAnswer, TerminalRecord } from '../../../../../records/terminal.ts';

export type KaspiParams = Record<string, string | number | undefined>;

/**
 * In milliseconds. These values are in the page and not in the host, so they can change without a new
 * program. For other paths the host uses its own timeout.
 */
export const _TERMINAL_TIMEOUTS = new Map([
  ['/v2/payment', 60_000],
  ['/v2/refund', 60_000],
  ['/v2/register', 20_000],
  ['/v2/revoke', 15_000],
  ['/v2/deviceinfo', 15_000],
]);

/** Sends a request through the host with the record's token, without renewing it. Never rejects. */
export async function _terminalDirect(
  terminal: TerminalRecord,
  path: string,
  params?: KaspiParams,
): Promise<KaspiAnswer> {
  const timeoutMs = _TERMINAL_TIMEOUTS.get(path);
  try {
    const answer: unknown = await window.DesktopBridge!.terminalRequest!(
      terminal,
      path,
      params ?? null,
      timeoutMs ? { timeoutMs } : null,
    );
    return isRecord(answer) ? answer : {};
  } catch (error) {
    return { error: errorText(error) };
  }
}
