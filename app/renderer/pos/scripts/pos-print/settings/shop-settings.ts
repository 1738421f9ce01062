/**
 * Loads the shop's settings for papers from the server. After each answer, some of them are replaced by the
 * till's own values.
 */
import type { PrinterSettings } from '../../../lib/papers.ts';
import { askServer, NO_TIMEOUT, replyError } from '../../../lib/server.ts';
import { printerHealthInit } from '../health/start-health.ts';
import { DEFAULT_FOOTER } from './default-settings.ts';
import { _printAdoptIfNeeded, _printSrvLoaded, updateAutoPrintToggle } from './till-settings.ts';

export const PRINTER_SETTINGS_PATH = '/api/pos/printer-settings';

interface ShopReceiptSettings {
  receipt_paper_width?: number;
  receipt_left_padding?: number;
  receipt_right_padding?: number;
  receipt_shop_name?: string;
  receipt_shop_address?: string;
  receipt_shop_bin?: string;
  receipt_footer_text?: string;
  webkassa_tax_percent?: number;
  vat_rate_by_register?: Record<string, unknown>;
}

export async function loadReceiptSettings(): Promise<void> {
  if (window.isOfflineMode) return;
  const reply = await askServer<{ settings: ShopReceiptSettings }>('/api/settings/receipt', {
    timeoutMs: NO_TIMEOUT,
    notesFailure: false,
  });
  const { success, settings } = reply.answer;
  if (reply.failure) console.error('Ошибка загрузки настроек чека:', reply.failure);
  if (reply.ok && success && settings) {
    receiptSettings = {
      paper_width: settings.receipt_paper_width || 58,
      left_padding: settings.receipt_left_padding ?? 0,
      right_padding: settings.receipt_right_padding ?? 2,
      shop_name: settings.receipt_shop_name ?? '',
      shop_address: settings.receipt_shop_address ?? '',
      shop_bin: settings.receipt_shop_bin ?? '',
      footer_text: settings.receipt_footer_text || DEFAULT_FOOTER,
      vat_rate: settings.webkassa_tax_percent ?? 0,
      vat_rate_by_register: settings.vat_rate_by_register ?? {},
    };
    _printSrvLoaded.receipt = true;
  }
  await _printAdoptIfNeeded();
}

export async function initPrinterSettings(): Promise<void> {
  // Apply the till's own values now, before the server answers. Otherwise a receipt might not be printed
  // while the server is slow, because automatic printing is off by default.
  const tillSettingsApplied = _printAdoptIfNeeded();
  if (!window.isOfflineMode) await loadPrinterSettings(NO_TIMEOUT, 'Ошибка загрузки настроек принтера:');
  await tillSettingsApplied;
  printerHealthInit();
}

export async function loadPrinterSettings(timeoutMs: number, errorPrefix: string): Promise<void> {
  const reply = await askServer<PrinterSettings>(PRINTER_SETTINGS_PATH, {
    timeoutMs,
    notesFailure: timeoutMs !== NO_TIMEOUT,
  });
  // The answer itself is the settings object. So check that it is not an error: used as settings, an error
  // would switch automatic printing off.
  if (reply.ok && reply.answer.success !== false && !reply.answer.error) {
    printerSettings = reply.answer;
    _printSrvLoaded.printer = true;
    updateAutoPrintToggle();
  } else console.error(errorPrefix, reply.answer.error ?? replyError(reply));
  await _printAdoptIfNeeded();
}
