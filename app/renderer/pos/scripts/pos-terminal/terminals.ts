/** The shop's terminals. They come only from the server, and all scripts share the same record objects. */
import { TERMINAL_PORT, type TerminalRecord } from '../../../../records/terminal.ts';
import { isDesktop } from '../../lib/context.ts';
import { _HALYK_CHANNELS } from './halyk/answer.ts';

let _terminals: TerminalRecord[] = [];

export function initTerminals(list: unknown): void {
  // Anything that is not an array gives an empty list, and empty entries are dropped. The array is
  // replaced and not refilled, so code that kept an earlier result of `getTerminals` still holds
  // the old list.
  _terminals = Array.isArray(list) ? list.filter(Boolean) : [];
  // A Halyk terminal needs no registration, only a host that can send requests to it.
  for (const terminal of _terminals.filter(_isHalyk)) terminal.has_token = _halykChannelReady();
  if (isDesktop()) {
    // Passes on only the accounts of enabled terminals. An enabled terminal with account 7 gives
    // 7; a disabled one, or one without an account, gives an empty array that `flatMap` removes.
    window.noteTerminalAccounts?.(
      _terminals.flatMap(({ is_enabled, account_id }) => (is_enabled && account_id) || []),
    );
  }
  console.log('[terminal] init:', _terminals.length, 'terminals');
}

/**
 * Returns the list itself and not a copy, so a change made by a caller is seen everywhere.
 */
export function getTerminals(): TerminalRecord[] {
  return _terminals;
}

/**
 * Disabled terminals are skipped, and if several enabled ones share the account, the first in the
 * server's order is used. The ids are compared strictly, so "7" does not match 7.
 */
export function getTerminalForAccount(accountId: number | null): TerminalRecord | null {
  if (!accountId) return null;
  return _terminals.find((terminal) => terminal.account_id === accountId && terminal.is_enabled) ?? null;
}

/**
 * Compares ids as text, so both 12 and "12" find the same terminal. Disabled terminals are found
 * too.
 */
export function _terminalById(id: number | string): TerminalRecord | null {
  return _terminals.find((terminal) => String(terminal.id) === String(id)) ?? null;
}

export const _isHalyk = (terminal?: TerminalRecord | null) => terminal?.terminal_type === 'halyk';
export const _isDesktopTerminal = () => Boolean(window.DesktopBridge?.terminalRequest);
/**
 * Halyk needs a different bridge function from the one in `_isDesktopTerminal`, so a desktop
 * program may have one and lack the other.
 */
export const _halykChannelReady = () => Boolean(window.DesktopBridge?.terminalRawRequest);

export const terminalAddress = ({ ip_address, port }: TerminalRecord) =>
  `${ip_address}:${port || TERMINAL_PORT}`;

export function terminalBankLabel(terminal: TerminalRecord): string {
  return _isHalyk(terminal) ? 'Halyk' : 'Kaspi';
}

/**
 * In the desktop program a Halyk terminal that is not ready lacks the bridge function, so the
 * advice is to update. In a browser no update would help, and the text says so.
 */
export function terminalNotReadyText(terminal?: TerminalRecord | null): string {
  if (!terminal) return '';
  if (!_isHalyk(terminal)) return `терминал ${terminal.name ?? ''} не зарегистрирован`;
  const reason = isDesktop() ? ': обновите программу кассы' : ' работает только из программы кассы';
  return `терминал ${terminal.name || 'Halyk'}${reason}`;
}

const methodLabels = new Map([
  ['qr', 'Kaspi QR'],
  ['card', 'Карта'],
  ['alaqan', 'Alaqan'],
  ..._HALYK_CHANNELS.map(({ method, label }) => [method, `Halyk · ${label}`] as const),
  ['halyk', 'Halyk POS'],
]);

/**
 * An unknown method is shown under its own name, and a missing or empty one as "Терминал".
 */
export function terminalMethodLabel(method?: string | null): string {
  return methodLabels.get(method ?? '') ?? (method || 'Терминал');
}
