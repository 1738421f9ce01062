/**
 * The shop's card terminals. For a till that runs in a browser, the shop itself sends the requests to a
 * Kaspi terminal.
 */
import type { DatabaseSync } from 'node:sqlite';
import { kaspiRequest } from '../app/devices/terminals/kaspi.ts';
import type { UnknownRecord } from '../app/records/result.ts';
import type { KaspiAnswer, TerminalRecord } from '../app/records/terminal.ts';
import { refuse } from './http.ts';

export function listTerminals(db: DatabaseSync): TerminalRecord[] {
  return db
    .prepare(
      `SELECT terminals.*, bank_accounts.name AS account_name FROM terminals
       LEFT JOIN bank_accounts ON bank_accounts.id = account_id ORDER BY terminals.id`,
    )
    .all()
    .map((row) => ({
      ...row,
      id: Number(row.id),
      is_enabled: Boolean(row.is_enabled),
      has_token: Boolean(row.access_token),
    }));
}

export function findTerminal(db: DatabaseSync, id: unknown): TerminalRecord {
  return (
    listTerminals(db).find((terminal) => terminal.id === Number(id)) ?? refuse(404, 'Терминал не найден')
  );
}

export function saveRegistration(
  db: DatabaseSync,
  id: number,
  registration: KaspiAnswer & { name?: string },
): void {
  if (registration.terminalId) {
    db.prepare('UPDATE terminals SET kaspi_device_terminal_id = ? WHERE id = ?').run(
      String(registration.terminalId),
      id,
    );
  }
  if (!registration.accessToken) return;
  db.prepare(
    'UPDATE terminals SET registered_name = ?, access_token = ?, token_expires = ?, refresh_token = ? WHERE id = ?',
  ).run(
    ...[
      registration.name,
      registration.accessToken,
      registration.expirationDate,
      registration.refreshToken,
    ].map((value) => String(value ?? '')),
    id,
  );
}

/**
 * Sends a request to a Kaspi terminal. If the token has expired, it is renewed, and the request
 * is sent again.
 */
export async function sendToKaspi(
  db: DatabaseSync,
  id: unknown,
  path: string,
  params?: UnknownRecord,
): Promise<KaspiAnswer> {
  const terminal = findTerminal(db, id);
  // A practice shop must not move real money, and must not give access to other devices in the network.
  if (!terminal.ip_address?.startsWith('127.')) return { error: 'Не удалось подключиться к терминалу.' };
  const answer = await kaspiRequest(terminal, path, params);
  const isExpired =
    answer.statusCode === 403 || /session expires/i.test(`${answer.errorText} ${answer.message}`);
  if (!isExpired) return answer;
  const { registered_name: name, refresh_token: refreshToken } = terminal;
  const renewed = await kaspiRequest({ ...terminal, access_token: '' }, '/v2/revoke', { name, refreshToken });
  if (!renewed.accessToken) return answer;
  saveRegistration(db, terminal.id, { refreshToken, ...renewed, name });
  return kaspiRequest(findTerminal(db, id), path, params);
}
