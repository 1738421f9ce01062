/*
 * Compares whole messages, word for word, with what the cashier should read after a lost
 * connection, an error code or a dead token. The table takes four text functions through their
 * branches, and two shorter tests add the remaining codes and the answers that must not pass for
 * an expired token. Nothing is mocked and the cases share only constants, so their order does not
 * matter.
 */
import { expect, test } from 'vitest';
import {
  _isTokenExpiredResp,
  _terminalApiErrorText as api,
  _terminalDirectError as direct,
  _terminalNetErrorText as net,
  _webProxyErrorText as web,
} from './texts.ts';

/**
 * There is no port here, yet the expected texts show 8080: that is the default address. The refund
 * case adds port 9090 to prove that a port of the record's own wins.
 */
const terminal = { id: 1, ip_address: '10.0.0.5' };
/**
 * The address in this error differs from the terminal's on purpose. The expected texts name the
 * terminal's own, so they prove that the address comes from the record and not from the error.
 */
const refusedConnection = 'connect ECONNREFUSED 10.9.9.9:1234';
const EXPIRED_TOKEN =
  'Токен терминала истёк, продлить его не удалось. Откройте «Терминал» и нажмите «Регистрировать».';
/**
 * Has no full stop at the end, because a payment continues it with a new sentence and a refund
 * with "и повторите возврат".
 */
const LOOK_AT_TERMINAL =
  'Терминал 10.0.0.5:8080 не отвечает кассе. Посмотрите на экран терминала — он должен показывать экран оплаты. Перезагрузите терминал';
const CALL_KASPI = 'со связью поможет Kaspi: 2323 (бесплатно с мобильного).';
const NOT_FROM_BROWSER =
  ' Из браузера терминал виден только если сервер стоит в одной сети с ним — настраивайте с кассы (приложение Torvel Касса).';

// The calls in the rows run while the table is being built, before the first case starts. If one
// of them throws, the whole file fails instead of a single row. The first column only names the
// case. Some inputs vary the form on purpose: "enetdown" in small letters, and the code 107 as a
// string.
test.each<[string, string | null, string | null]>([
  [
    'no answer in time',
    net('Terminal request timeout', terminal),
    'Касса не дождалась ответа от терминала 10.0.0.5:8080. Проверьте, что он в той же сети и не занят другой операцией.',
  ],
  [
    'a closed port, in a payment',
    net(refusedConnection, terminal),
    `${LOOK_AT_TERMINAL}. Не помогло — примите оплату прямо на терминале и нажмите «Клиент оплатил на терминале», а ${CALL_KASPI}`,
  ],
  [
    'a closed port, in a refund',
    net(refusedConnection, { ...terminal, port: 9090 }, 'refund'),
    `${LOOK_AT_TERMINAL.replace('8080', '9090')} и повторите возврат. Не помогло — ${CALL_KASPI}`,
  ],
  [
    'a closed port, in the settings',
    direct({ error: refusedConnection }, 'terminalId', terminal, 'setup'),
    'Терминал 10.0.0.5:8080 не принимает подключение кассы. Перезагрузите терминал и дождитесь экрана оплаты. ' +
      'Если подключаете впервые — на терминале: Панель администратора → Защита интеграции → «Настроить доступ».',
  ],
  ...['EHOSTUNREACH', 'ENETUNREACH', 'EHOSTDOWN', 'enetdown'].map((code): [string, string, string] => [
    code,
    net(`connect ${code}`, terminal),
    'Нет маршрута до 10.0.0.5:8080 — касса и терминал в разных сетях. Проверьте IP кассы: он должен быть в той же подсети, что и терминал.',
  ]),
  ['another fault of the line', net('socket hang up', terminal), 'socket hang up'],

  [
    '107 with details',
    api({ statusCode: '107', message: 'P-17' }),
    'На терминале ещё выполняется предыдущая операция. Дождитесь её завершения или отмените на терминале. P-17',
  ],
  ['105', api({ statusCode: 105, errorText: 'Kernel panic' }), 'Внутренняя ошибка терминала.'],
  ['an unknown code', api({ statusCode: 110, errorText: 'Paper jam' }), 'Paper jam (код 110)'],
  [
    'an unknown code with details',
    api({ statusCode: 110, message: 'Нет бумаги', errorText: 'Paper jam' }),
    'Нет бумаги',
  ],
  ['words without a code', api({ errorText: 'Paper jam' }), 'Paper jam'],
  ['a dead token', api({ statusCode: 999, errorText: 'Session expires' }), EXPIRED_TOKEN],
  ['a dead token, told by a page', api({ statusCode: 403, raw: '<h1>403</h1>' }), EXPIRED_TOKEN],
  ['a dead token, told within the data', api({ message: 'Session expires' }), EXPIRED_TOKEN],
  ['nothing to tell', api({}), ''],

  ['a success', direct({ accessToken: 'A-1', statusCode: 105 }, 'accessToken', terminal), null],
  ['an empty field', direct({ accessToken: '' }, 'accessToken', terminal), 'Неожиданный ответ терминала'],
  ['no answer', direct(null, 'accessToken', terminal), 'Терминал не ответил'],

  [
    'a server that can’t see the terminal',
    web('Таймаут терминала.'),
    `Таймаут терминала.${NOT_FROM_BROWSER}`,
  ],
  ['the same in other words', web('не удалось подключиться'), `не удалось подключиться${NOT_FROM_BROWSER}`],
  ['another fault of the server', web('Нет доступа'), 'Нет доступа'],
  ['a server that says nothing', web(''), 'Нет связи'],
])('each answer or error of the terminal becomes a text for the cashier: %s', (_, told, words) => {
  // The comparison is strict, so null for a success can't be mixed up with the empty text for an
  // answer that has nothing to tell.
  expect(told).toBe(words);
});

// 105 and 107 are missing from this list because the table above already has them, together with
// extra fields.
test('each error code of the terminal has its own text', () => {
  const told = [100, 101, 102, 103, 104, 106, 108].map((statusCode) => api({ statusCode }));
  expect(told).toEqual([
    'Нет интернета у терминала.',
    'Операция не найдена. Возможно, истёк срок хранения (24 часа) или операция не была начата.',
    'Этот метод оплаты не поддерживает актуализацию статуса.',
    'Статус этой операции уже окончательный — актуализация невозможна.',
    'Транзакция не найдена на терминале. Проверьте операцию в истории терминала.',
    'Оплата заблокирована. На терминале подключена Kaspi Kassa поверх интеграции — отключите её.',
    'Терминал не смог начать операцию. Попробуйте ещё раз или перезагрузите терминал.',
  ]);
});

test('other errors do not count as an expired token', () => {
  // Each answer lacks one condition: 403 comes without a raw page, the raw page comes with 500,
  // and the right words stand in a network error instead of an answer. Null stands for no answer
  // at all.
  const answers = [{ statusCode: 403 }, { statusCode: 500, raw: '' }, { error: 'session expires' }, null];
  expect(answers.filter(_isTokenExpiredResp)).toEqual([]);
});
