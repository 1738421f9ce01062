/*
 * Turns Halyk answers and connection errors into the Russian sentences that the cashier reads. One
 * function sums up an operation, one explains a decline and one explains a failed connection. They
 * keep no state between calls. The last two go through their tests from top to bottom and the
 * first match wins, so the order of the tests is part of the logic.
 */
import type { TerminalRecord } from '../../../../../records/terminal.ts';
import { isDesktop } from '../../../lib/context.ts';
import type { OperationKind } from '../operation.ts';
import { terminalAddress } from '../terminals.ts';
import {
  _halykChannel,
  _halykKind,
  _halykOk,
  _halykReceiptDate,
  _halykRespAmount,
  asText,
  HALYK_MIN_EXE,
  type HalykAnswer,
} from './answer.ts';

/** For example "оплата 4350 ₸, 05.03.26 14:07, Halyk QR". Empty when there is nothing to describe. */
export function _halykDescribe(d: HalykAnswer): string {
  const amount = asText(_halykRespAmount(d));
  const date = asText(d.dateTime) || _halykReceiptDate(d.receiptInfo);
  // "4350" becomes "4350 ₸", but an amount with other characters, such as "4350 KZT", stays as it
  // is. A date like "05.03.26. 14:07:33" is cut to "05.03.26 14:07", and one of another form is
  // left unchanged. Empty pieces drop out.
  const pieces = [
    /^[\d\s.,]+$/.test(amount) ? `${amount} ₸` : amount,
    date.replace(/^(\d\d\.\d\d\.\d\d)\.?\s*(\d\d?:\d\d).*/, '$1 $2'),
    asText(d.cardNo) ? `карта ${asText(d.cardNo)}` : _halykChannel(d)?.label,
  ].filter(Boolean);
  const description = pieces.join(', ') || (asText(d.tagRRN) && `операция № ${asText(d.tagRRN)}`);
  // An empty description is returned without the prefix, so callers can test it with `&&`.
  return description && { refund: 'возврат ', purchase: 'оплата ', '': '' }[_halykKind(d)] + description;
}

export function _halykDeclineText(d: HalykAnswer, operation: OperationKind): string {
  const what = operation === 'refund' ? 'возврат' : 'оплату';
  const [msg, status] = [asText(d.msg), asText(d.status)];
  // Comes first because such an answer is no decline: the request was accepted, but the money is
  // not confirmed.
  if (_halykOk(d)) return `Терминал ещё не подтвердил ${what}${status && ` (статус «${status}»)`}.`;
  if (/cancel/i.test(msg)) return 'Операция отменена на терминале.';
  if (/time\s*out/i.test(msg)) return `Терминал не дождался клиента. Сообщение терминала: «${msg}».`;
  if (msg) return `Терминал не провёл ${what}. Сообщение терминала: «${msg}».`;
  return `Терминал не провёл ${what} (код ${asText(d.result) || '—'}).`;
}

/**
 * Added only when the till could not connect to the terminal. If the terminal may have got the request, money
 * may have moved. Then the cashier must not be sent to the terminal's own menu.
 */
const manualAdvice = {
  setup: ' Порядок настройки — кнопка «Инструкция» вверху окна.',
  refund: ' Возврат можно сделать на самом терминале и нажать «Возврат сделан на терминале».',
  payment: ' Оплату можно принять прямо на терминале и нажать «Без терминала».',
};

/**
 * `mode` picks the advice, which is added only to the two kinds of failed `connect`.
 */
export function _halykNetErrorText(
  error: string,
  terminal: TerminalRecord,
  mode: keyof typeof manualAdvice,
): string {
  const address = terminalAddress(terminal);
  if (error === 'NO_CHANNEL') {
    return isDesktop()
      ? `Эта версия программы кассы не умеет работать с терминалом Halyk. Обновите её до ${HALYK_MIN_EXE} или новее: Доп. функции → «Обновление».`
      : 'Терминал Halyk работает только из программы «Torvel Касса» — браузер не видит локальную сеть магазина.';
  }
  if (/connect ECONNREFUSED/i.test(error)) {
    return `Терминал Halyk ${address} не принимает подключение кассы. На терминале должен быть включён «Режим кассы» и открыто приложение приёма оплаты. Перезагрузите терминал.${manualAdvice[mode]}`;
  }
  // Must stay above the general timeout test. "connect ETIMEDOUT" matches here and gets the
  // advice, while a plain "ETIMEDOUT" goes on to the timeout text without it.
  if (/connect E((HOST|NET)(UNREACH|DOWN)|TIMEDOUT)/i.test(error)) {
    return `Касса не нашла терминал Halyk по адресу ${address}. Проверьте, что терминал включён, экран не погас, он в той же сети, что и касса, и его IP не изменился.${manualAdvice[mode]}`;
  }
  if (/Неверный IP|EBADIP/i.test(error)) {
    // Shows the address as it was entered in the settings, so that the cashier can compare it.
    return `У терминала в настройках неверный IP-адрес (${terminal.ip_address || '—'}). Откройте «Терминал» → «Изменить» и впишите адрес с экрана терминала.`;
  }
  if (/Terminal request timeout|ETIMEDOUT/i.test(error)) {
    return `Касса не дождалась ответа терминала Halyk ${address}. Посмотрите на его экран: он мог погаснуть или остаться на прошлой операции.`;
  }
  if (/ECONNRESET|socket hang up|EPIPE|aborted/i.test(error)) {
    return `Связь с терминалом Halyk ${address} оборвалась посреди операции.`;
  }
  if (error.startsWith('BAD_RESPONSE')) {
    return `Терминал ${address} ответил не так, как ждёт касса. Проверьте, что это терминал Halyk и на нём включён «Режим кассы».`;
  }
  // An error that no test knows is shown in its raw form.
  return `Нет связи с терминалом Halyk ${address}: ${error}`;
}
