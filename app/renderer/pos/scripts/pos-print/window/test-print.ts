/** Prints a test receipt with the settings that the window shows now. It doesn't save them. */
import { centredLine } from '../../../../../receipts/blocks.ts';
import type { PaperSale } from '../../../../../receipts/sale.ts';
import { errorText } from '../../../../../records/result.ts';
import { currentCashier } from '../../../lib/context.ts';
import { currentTape } from '../../../lib/papers.ts';
import { showToast } from '../../pos-core/index.ts';
import { printerHelperAvailable } from '../health/printer-health.ts';
import { _printHtmlDocument, canHostPrint, printInWindow } from '../print-document.ts';
import { saleHtml } from '../sale-receipt.ts';
import { chosenPrintMode, chosenSettings, directFieldText } from './controls.ts';

/**
 * The sums agree with each other, so the test paper looks like a real sale: 0.352 × 6900 = 2428.8,
 * the items add up to 180 + 2428.8 + 650 = 3258.8, and 5000 − 3258.8 leaves 1741.2 as change. The
 * goods include a fractional weight and a name with the Kazakh letter Қ, which is outside the
 * Russian alphabet.
 */
export function _testSaleData(): PaperSale {
  return {
    receipt_number: 'ТЕСТ',
    payment_method: 'cash',
    cashier_name: currentCashier()?.display_name || currentCashier()?.name || 'Тест',
    total: 3258.8,
    received: 5000,
    change: 1741.2,
    items: [
      { name: 'Хлеб белый', quantity: 1, price: 180, total: 180, unit: 'шт.' },
      { name: 'Сыр Ламбер, вес', quantity: 0.352, price: 6900, total: 2428.8, unit: 'кг.' },
      { name: 'Қант 1 кг (сахар)', quantity: 1, price: 650, total: 650, unit: 'шт.' },
    ],
  };
}

/**
 * Collects the direct printing options from the window's fields, saved or not. An empty field
 * gives NaN as a number, so `||` puts the default in its place. For the port and the baud rate, 0
 * is replaced as well.
 */
export function _escposModalOpts(printerName: string, paperWidth: number) {
  const wholeNumberIn = (id: string) => Number.parseInt(directFieldText(id), 10);
  return {
    transport: directFieldText('escposTransport') || 'spooler',
    printerName,
    host: directFieldText('escposHost'),
    port: wholeNumberIn('escposPort') || 9100,
    path: directFieldText('escposPath'),
    baudRate: wholeNumberIn('escposBaud') || 9600,
    paperWidth,
    font: wholeNumberIn('escposFont') || 0,
    // 0 is a valid character table, so only a missing number gets the default.
    codepage: Number.isNaN(wholeNumberIn('escposCodepage')) ? 7 : wholeNumberIn('escposCodepage'),
    encoding: directFieldText('escposEncoding') || 'cp866',
    cut: directFieldText('escposCut') === '1',
    drawer: directFieldText('escposDrawer') === '1',
  };
}

/**
 * Tries the chosen mode first, but only if the host and the page have what it needs. Otherwise
 * modes "1" and "2" fall through to the driver, and then to the oldest way. The awaits matter:
 * without them, a rejected print would miss the `catch` and show no message.
 */
export async function testPrintReceipt(): Promise<void> {
  const host = window.DesktopBridge;
  const mode = chosenPrintMode();
  try {
    if (mode === '2' && host?.escpos?.raw && window.escposPrintRasterTest)
      await window.escposPrintRasterTest();
    else if (mode === '1' && host?.escpos?.printDoc && window.escposSaleDoc) await printInPrinterFont();
    else if (canHostPrint()) printThroughDriver();
    else await _testPrintReceiptLegacy();
  } catch (error) {
    showToast(`Ошибка: ${errorText(error)}`, 'error');
  }
}

/**
 * The caller has already checked that `escposSaleDoc` and `printDoc` exist, so the `!` marks below
 * rely on being called from there.
 */
async function printInPrinterFont(): Promise<void> {
  const { printer_name, paper_width } = chosenSettings();
  const options = _escposModalOpts(printer_name, paper_width);
  const heading = [centredLine('*** ТЕСТОВЫЙ ЧЕК ***', { bold: true }), centredLine('не фискальный')];
  const doc = [...heading, ...window.escposSaleDoc!(_testSaleData())];
  const { success, error } = await window.DesktopBridge!.escpos!.printDoc!({ doc, ...options });
  // The notice names the settings that were used: with table 7 and font 1 it reads "табл. 7, шрифт
  // B". Any font other than 1 is shown as A.
  const how = `табл. ${options.codepage}, шрифт ${options.font === 1 ? 'B' : 'A'}`;
  if (success) showToast(`Тестовый чек отправлен напрямую: ${how}`, 'success');
  else showToast(`Не напечаталось: ${error || 'неизвестная ошибка'}`, 'error');
}

function printThroughDriver(): void {
  const { printer_name, paper_width, left_padding, right_padding } = chosenSettings();
  // The window's values come after the spread, so they replace the width and paddings of the
  // current tape. That is how choices that aren't saved yet reach the paper.
  const tape = { ...currentTape(), width: paper_width, left: left_padding, right: right_padding };
  _printHtmlDocument(saleHtml(_testSaleData(), tape), paper_width, { printerName: printer_name });
}

/** For an ordinary browser, and for an old host that can print only its own test page. */
async function _testPrintReceiptLegacy(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.testPrint) {
    showToast('Откроется диалог печати браузера', 'info');
    return printInWindow(testPageHtml(), 'width=300,height=400');
  }
  showToast('Отправка на принтер...', 'info');
  const { printer_name, paper_width } = chosenSettings();
  // The host gets only the printer's name and the width, so the paddings in the window have no
  // effect on this test.
  const { success, error } = await host.testPrint({ printerName: printer_name, paperWidth: paper_width });
  if (!success) showToast(`Ошибка печати: ${error || 'неизвестная'}`, 'error');
  else if (!printerHelperAvailable()) showToast('Тестовая страница отправлена', 'success');
  else
    showToast(
      'Тестовая страница отправлена. Застрянет в очереди Windows — касса скажет почему',
      'success',
      5000,
    );
}

/**
 * A function rather than a constant, so that the time on the page is the time of the print.
 * `border-box` keeps the body's padding inside the 56 mm.
 */
const testPageHtml = () => `<!doctype html><html lang="ru"><meta charset="utf-8"><title>Тест</title><style>
@page { size: 56mm auto; margin: 0; }
body { box-sizing: border-box; width: 56mm; margin: 0; padding: 2px; text-align: center;
  font: 600 14px Arial, Helvetica, sans-serif; }
hr { border: 0; border-top: 1px dashed #000; }
</style><b>ТЕСТОВАЯ ПЕЧАТЬ</b><hr>Torvel<br>${new Date().toLocaleString('ru-RU')}<hr>Принтер работает!</html>`;
