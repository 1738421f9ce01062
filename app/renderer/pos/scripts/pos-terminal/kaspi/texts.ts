/** Texts for the errors of a Kaspi terminal, and for its missing answers. They say what to do in the shop. */
import { isRecord } from '../../../../../records/result.ts';
import type { KaspiAnswer, TerminalRecord } from '../../../../../records/terminal.ts';
import { terminalAddress } from '../terminals.ts';

export type ErrorMode = 'payment' | 'refund' | 'setup';

export const STILL_BUSY_TEXT =
  'На терминале ещё выполняется предыдущая операция. Дождитесь её завершения или отмените на терминале.';

/** The till can't cancel on a Kaspi terminal, so the cashier must do it there. */
export const cancelOnTerminalText = (mode: ErrorMode, quotedBank: string) =>
  mode === 'refund'
    ? `Отмените возврат и на терминале${quotedBank}: пока на нём стоит сумма, возврат ещё может пройти`
    : `Отмените оплату и на терминале${quotedBank}: пока на нём стоит сумма, её может оплатить и следующий покупатель`;

/**
 * The keys are numbers, and a Map does not convert them, so a code that arrives as the string
 * "107" must go through Number before the lookup.
 */
const _FRIENDLY_TERMINAL_ERRORS = new Map([
  [100, 'Нет интернета у терминала.'],
  [101, 'Операция не найдена. Возможно, истёк срок хранения (24 часа) или операция не была начата.'],
  [102, 'Этот метод оплаты не поддерживает актуализацию статуса.'],
  [103, 'Статус этой операции уже окончательный — актуализация невозможна.'],
  [104, 'Транзакция не найдена на терминале. Проверьте операцию в истории терминала.'],
  [105, 'Внутренняя ошибка терминала.'],
  [106, 'Оплата заблокирована. На терминале подключена Kaspi Kassa поверх интеграции — отключите её.'],
  [107, STILL_BUSY_TEXT],
  [108, 'Терминал не смог начать операцию. Попробуйте ещё раз или перезагрузите терминал.'],
]);

/**
 * A gap here does no harm: while polling, the till shows a sub-status without a label as it came.
 */
export const SUBSTATUS_LABELS = new Map([
  ['Initialize', 'Инициализация...'],
  ['WaitUser', 'Ожидание клиента (скан QR или карта)...'],
  ['WaitForQrConfirmation', 'Ожидание подтверждения QR в приложении...'],
  ['ProcessingCard', 'Обработка карточной операции...'],
  ['WaitForPinCode', 'Ожидание ввода PIN-кода...'],
  ['ProcessRefund', 'Выполнение возврата...'],
  ['QrTransactionSuccess', 'Успешная оплата QR'],
  ['QrTransactionFailure', 'Ошибка оплаты QR'],
  ['CardTransactionSuccess', 'Успешная оплата картой'],
  ['CardTransactionFailure', 'Ошибка оплаты картой'],
  ['ProcessCancelled', 'Операция отменена'],
]);

/**
 * Only a closed port gets different advice for each mode. A message that fits none of the patterns
 * is returned unchanged, so a ready-made text can pass through here, too.
 */
export function _terminalNetErrorText(
  message: string,
  terminal: TerminalRecord,
  mode: ErrorMode = 'payment',
): string {
  const address = terminalAddress(terminal);
  // The first phrase is the one that requestKaspi puts into its own timeout error. The two must
  // stay the same, or the cashier would read the raw English words.
  if (/Terminal request timeout|ETIMEDOUT/i.test(message)) {
    return `Касса не дождалась ответа от терминала ${address}. Проверьте, что он в той же сети и не занят другой операцией.`;
  }
  if (/ECONNREFUSED/i.test(message)) return closedPortText(address, mode);
  if (/E(HOST|NET)(UNREACH|DOWN)/i.test(message)) {
    return `Нет маршрута до ${address} — касса и терминал в разных сетях. Проверьте IP кассы: он должен быть в той же подсети, что и терминал.`;
  }
  return message;
}

function closedPortText(address: string, mode: ErrorMode): string {
  if (mode === 'setup') {
    return (
      `Терминал ${address} не принимает подключение кассы. Перезагрузите терминал и дождитесь экрана оплаты. ` +
      'Если подключаете впервые — на терминале: Панель администратора → Защита интеграции → «Настроить доступ».'
    );
  }
  // Each variant brings its own punctuation, because the sentence before it is left open. Only a
  // payment can be taken on the terminal and then recorded by hand, so a refund is told to try
  // again.
  const nextAdvice =
    mode === 'refund'
      ? ' и повторите возврат. Не помогло —'
      : '. Не помогло — примите оплату прямо на терминале и нажмите «Клиент оплатил на терминале», а';
  return (
    `Терминал ${address} не отвечает кассе. Посмотрите на экран терминала — он должен показывать экран оплаты. ` +
    `Перезагрузите терминал${nextAdvice} со связью поможет Kaspi: 2323 (бесплатно с мобильного).`
  );
}

/**
 * True makes the till renew the token and send the same request again, even a payment. So this
 * must hold only for answers that show the token was refused, not for a broken connection.
 */
export function _isTokenExpiredResp(answer: KaspiAnswer | null): boolean {
  // A bare string would make the "in" check below throw, so everything that is not a record leaves
  // here.
  if (!answer || !isRecord(answer as unknown) || answer.error) return false;
  // The status alone is not enough: 403 counts only together with a raw body, and { statusCode:
  // 403 } does not.
  if ('raw' in answer && [401, 403].includes(Number(answer.statusCode))) return true;
  return /session expires/i.test(`${answer.errorText ?? ''} ${answer.message ?? ''}`);
}

/** Empty when the answer contains no reason for a refusal. */
export function _terminalApiErrorText(answer: KaspiAnswer): string {
  // Comes first, because an answer with the message "Session expires" would otherwise reach the
  // cashier in those words.
  if (_isTokenExpiredResp(answer)) {
    return 'Токен терминала истёк, продлить его не удалось. Откройте «Терминал» и нажмите «Регистрировать».';
  }
  const { statusCode, message, errorText } = answer;
  // A missing code becomes NaN and finds nothing. Empty parts are dropped before joining, so 107
  // with "P-17" gives both, and 110 with "Нет бумаги" gives only the message, without a leading
  // space.
  const knownText = [_FRIENDLY_TERMINAL_ERRORS.get(Number(statusCode)), message].filter(Boolean).join(' ');
  // The terminal's errorText is a last resort: 105 with "Kernel panic" shows only the known text,
  // while 110 with "Paper jam" becomes "Paper jam (код 110)".
  if (knownText || !errorText) return knownText;
  return statusCode ? `${errorText} (код ${statusCode})` : errorText;
}

/** Returns null for a success. An answer is a success when it has the field `expected`. */
export function _terminalDirectError(
  answer: KaspiAnswer | null,
  expected: keyof KaspiAnswer,
  terminal: TerminalRecord,
  mode?: ErrorMode,
): string | null {
  if (!answer) return 'Терминал не ответил';
  if (answer.error) return _terminalNetErrorText(answer.error, terminal, mode);
  // The field decides, not the code: a token next to statusCode 105 is still a success, while an
  // empty token counts as missing.
  return answer[expected] ? null : _terminalApiErrorText(answer) || 'Неожиданный ответ терминала';
}

export function _webProxyErrorText(message?: string): string {
  if (!message) return 'Нет связи';
  // The hint about the network is added only to these two kinds of failure, in capital or small
  // letters. Others, such as "Нет доступа", have nothing to do with where the server stands.
  if (!/Таймаут|Не удалось подключиться/i.test(message)) return message;
  return `${message} Из браузера терминал виден только если сервер стоит в одной сети с ним — настраивайте с кассы (приложение Torvel Касса).`;
}
