import type { PrinterSettings, ReceiptSettings } from '../../../lib/papers.ts';

export const DEFAULT_FOOTER = 'Спасибо за покупку!';

const emptyShopFields = { shop_name: '', shop_address: '', shop_bin: '' };

// These values are used until the settings of the shop and of this till are loaded.
Object.assign(globalThis, {
  receiptSettings: {
    ...emptyShopFields,
    paper_width: 58,
    left_padding: 0,
    right_padding: 2,
    footer_text: DEFAULT_FOOTER,
    vat_rate: 0,
  } satisfies ReceiptSettings,
  printerSettings: {
    ...emptyShopFields,
    auto_print: false,
    printer_name: '',
    paper_width: 58,
    footer_text: '',
  } satisfies PrinterSettings,
});
