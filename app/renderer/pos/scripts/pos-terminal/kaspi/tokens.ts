/**
 * The access tokens of Kaspi terminals. A token is valid for one day. A renewal immediately makes the old
 * token invalid, for every till that uses the terminal.
 */
import type { KaspiAnswer, TerminalRecord } from '../../../../../records/terminal.ts';
import { _saveTerminalRegistration, callTerminalsApi } from '../server-requests.ts';
import { _trackTerminal } from '../telemetry.ts';
import { _terminalById } from '../terminals.ts';
import { _terminalDirect, type KaspiParams } from './direct.ts';
import { _isTokenExpiredResp, _terminalDirectError } from './texts.ts';

const _TOKEN_REFRESH_AHEAD_MS = 6 * 3600_000;
const _TOKEN_REFRESH_RETRY_MS = 10 * 60_000;

/**
 * How long the till waits after a failed renewal. Without a renewal, a refused token stops every payment. So
 * this pause is short: it only keeps the status requests from renewing the token every second.
 */
const pauseAfterFailure = { ahead: _TOKEN_REFRESH_RETRY_MS, expired: 5000 };
type RenewalReason = keyof typeof pauseAfterFailure;

/** For each terminal: the running renewal, and when the last one for each reason has failed. */
const _tokenRefreshState = new Map<
  number,
  { promise?: Promise<boolean> } & Partial<Record<RenewalReason, number>>
>();

export async function _terminalDirectWithToken(
  given: TerminalRecord,
  path: string,
  params?: KaspiParams,
): Promise<KaspiAnswer> {
  // Take the current record, because the list of terminals may have been loaded again meanwhile.
  const terminal = _terminalById(given.id) ?? given;
  if (terminal.access_token && _terminalTokenStale(terminal)) await _refreshTerminalToken(terminal, 'ahead');
  const sentToken = terminal.access_token;
  const answer = await _terminalDirect(terminal, path, params);
  if (!_isTokenExpiredResp(answer)) return answer;
  console.warn('[terminal] the token is refused:', terminal.ip_address);
  // A payment may be sent again only after a refused token, because then the terminal has not processed it.
  const isRenewed = terminal.access_token !== sentToken || (await _refreshTerminalToken(terminal, 'expired'));
  return isRenewed ? _terminalDirect(terminal, path, params) : answer;
}

/**
 * Reads the time as the till's local time, because till and terminal stand in the same shop. Null when the
 * text can't be read.
 */
export function _terminalTokenExpiresMs({ token_expires }: TerminalRecord): number | null {
  const [, day, time] =
    /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d(?::\d\d)?)/.exec(String(token_expires ?? '').trim()) ?? [];
  return (day && new Date(`${day}T${time}`).getTime()) || null;
}

function _terminalTokenStale(terminal: TerminalRecord): boolean {
  const expiresAt = _terminalTokenExpiresMs(terminal);
  return expiresAt !== null && expiresAt - Date.now() < _TOKEN_REFRESH_AHEAD_MS;
}

/** Returns true when the till has a newer token than before. Calls at the same time share one renewal. */
async function _refreshTerminalToken(terminal: TerminalRecord, reason: RenewalReason): Promise<boolean> {
  const { promise, ...failures } = _tokenRefreshState.get(terminal.id) ?? {};
  if (promise) return promise;
  const failedAt = failures[reason];
  if (failedAt !== undefined && performance.now() - failedAt < pauseAfterFailure[reason]) return false;
  const renewal = _revokeTerminalToken(terminal, reason)
    .then((isRenewed) => isRenewed || _reloadTerminalFromServer(terminal))
    .catch((error) => {
      console.warn('[terminal] the token is not renewed:', error);
      return false;
    });
  _tokenRefreshState.set(terminal.id, { ...failures, promise: renewal });
  const isRenewed = await renewal;
  _tokenRefreshState.set(terminal.id, isRenewed ? {} : { ...failures, [reason]: performance.now() });
  return isRenewed;
}

async function _revokeTerminalToken(terminal: TerminalRecord, reason: RenewalReason): Promise<boolean> {
  const { registered_name: name, refresh_token: refreshToken } = terminal;
  if (!name || !refreshToken) {
    console.warn('[terminal] nothing to renew the token with:', terminal.ip_address);
    return false;
  }
  console.log('[terminal] renewing the token:', terminal.ip_address, reason, terminal.token_expires);
  const revoke = (as: TerminalRecord) => _terminalDirect(as, '/v2/revoke', { name, refreshToken });
  let answer = await revoke(terminal);
  if (_isTokenExpiredResp(answer)) answer = await revoke({ ...terminal, access_token: '' });
  const failure = _terminalDirectError(answer, 'accessToken', terminal);
  if (failure) {
    console.warn('[terminal] the token is not renewed:', failure);
    _trackTerminal('token_refresh_failed', { reason, error: answer.error || failure });
    return false;
  }
  // If the terminal sends no new refresh token, the old one stays valid. The server must get it, too: it may
  // store an empty one, and then the next page could not renew the token.
  const registration = registrationOf(name, { ...answer, refreshToken: answer.refreshToken || refreshToken });
  _applyTerminalTokens(terminal, {
    access_token: registration.accessToken,
    refresh_token: registration.refreshToken,
    token_expires: registration.expirationDate,
  });
  // The till uses the new token even if the server does not save it, because the old one is no longer valid.
  const saved = await _saveTerminalRegistration(terminal.id, registration);
  console.log('[terminal] the token is renewed until', registration.expirationDate);
  _trackTerminal('token_refreshed', { reason, saved, until: registration.expirationDate });
  return true;
}

export function registrationOf(name: string, { accessToken, refreshToken, expirationDate }: KaspiAnswer) {
  return { name, accessToken, refreshToken: refreshToken ?? '', expirationDate: expirationDate ?? '' };
}

/** Another till may have renewed the token first and saved it on the server. */
async function _reloadTerminalFromServer(terminal: TerminalRecord): Promise<boolean> {
  const { ok, answer } = await callTerminalsApi<{ terminals: TerminalRecord[] }>();
  const serverRecord = ok ? answer.terminals?.find(({ id }) => id === terminal.id) : undefined;
  if (!serverRecord?.access_token || serverRecord.access_token === terminal.access_token) return false;
  _applyTerminalTokens(terminal, {
    access_token: serverRecord.access_token,
    refresh_token: serverRecord.refresh_token ?? '',
    registered_name: serverRecord.registered_name || terminal.registered_name,
    token_expires: serverRecord.token_expires ?? '',
  });
  console.log('[terminal] took a newer token from the server:', terminal.ip_address);
  return true;
}

function _applyTerminalTokens(terminal: TerminalRecord, fields: Partial<TerminalRecord>): void {
  for (const record of [terminal, _terminalById(terminal.id)]) {
    if (record) Object.assign(record, fields, { has_token: true });
  }
}
