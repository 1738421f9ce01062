/*
 * Lists, adds, changes and removes payment terminals, and passes commands on to the devices. The
 * records are in the `terminals` table, while commands go through `sendToKaspi` with the id from
 * the path. Adding and changing share `checkedFields`, so both obey the same rules. Testing and
 * registering store the device's answer only if it contains the expected field. Payment, refund,
 * status and actualize return the result of `sendToKaspi` unchanged.
 */
import {
  type KaspiAnswer,
  parseIpv4,
  TERMINAL_PORT,
  type TerminalRecord,
} from '../../app/records/terminal.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { idempotent } from '../idempotent.ts';
import { findTerminal, listTerminals, saveRegistration, sendToKaspi } from '../terminals.ts';

/**
 * Checks a terminal's fields, and returns them in the order in which the SQL needs them: name, address, port,
 * account, switched on or off.
 */
function checkedFields({ db, body }: CashierCall, before?: TerminalRecord) {
  // Fields of the body replace those of the stored record, so a change may send only some of them.
  // The default port applies only if neither has one; a null port is not replaced and fails the
  // check below.
  const { name, ip_address, port = TERMINAL_PORT, account_id, is_enabled } = { ...before, ...body };
  if (!String(name ?? '').trim()) refuse(400, 'У терминала нет названия');
  if (!parseIpv4(String(ip_address))) refuse(400, 'Неверный IP-адрес');
  // Number.isInteger does not convert, so a port sent as the text "8080" is refused.
  if (!Number.isInteger(port) || port < 1 || port > 65_535) refuse(400, 'Неверный порт');
  if (!db.prepare('SELECT 1 FROM bank_accounts WHERE id = ?').get(Number(account_id) || 0))
    refuse(400, 'Счёт не найден');
  // The flag becomes 1 or 0 because node:sqlite does not bind booleans. A new terminal sent
  // without is_enabled is therefore stored as switched off.
  return [String(name), String(ip_address), port, Number(account_id), Number(Boolean(is_enabled))];
}

function removeTerminal({ db, params }: CashierCall): object {
  const { id, name } = findTerminal(db, params.id);
  // `sent` holds JSON, and ->> takes the terminal's id out of it as a plain SQL value for the
  // comparison.
  if (db.prepare(`SELECT 1 FROM sales WHERE sent ->> 'payment_terminal_id' = ?`).get(id)) {
    const why = `Терминал «${name}» уже принимал оплаты, поэтому удалить его нельзя: без него не вернуть деньги по этим чекам. Если он больше не нужен, нажмите «Отключить».`;
    refuse(400, why, { in_use: true });
  }
  db.prepare('DELETE FROM terminals WHERE id = ?').run(id);
  return { success: true };
}

/**
 * The first field that is not null or undefined wins: an answer with only `message` shows that
 * message, and an answer with none of the three shows the general text.
 */
const kaspiFailure = ({ error, message, errorText }: KaspiAnswer) => ({
  success: false,
  error: error ?? message ?? errorText ?? 'Неожиданный ответ терминала',
});

async function testTerminalAndSaveId({ db, params }: CashierCall): Promise<object> {
  const deviceInfo = await sendToKaspi(db, params.id, '/v2/deviceinfo');
  // An answer without terminalId counts as a failure, and nothing is stored from it.
  if (!deviceInfo.terminalId) return kaspiFailure(deviceInfo);
  saveRegistration(db, Number(params.id), deviceInfo);
  return { success: true, deviceInfo };
}

async function registerTerminal({ db, params, body: { name } }: CashierCall): Promise<object> {
  const answer = await sendToKaspi(db, params.id, '/v2/register', { name });
  if (!answer.accessToken) return kaspiFailure(answer);
  // The name from the request is placed after the answer, so it wins over a name that the device
  // may have returned.
  saveRegistration(db, Number(params.id), { ...answer, name });
  return { success: true };
}

export const terminalRoutes: Routes = routesForCashiers({
  'GET /api/terminals': ({ db }) => ({ success: true, terminals: listTerminals(db) }),
  'POST /api/terminals': idempotent((call: CashierCall) => {
    // The type is set only here, since the PUT route does not touch it. Any value other than
    // "halyk" becomes "kaspi". The order of checkedFields must match the first five columns.
    call.db
      .prepare(
        'INSERT INTO terminals (name, ip_address, port, account_id, is_enabled, terminal_type) VALUES (?, ?, ?, ?, ?, ?)',
      )
      .run(...checkedFields(call), call.body.terminal_type === 'halyk' ? 'halyk' : 'kaspi');
    return { success: true };
  }),
  'PUT /api/terminals/:id': (call) => {
    const before = findTerminal(call.db, call.params.id);
    call.db
      .prepare(
        'UPDATE terminals SET name = ?, ip_address = ?, port = ?, account_id = ?, is_enabled = ? WHERE id = ?',
      )
      .run(...checkedFields(call, before), before.id);
    return { success: true };
  },
  'DELETE /api/terminals/:id': removeTerminal,
  'POST /api/terminals/:id/save-registration': ({ db, params, body }) => {
    saveRegistration(db, findTerminal(db, params.id).id, body);
    return { success: true };
  },
  'POST /api/terminals/:id/test': testTerminalAndSaveId,
  'POST /api/terminals/:id/register': registerTerminal,
  'POST /api/terminals/:id/payment': idempotent(({ db, params, body: { amount } }: CashierCall) =>
    sendToKaspi(db, params.id, '/v2/payment', { amount }),
  ),
  'POST /api/terminals/:id/refund': idempotent(
    ({ db, params, body: { amount, method, transactionId } }: CashierCall) =>
      sendToKaspi(db, params.id, '/v2/refund', { amount, method, transactionId }),
  ),
  'GET /api/terminals/:id/status/:processId': ({ db, params: { id, processId } }) =>
    sendToKaspi(db, id, '/v2/status', { processId }),
  'POST /api/terminals/:id/actualize/:processId': ({ db, params: { id, processId } }) =>
    sendToKaspi(db, id, '/v2/actualize', { processId }),
});
