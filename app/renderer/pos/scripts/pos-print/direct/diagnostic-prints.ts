/**
 * Test prints for the person who installs the till. They show what a printer makes of raw bytes. None of them
 * changes the way in which receipts are printed.
 */
import type { RawSendResult, TransportOptions } from '../../../../../printing/escpos/records.ts';
import { MAKER_SITE } from '../../../../../receipts/addresses.ts';
import { centredLine, type PaperLine } from '../../../../../receipts/blocks.ts';
import { errorText } from '../../../../../records/result.ts';
import { escposBytesToBase64 } from '../../../lib/base64.ts';
import { showToast } from '../../pos-core/index.ts';
import { directFieldText, findControl } from '../window/controls.ts';
import { _escposModalOpts, _testSaleData } from '../window/test-print.ts';
import { escposSupported } from './copy.ts';
import { escposCollect, escposSetStatus, shownPaperWidth } from './settings-form.ts';

const OLD_HOST_TEXT = 'Нужна касса 2.8.0 или новее';
/**
 * Paper length estimated for one table. The default range 0..47 gives 48 tables, and 48 × 2.2 =
 * 105.6 is announced as 106 cm.
 */
const CM_PER_TABLE = 2.2;

/**
 * The assertions hold only after escposSupported() has returned true. runDiagnosticPrint checks
 * that before it calls a print function, so call this from inside such a function.
 */
const directPrinting = () => window.DesktopBridge!.escpos!;
const showError = (why: string) => showToast(why, 'error');
const currentDateText = () => new Date().toLocaleString('ru-RU');

/**
 * Common frame of the test prints: it refuses when the desktop bridge is absent, and otherwise
 * runs `print` and turns a failure into a console entry, a toast and a status text. The failure
 * isn't passed on, so a caller can't tell from the promise whether printing worked. `kind` only
 * begins the refusal message.
 */
async function runDiagnosticPrint(name: string, print: () => Promise<void>, kind = 'Прямая'): Promise<void> {
  if (!escposSupported()) return showError(`${kind} печать доступна только в приложении Torvel Кассир`);
  try {
    // Without this await, a rejected promise would leave the function past the catch block and the
    // user would see no error.
    await print();
  } catch (error) {
    console.error(`escpos ${name}:`, error);
    showError(`Ошибка: ${errorText(error)}`);
    escposSetStatus(`Ошибка: ${errorText(error)}`);
  }
}

/** Older hosts don't return how many bytes they have sent and in which way, so both are added here. */
async function sendRawBytes(bytes: Uint8Array, options: Partial<TransportOptions>): Promise<RawSendResult> {
  // `base64` comes after the spread, so a field of the same name in the options can't replace the
  // bytes. The caller must have checked that the host has `raw`.
  const answer = await directPrinting().raw!({ ...options, base64: escposBytesToBase64(bytes) });
  // The answer is spread last, so the host's own values win and these two serve only as defaults.
  // The default size is that of the raw bytes, not of the longer base64 text.
  return { bytes: bytes.length, transport: options.transport || 'spooler', ...answer };
}

/**
 * Reports one answer in the toast and in the status line. An absent answer counts as a failure,
 * just like one without `success`.
 */
export function escposHandleResult(answer: RawSendResult | undefined, sent: string): void {
  if (!answer?.success) {
    const error = answer?.error || 'неизвестная ошибка';
    showError(`Не напечаталось: ${error}`);
    escposSetStatus(`Ошибка: ${error}`);
    return;
  }
  const { missing, bytes, transport } = answer;
  showToast(sent, 'success');
  // Characters that the table lacks matter more to the installer than the size, so they take the
  // place of the byte count. With missing ['Ә', 'Қ'] the status ends in "нет в таблице: Ә Қ".
  const details = missing?.length
    ? `нет в таблице: ${missing.join(' ')}`
    : `отправлено ${bytes} байт (${transport})`;
  escposSetStatus(`${sent} · ${details}`);
}

export const escposPrintProbe = () =>
  runDiagnosticPrint('probe', async () => {
    // escposCollect also saves what the form shows, so pressing this button stores the settings
    // before anything is sent.
    const options = escposCollect();
    escposSetStatus('Отправляем пробный лист...');
    // The page builds the sheet itself if the host accepts raw bytes and the builder is loaded.
    // Otherwise `sheet` is falsy and the host's `probe` gets just the options.
    const sheet =
      directPrinting().raw && window.escposBuildProbeBytes?.({ ...options, dateStr: currentDateText() });
    const answer = await (sheet ? sendRawBytes(sheet.bytes, options) : directPrinting().probe!(options));
    escposHandleResult(answer, 'Пробный лист отправлен');
  });

export const escposPrintChineseProbe = () =>
  runDiagnosticPrint('chinese probe', async () => {
    // This check stands before escposCollect, so a refusal neither saves the form nor changes the
    // status.
    if (!directPrinting().raw || !window.escposBuildChineseProbeBytes) return showError(OLD_HOST_TEXT);
    const options = escposCollect();
    escposSetStatus('Отправляем пробы T1–T8...');
    // The pattern cuts the seconds off the end of the date text: "21.12.2026, 07:00:00" becomes
    // "21.12.2026, 07:00".
    const { bytes } = window.escposBuildChineseProbeBytes({
      ...options,
      dateStr: currentDateText().replace(/:\d\d$/, ''),
    });
    escposHandleResult(await sendRawBytes(bytes, options), 'Пробы T1–T8 отправлены — сфотографируйте ленту');
  });

export const escposPrintDump = () =>
  runDiagnosticPrint('dump', async () => {
    const options = escposCollect();
    const from = Number.parseInt(directFieldText('escposDumpFrom'), 10) || 0;
    const last = Number.parseInt(directFieldText('escposDumpTo'), 10);
    // Zero is a valid last table, so only text that isn't a number falls back to 47. A plain `||`
    // would turn an entered 0 into 47.
    const to = Number.isNaN(last) ? 47 : last;
    // Both ends are included, hence the + 1. A reversed range such as 10..5 would give -4 and is
    // counted as 0.
    const tables = Math.max(0, to - from + 1);
    const cm = Math.round(tables * CM_PER_TABLE);
    showToast(`Дамп ${tables} таблиц — около ${cm} см ленты`, 'info');
    escposSetStatus(`Отправляем дамп таблиц n=${from}..${to} (~${cm} см ленты)...`);
    escposHandleResult(
      await directPrinting().codepageDump!({ ...options, from, to }),
      'Дамп таблиц отправлен',
    );
  });

/** Prints with the settings that the window shows now. It doesn't save them. */
export const escposPrintRasterTest = () => runDiagnosticPrint('raster test', printRasterTest, 'Чёткая');

async function printRasterTest(): Promise<void> {
  const { escposBuildRasterBytes, escposSaleDoc } = window;
  if (!directPrinting().raw) return showError(OLD_HOST_TEXT);
  if (!escposBuildRasterBytes || !escposSaleDoc)
    return showError('Интерфейс кассы устарел — обновите страницу');
  // The options are taken straight from the window, because escposCollect would save them as well.
  const options = _escposModalOpts(findControl('printerSelect').value, shownPaperWidth());
  escposSetStatus('Рисуем тестовый чек по точкам...');
  const doc: PaperLine[] = [
    centredLine('*** ТЕСТОВЫЙ ЧЕК ***', { bold: true }),
    centredLine('чёткая печать'),
    centredLine('не фискальный'),
    ...escposSaleDoc(_testSaleData()),
    { t: 'qr', v: `https://${MAKER_SITE}` },
    centredLine('QR рисует сам принтер'),
  ];
  const start = performance.now();
  // `font: 0` follows the spread and so overrides the font chosen in the form. It applies to the
  // drawing only; sendRawBytes still gets the unchanged options.
  const { bytes, dots, cols } = await escposBuildRasterBytes(doc, { ...options, font: 0 });
  const ms = Math.round(performance.now() - start);
  const answer = await sendRawBytes(bytes, options);
  escposHandleResult(answer, 'Тестовый чек отправлен (чёткая печать)');
  // On a failure the status already holds the error, which the details below would overwrite. On
  // success they deliberately replace the text that escposHandleResult has just set.
  if (!answer.success) return;
  const size = Math.round(bytes.length / 1024);
  escposSetStatus(`Чёткая печать: ${dots} точек в ряд, ${cols} знаков, ${size} КБ, подготовка ${ms} мс`);
}
