/**
 * The buttons of the terminal settings. Each action returns whether the list of terminals must be drawn
 * again.
 */
import type { KaspiAnswer, TerminalRecord } from '../../../../../records/terminal.ts';
import { changeIdempotently } from '../../../lib/idempotent-change.ts';
import type { Reply } from '../../../lib/server.ts';
import { _terminalAlert, _terminalConfirm, showToast } from '../../pos-core/index.ts';
import { _halykOk, asText } from '../halyk/answer.ts';
import { _halykCall } from '../halyk/call.ts';
import { _halykNetErrorText } from '../halyk/texts.ts';
import { _TERMINAL_TIMEOUTS, _terminalDirect } from '../kaspi/direct.ts';
import { _terminalDirectError, _webProxyErrorText } from '../kaspi/texts.ts';
import { _terminalDirectWithToken, registrationOf } from '../kaspi/tokens.ts';
import { _saveTerminalRegistration, callTerminalsApi, serverFailureText } from '../server-requests.ts';
import { _trackTerminal } from '../telemetry.ts';
import { _isDesktopTerminal, _isHalyk } from '../terminals.ts';

/** Long messages stay longer on the screen, because they tell the cashier what to press and where. */
const ADVICE_MS = 10_000;

/**
 * Returns false so that an action can end with `return showFailure(...)`, which leaves the list as
 * it is drawn. A text of 61 characters or more stays for ten seconds. For 60 or fewer, `undefined`
 * leaves the time to `showToast`.
 */
export function showFailure(why: string): false {
  showToast(why, 'error', why.length > 60 ? ADVICE_MS : undefined);
  return false;
}

/**
 * The counterpart of `showFailure`: the returned true becomes the action's result and makes the
 * window load and draw the list again.
 */
export function showSuccess(what: string): true {
  showToast(what, 'success');
  return true;
}

/**
 * Both parts are needed: a reply that arrived well but carries no `success` in its answer still
 * counts as a failure.
 */
export const isSuccessful = ({ ok, answer }: Reply) => ok && Boolean(answer.success);

/**
 * Without a `failure` the text is the server's own error, or the default when that is empty. With
 * a `failure`, a status of 400 or more shows that the server did respond, so the words about a
 * broken connection are added only below 400.
 */
export function replyErrorText(reply: Reply, defaultText: string): string {
  if (!reply.failure) return reply.answer.error || defaultText;
  return reply.status >= 400 ? serverFailureText(reply) : `Ошибка связи: ${serverFailureText(reply)}`;
}

/**
 * Sends the opposite of the flag in the drawn record and leaves that record unchanged. The new
 * state reaches the screen when the returned true causes a reload.
 */
export async function toggleTerminalEnabled({ id, is_enabled }: TerminalRecord): Promise<boolean> {
  const reply = await callTerminalsApi(`/${id}`, { method: 'PUT', body: { is_enabled: !is_enabled } });
  if (!isSuccessful(reply)) return showFailure(replyErrorText(reply, 'Не удалось изменить'));
  // `is_enabled` still holds the value from before the change, so true here means that the
  // terminal has just been switched off.
  return showSuccess(is_enabled ? 'Терминал отключён — оплата пойдёт как обычная карта' : 'Терминал включён');
}

export async function deleteTerminalUI(terminal: TerminalRecord): Promise<boolean> {
  const erasedData = _isHalyk(terminal) ? 'Настройки' : 'Настройки и токен';
  if (
    !(await _terminalConfirm(
      `Удалить терминал «${terminal.name}»? ${erasedData} будут стёрты.`,
      'Удалить',
      true,
    ))
  )
    return false;
  // Returns null when the reply holds no list, because then nothing is known about the terminal.
  // An empty list gives true: `some` finds nothing in it, so the terminal is gone.
  const isDeleted = async () => {
    const { terminals } = (await callTerminalsApi<{ terminals: TerminalRecord[] }>()).answer;
    return terminals ? !terminals.some(({ id }) => id === terminal.id) : null;
  };
  // A delete whose reply is lost may still have been carried out, so the request is passed
  // together with the check that looks for the terminal in the list.
  const reply = await changeIdempotently(isDeleted, () =>
    callTerminalsApi<{ in_use: boolean }>(`/${terminal.id}`, { method: 'DELETE' }),
  );
  if (isSuccessful(reply)) return showSuccess('Удалён');
  // A refusal because the terminal is in use goes to a window that is awaited; other failures get
  // only a toast. Both end with false, since the terminal is still in the list.
  if (!reply.answer.in_use) return showFailure(replyErrorText(reply, 'Ошибка'));
  await _terminalAlert(replyErrorText(reply, 'Ошибка'));
  return false;
}

/**
 * A Halyk terminal has its own test. For the others, the desktop program asks the terminal
 * directly, and a browser asks the server to do it.
 */
export async function testTerminalConnection(terminal: TerminalRecord): Promise<boolean> {
  if (_isHalyk(terminal)) return _halykTestConnection(terminal);
  const showDeviceInfo = ({ terminalId, serialNum }: KaspiAnswer) =>
    showSuccess(`Связь есть. Терминал ${terminalId} (S/N ${serialNum || '—'})`);
  if (!_isDesktopTerminal()) {
    // The server's reply has to wait for the terminal, so this request gets the same time limit as
    // a direct '/v2/deviceinfo' call.
    const reply = await callTerminalsApi<{ deviceInfo: KaspiAnswer }>(`/${terminal.id}/test`, {
      method: 'POST',
      asJson: true,
      timeoutMs: _TERMINAL_TIMEOUTS.get('/v2/deviceinfo'),
    });
    const { success, deviceInfo } = reply.answer;
    // A success without `deviceInfo` is treated as a failure, because there would be no terminal
    // number to show. The default text is empty, so `_webProxyErrorText` gets an empty string when
    // the server gave no reason.
    return success && deviceInfo
      ? showDeviceInfo(deviceInfo)
      : showFailure(_webProxyErrorText(replyErrorText(reply, '')));
  }
  const answer = await _terminalDirectWithToken(terminal, '/v2/deviceinfo');
  const failure = _terminalDirectError(answer, 'terminalId', terminal, 'setup');
  if (failure) return showFailure(failure);
  showDeviceInfo(answer);
  // The connection is already proven and shown here, so the result of this save does not affect
  // the returned value.
  await _saveTerminalRegistration(terminal.id, { terminalId: String(answer.terminalId) });
  return true;
}

/**
 * There are three outcomes: no answer gives an error, an answer that is not OK gives a warning,
 * and a good answer shows the terminal's number and saves it if it is new. Only the last returns
 * true.
 */
async function _halykTestConnection(terminal: TerminalRecord): Promise<boolean> {
  console.log(`[terminal] halyk echo ip=${terminal.ip_address}`);
  const { d, error } = await _halykCall(terminal, 'echo');
  if (!d) {
    const details = { terminal_type: 'halyk', operation: 'setup', stage: 'precheck', error };
    // 'NO_CHANNEL' is left out of the telemetry, but the cashier still sees a message for it.
    if (error !== 'NO_CHANNEL') _trackTerminal('op_failed', details);
    return showFailure(_halykNetErrorText(error, terminal, 'setup'));
  }
  // The terminal did answer, so this is a warning and not a connection error. The quoted text is
  // `msg`, then `result`, then fixed words if both are empty.
  if (!_halykOk(d)) {
    showToast(
      `Терминал на связи, но ответил: «${asText(d.msg) || asText(d.result) || 'без текста'}»`,
      'warning',
    );
    return false;
  }
  const terminalId = asText(d.terminalId);
  showSuccess(`Связь есть. Терминал Halyk ${terminalId ? `№ ${terminalId}` : 'отвечает'}`);
  // An answer without a number never replaces the stored one, and an unchanged number costs no
  // request. Both sides of the comparison pass through `asText`, so they are compared in the same
  // form.
  if (terminalId && terminalId !== asText(terminal.kaspi_device_terminal_id)) {
    await _saveTerminalRegistration(terminal.id, { terminalId });
  }
  return true;
}

export async function registerTerminalUI(terminal: TerminalRecord): Promise<boolean> {
  // `typeof` is needed because reading an undeclared global would throw. A register named "2"
  // gives "Torvel-2", and a missing or empty name gives "Torvel-Torvel".
  const name = `Torvel-${(typeof POS_REGISTER_NAME !== 'undefined' && POS_REGISTER_NAME) || 'Torvel'}`;
  // This must be shown before the request, which waits until somebody confirms it on the
  // terminal's screen.
  showToast('Подтвердите запрос на терминале...', 'info');
  const register = _isDesktopTerminal() ? registerDirectly : registerThroughServer;
  return (await register(terminal, name)) && showSuccess('Касса зарегистрирована на терминале');
}

/**
 * Registers first, then uses the new token to ask for the terminal's number, and saves both with
 * one request.
 */
async function registerDirectly(terminal: TerminalRecord, name: string): Promise<boolean> {
  const answer = await _terminalDirect(terminal, '/v2/register', { name });
  const failure = _terminalDirectError(answer, 'accessToken', terminal, 'setup');
  // An unconfirmed request is recognised by the words in the failure text, so a change to that
  // text in `_terminalDirectError` would also change which advice appears here.
  if (failure && /not completed/i.test(failure)) {
    return showFailure(
      'Запрос не подтверждён на терминале. Нажмите «Разрешить» на экране терминала и повторите регистрацию.',
    );
  }
  if (failure) return showFailure(failure);
  // Ask for the terminal's number now, so that the cashier need not press "Проверить" for it.
  const { terminalId } = await _terminalDirect(
    { ...terminal, access_token: answer.accessToken },
    '/v2/deviceinfo',
  );
  // A missing number does not undo the registration: the token is saved anyway, with `terminalId`
  // left undefined.
  if (!terminalId) console.warn('[terminal] registered, but its number is not known:', terminal.ip_address);
  return _saveTerminalRegistration(terminal.id, {
    ...registrationOf(name, answer),
    terminalId: terminalId ? String(terminalId) : undefined,
  });
}

/**
 * Unlike `registerDirectly`, this saves nothing itself and judges the registration only by the
 * server's reply.
 */
async function registerThroughServer({ id }: TerminalRecord, name: string): Promise<boolean> {
  const reply = await callTerminalsApi(`/${id}/register`, {
    body: { name },
    timeoutMs: _TERMINAL_TIMEOUTS.get('/v2/register'),
  });
  return isSuccessful(reply) || showFailure(_webProxyErrorText(replyErrorText(reply, 'Ошибка регистрации')));
}
