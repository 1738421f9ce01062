/** Each of them says how it went, and answers whether the list has to be drawn again. */
import type { KaspiAnswer, TerminalRecord } from '../../../../../records/terminal.ts';
import { changeOnce } from '../../../lib/change-once.ts';
import type { Reply } from '../../../lib/server.ts';
import { _terminalAlert, _terminalConfirm, showToast } from '../../pos-core/index.ts';
import { _halykOk, text } from '../halyk/answer.ts';
import { _halykCall } from '../halyk/call.ts';
import { _halykNetErrorText } from '../halyk/texts.ts';
import { _TERMINAL_TIMEOUTS, _terminalDirect } from '../kaspi/direct.ts';
import { _terminalDirectError, _webProxyErrorText } from '../kaspi/texts.ts';
import { _terminalDirectWithToken, registrationOf } from '../kaspi/tokens.ts';
import { _isDesktopTerminal, _isHalyk } from '../list.ts';
import { _saveTerminalRegistration, askTerminals, failureText } from '../server.ts';
import { _trackTerminal } from '../telemetry.ts';

/** They name what to press, and where. */
const ADVICE_MS = 10_000;

export function fail(why: string): false {
  showToast(why, 'error', why.length > 60 ? ADVICE_MS : undefined);
  return false;
}

export function done(what: string): true {
  showToast(what, 'success');
  return true;
}

export const isDone = ({ ok, answer }: Reply) => ok && Boolean(answer.success);

export function refusalOf(reply: Reply, usual: string): string {
  if (!reply.failure) return reply.answer.error || usual;
  return reply.status ? failureText(reply) : `Ошибка связи: ${failureText(reply)}`;
}

export async function toggleTerminalEnabled({ id, is_enabled }: TerminalRecord): Promise<boolean> {
  const reply = await askTerminals(`/${id}`, { method: 'PUT', body: { is_enabled: !is_enabled } });
  if (!isDone(reply)) return fail(refusalOf(reply, 'Не удалось изменить'));
  return done(is_enabled ? 'Терминал отключён — оплата пойдёт как обычная карта' : 'Терминал включён');
}

export async function deleteTerminalUI(terminal: TerminalRecord): Promise<boolean> {
  const lost = _isHalyk(terminal) ? 'Настройки' : 'Настройки и токен';
  if (
    !(await _terminalConfirm(`Удалить терминал «${terminal.name}»? ${lost} будут стёрты.`, 'Удалить', true))
  )
    return false;
  const isGone = async () => {
    const { terminals } = (await askTerminals<{ terminals: TerminalRecord[] }>()).answer;
    return terminals ? !terminals.some(({ id }) => id === terminal.id) : null;
  };
  const reply = await changeOnce(isGone, () =>
    askTerminals<{ in_use: boolean }>(`/${terminal.id}`, { method: 'DELETE' }),
  );
  if (isDone(reply)) return done('Удалён');
  if (!reply.answer.in_use) return fail(refusalOf(reply, 'Ошибка'));
  await _terminalAlert(refusalOf(reply, 'Ошибка'));
  return false;
}

export async function testTerminalConnection(terminal: TerminalRecord): Promise<boolean> {
  if (_isHalyk(terminal)) return _halykTestConnection(terminal);
  const found = ({ terminalId, serialNum }: KaspiAnswer) =>
    done(`Связь есть. Терминал ${terminalId} (S/N ${serialNum || '—'})`);
  if (!_isDesktopTerminal()) {
    const reply = await askTerminals<{ deviceInfo: KaspiAnswer }>(`/${terminal.id}/test`, {
      method: 'POST',
      timeoutMs: _TERMINAL_TIMEOUTS.get('/v2/deviceinfo'),
    });
    const { success, deviceInfo } = reply.answer;
    return success && deviceInfo ? found(deviceInfo) : fail(_webProxyErrorText(refusalOf(reply, '')));
  }
  const answer = await _terminalDirectWithToken(terminal, '/v2/deviceinfo');
  const failure = _terminalDirectError(answer, 'terminalId', terminal, 'setup');
  if (failure) return fail(failure);
  found(answer);
  await _saveTerminalRegistration(terminal.id, { terminalId: String(answer.terminalId) });
  return true;
}

async function _halykTestConnection(terminal: TerminalRecord): Promise<boolean> {
  console.log(`[terminal] halyk echo ip=${terminal.ip_address}`);
  const { d, error } = await _halykCall(terminal, 'echo');
  if (!d) {
    const details = { terminal_type: 'halyk', operation: 'setup', stage: 'precheck', error };
    if (error !== 'NO_CHANNEL') _trackTerminal('op_failed', details);
    return fail(_halykNetErrorText(error, terminal, 'setup'));
  }
  if (!_halykOk(d)) {
    showToast(`Терминал на связи, но ответил: «${text(d.msg) || text(d.result) || 'без текста'}»`, 'warning');
    return false;
  }
  const terminalId = text(d.terminalId);
  done(`Связь есть. Терминал Halyk ${terminalId ? `№ ${terminalId}` : 'отвечает'}`);
  if (terminalId && terminalId !== text(terminal.kaspi_device_terminal_id)) {
    await _saveTerminalRegistration(terminal.id, { terminalId });
  }
  return true;
}

export async function registerTerminalUI(terminal: TerminalRecord): Promise<boolean> {
  const name = `Torvel-${(typeof POS_REGISTER_NAME !== 'undefined' && POS_REGISTER_NAME) || 'Torvel'}`;
  showToast('Подтвердите запрос на терминале...', 'info');
  const register = _isDesktopTerminal() ? registerDirectly : registerThroughServer;
  return (await register(terminal, name)) && done('Касса зарегистрирована на терминале');
}

async function registerDirectly(terminal: TerminalRecord, name: string): Promise<boolean> {
  const answer = await _terminalDirect(terminal, '/v2/register', { name });
  const failure = _terminalDirectError(answer, 'accessToken', terminal, 'setup');
  if (failure && /not completed/i.test(failure)) {
    return fail(
      'Запрос не подтверждён на терминале. Нажмите «Разрешить» на экране терминала и повторите регистрацию.',
    );
  }
  if (failure) return fail(failure);
  // That spares the cashier a test of her own.
  const { terminalId } = await _terminalDirect(
    { ...terminal, access_token: answer.accessToken },
    '/v2/deviceinfo',
  );
  if (!terminalId) console.warn('[terminal] registered, but its number is not known:', terminal.ip_address);
  return _saveTerminalRegistration(terminal.id, {
    ...registrationOf(name, answer),
    terminalId: terminalId ? String(terminalId) : undefined,
  });
}

async function registerThroughServer({ id }: TerminalRecord, name: string): Promise<boolean> {
  const reply = await askTerminals(`/${id}/register`, {
    body: { name },
    timeoutMs: _TERMINAL_TIMEOUTS.get('/v2/register'),
  });
  return isDone(reply) || fail(_webProxyErrorText(refusalOf(reply, 'Ошибка регистрации')));
}
