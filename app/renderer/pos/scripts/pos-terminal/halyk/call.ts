/*
 * Sends one task to the terminal through the desktop bridge and turns what comes back, or what is
 * thrown, into a reply with either `d` or `error`. The task name also picks the default timeout.
 * Callers depend on `notDelivered`: with it a payment ends at once as failed, without it the till
 * has to look for the result.
 */
import { errorText, isRecord } from '../../../../../records/result.ts';
import { type RawResult, TERMINAL_PORT, type TerminalRecord } from '../../../../../records/terminal.ts';
import { _halykChannelReady } from '../terminals.ts';
import type { HalykAnswer } from './answer.ts';

/** In milliseconds. A purchase gets longer than the terminal itself waits for a customer. */
export const _HALYK_TIMEOUTS = {
  echo: 8000,
  preResp: 15_000,
  purchase: 300_000,
  refund: 180_000,
  cancel: 10_000,
  getSpecialQR: 15_000,
};
export type HalykTask = keyof typeof _HALYK_TIMEOUTS;

/**
 * `notDelivered` means that the request cannot have left the till. After any other error the terminal may
 * have received it.
 */
export type HalykReply =
  { d: HalykAnswer; error?: undefined } | { d?: undefined; error: string; notDelivered?: boolean };

/**
 * A code in this list lets `handleNoAnswer` close the attempt without asking the terminal, so it
 * must rule out that anything was sent.
 */
const NEVER_SENT_CODES = [
  'EBADIP',
  'EBADPORT',
  'EBADPROTO',
  'EBADMETHOD',
  'EBADPATH',
  'EBODYTOOBIG',
  'EEXCEPTION',
  'EPROTO',
];

/** Never rejects. */
export async function _halykCall(
  terminal: TerminalRecord,
  task: HalykTask,
  data?: object,
  timeoutMs = _HALYK_TIMEOUTS[task],
): Promise<HalykReply> {
  if (!_halykChannelReady()) return { error: 'NO_CHANNEL', notDelivered: true };
  try {
    const result = await window.DesktopBridge!.terminalRawRequest!({
      ip: terminal.ip_address,
      port: terminal.port || TERMINAL_PORT,
      protocol: 'http',
      method: 'POST',
      path: '/',
      body: { task, ...(data && { data }) },
      timeoutMs,
    });
    return result ? readReply(result) : { error: 'нет ответа' };
  } catch (error) {
    return { error: errorText(error) };
  }
}

function readReply(result: RawResult): HalykReply {
  if ('error' in result) {
    const { error, code } = result;
    // `connect ECONNREFUSED` matches, but `read ECONNRESET` does not, because by then the request
    // may have arrived.
    return { error, notDelivered: /\bconnect E[A-Z]+/.test(error) || NEVER_SENT_CODES.includes(code) };
  }
  if (!result.data)
    return { error: `BAD_RESPONSE http=${result.status} ${(result.raw ?? '').slice(0, 80)}`.trim() };
  if (!isRecord(result.data)) return { d: {} };
  const { data, ...outer } = result.data;
  // Inner fields win: `{ result: '1', data: { result: '0' } }` becomes `{ result: '0' }`.
  return { d: isRecord(data) ? { ...outer, ...data } : result.data };
}
