/** Prints that show the installer what a printer makes of raw bytes. None of them changes the mode. */
import type { RawSendResult, TransportOptions } from '../../../../../printing/escpos/records.ts';
import { MAKER_SITE } from '../../../../../receipts/addresses.ts';
import { centred, type Line } from '../../../../../receipts/blocks.ts';
import { errorText } from '../../../../../records/result.ts';
import { escposBytesToBase64 } from '../../../lib/base64.ts';
import { showToast } from '../../pos-core/index.ts';
import { control, directField } from '../window/controls.ts';
import { _escposModalOpts, _testSaleData } from '../window/test-print.ts';
import { escposCollect, escposSetStatus, shownWidth } from './block.ts';
import { escposSupported } from './copy.ts';

const OLD_HOST = 'Нужна касса 2.8.0 или новее';
/**
 * Used for the length estimate in escposPrintDump, which rounds after multiplying: 10 tables give
 * 22 cm, 3 tables give 6.6 and so 7 cm.
 */
const CM_PER_TABLE = 2.2;

/**
 * Looks the bridge up at each use and asserts that it exists. This relies on the check in
 * `attempt`, so the function mustn't be called ahead of it.
 */
const host = () => window.DesktopBridge!.escpos!;
const refuse = (why: string) => showToast(why, 'error');
const dateText = () => new Date().toLocaleString('ru-RU');

/**
 * Runs one test print and keeps its errors here: the console gets the whole error under `name`,
 * while the toast and the status line get its text. The promise resolves after a refusal or a
 * caught error too, so it says nothing about success.
 */
async function attempt(name: string, print: () => Promise<void>, kind = 'Прямая'): Promise<void> {
  if (!escposSupported()) return refuse(`${kind} печать доступна только в приложении Torvel Кассир`);
  try {
    // The await keeps the rejection of an asynchronous print inside the try block.
    await print();
  } catch (error) {
    console.error(`escpos ${name}:`, error);
    refuse(`Ошибка: ${errorText(error)}`);
    escposSetStatus(`Ошибка: ${errorText(error)}`);
  }
}

/** Older hosts don't say how much went which way. */
async function sendBytes(bytes: Uint8Array, options: Partial<TransportOptions>): Promise<RawSendResult> {
  // The bytes cross the bridge as base64 text. The field is written after the options, so it
  // always holds the bytes given here.
  const answer = await host().raw!({ ...options, base64: escposBytesToBase64(bytes) });
  // Defaults first, answer second: if the host reports { bytes: 900 }, then 900 is shown, and if
  // it reports no size, the length of the array is. A missing transport is shown as "spooler".
  return { bytes: bytes.length, transport: options.transport || 'spooler', ...answer };
}

/**
 * Needs `success` to be truthy before it reports anything as sent. A failure without an error text
 * is shown as "неизвестная ошибка", so the message never ends in "undefined".
 */
export function escposHandleResult(answer: RawSendResult | undefined, sent: string): void {
  if (!answer?.success) {
    const error = answer?.error || 'неизвестная ошибка';
    refuse(`Не напечаталось: ${error}`);
    escposSetStatus(`Ошибка: ${error}`);
    return;
  }
  const { missing, bytes, transport } = answer;
  showToast(sent, 'success');
  // An empty list of missing characters counts as none, so the status then shows the size and the
  // transport.
  const more = missing?.length
    ? `нет в таблице: ${missing.join(' ')}`
    : `отправлено ${bytes} байт (${transport})`;
  escposSetStatus(`${sent} · ${more}`);
}

export const escposPrintProbe = () =>
  attempt('probe', async () => {
    const options = escposCollect();
    escposSetStatus('Отправляем пробный лист...');
    // `own` needs both a host with `raw` and a builder on the page. If either is absent, the next
    // line falls back to the host's own probe print.
    const own = host().raw && window.escposBuildProbeBytes?.({ ...options, dateStr: dateText() });
    const answer = await (own ? sendBytes(own.bytes, options) : host().probe!(options));
    escposHandleResult(answer, 'Пробный лист отправлен');
  });

export const escposPrintChineseProbe = () =>
  attempt('chinese probe', async () => {
    // Both conditions lead to the same message, and the return leaves the status line as it was.
    if (!host().raw || !window.escposBuildChineseProbeBytes) return refuse(OLD_HOST);
    const options = escposCollect();
    escposSetStatus('Отправляем пробы T1–T8...');
    // The date goes in without its seconds; the pattern matches only a colon and two digits at the
    // very end.
    const { bytes } = window.escposBuildChineseProbeBytes({
      ...options,
      dateStr: dateText().replace(/:\d\d$/, ''),
    });
    escposHandleResult(await sendBytes(bytes, options), 'Пробы T1–T8 отправлены — сфотографируйте ленту');
  });

export const escposPrintDump = () =>
  attempt('dump', async () => {
    const options = escposCollect();
    // Empty or unreadable input becomes 0, which is also the lowest default.
    const from = Number.parseInt(directField('escposDumpFrom'), 10) || 0;
    const last = Number.parseInt(directField('escposDumpTo'), 10);
    // Unlike the first bound, this one can't use `||`: an entered 0 must stay 0, so that 0..0
    // dumps a single table.
    const to = Number.isNaN(last) ? 47 : last;
    // The range is inclusive: 16..19 is 4 tables. The lower limit of 0 keeps the announced count
    // and length from going negative.
    const tables = Math.max(0, to - from + 1);
    const cm = Math.round(tables * CM_PER_TABLE);
    showToast(`Дамп ${tables} таблиц — около ${cm} см ленты`, 'info');
    escposSetStatus(`Отправляем дамп таблиц n=${from}..${to} (~${cm} см ленты)...`);
    escposHandleResult(await host().codepageDump!({ ...options, from, to }), 'Дамп таблиц отправлен');
  });

/** As the window is set at this moment; nothing is saved. */
export const escposPrintRasterTest = () => attempt('raster test', printRasterTest, 'Чёткая');

async function printRasterTest(): Promise<void> {
  const { escposBuildRasterBytes, escposSaleDoc } = window;
  // The checks run before the status changes, so a refusal doesn't leave the text about drawing on
  // the screen.
  if (!host().raw) return refuse(OLD_HOST);
  if (!escposBuildRasterBytes || !escposSaleDoc) return refuse('Интерфейс кассы устарел — обновите страницу');
  const options = _escposModalOpts(control('printerSelect').value, shownWidth());
  escposSetStatus('Рисуем тестовый чек по точкам...');
  const doc: Line[] = [
    centred('*** ТЕСТОВЫЙ ЧЕК ***', { bold: true }),
    centred('чёткая печать'),
    centred('не фискальный'),
    ...escposSaleDoc(_testSaleData()),
    { t: 'qr', v: `https://${MAKER_SITE}` },
    centred('QR рисует сам принтер'),
  ];
  // The clock covers only the building of the picture. Sending is left out, so the figure doesn't
  // depend on the connection to the printer.
  const start = performance.now();
  // The test is drawn with font 0 whatever the window shows, because this field comes after the
  // spread options.
  const { bytes, dots, cols } = await escposBuildRasterBytes(doc, { ...options, font: 0 });
  const ms = Math.round(performance.now() - start);
  const answer = await sendBytes(bytes, options);
  escposHandleResult(answer, 'Тестовый чек отправлен (чёткая печать)');
  // Leaves the error text of escposHandleResult in place. After a success, the line below replaces
  // the general status with the measurements.
  if (!answer.success) return;
  const size = Math.round(bytes.length / 1024);
  escposSetStatus(`Чёткая печать: ${dots} точек в ряд, ${cols} знаков, ${size} КБ, подготовка ${ms} мс`);
}
