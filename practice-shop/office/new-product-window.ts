/*
 * Builds the HTML of the window for a new product. The names of its fields are the keys that
 * `createProduct` reads from the request, and the units and categories offered here come from the
 * same lists that it checks against. Fields without a `name`, such as the purchase price and the
 * markup, are not part of the form's data and only help with the calculation in the window.
 */
import { randomUUID } from 'node:crypto';
import { suggestedGoods } from '../goods/suggested-goods.ts';
import type { Call } from '../http.ts';
import { findProductByCode } from '../products.ts';
import { optionTags } from './list-markup.ts';
import { listCategories, UNITS } from './products.ts';

/**
 * The label encloses its control, so the two are connected without a `for` attribute. `width`
 * becomes the number in the `span-` class.
 */
const labelledField = (label: string, control: string, width = 2) =>
  `<label class="span-${width}"><span class="label">${label}</span>${control}</label>`;

/**
 * `more` is inserted as raw attributes, and a field takes part in the form's data only if a `name`
 * is given there. Because of `step="any"` the browser accepts fractions, which suits the stock. A
 * fractional sale price passes here too, but `createProduct` refuses it.
 */
const amountField = (id: string, more: string) =>
  `<input class="field" id="new-product-${id}" type="number" min="0" step="any" ${more}>`;

/** The site's `utils` script finds the fields by the ids in this HTML. */
export function newProductWindow({ db }: Call): string {
  // The example is the first suggested product whose barcode is not yet taken in this shop, since
  // `createProduct` would refuse a taken one. When all of them are taken, the placeholder stays
  // empty.
  const example = suggestedGoods.find(({ barcode }) => !findProductByCode(db, barcode));
  const units = optionTags(UNITS.map((unit) => [unit, unit]));
  // Only the purchase price and the markup carry this handler. Typing a sale price does not start
  // the calculation, so a price entered by hand is not replaced at once.
  const recalculate = 'oninput="calculateNewProductSalePrice()"';
  // Each opened window gets a new `client_token`. `createProduct` takes a digest of the whole
  // body, token included, so the same form sent twice counts as one request, while two windows
  // with equal contents are two. The hidden `additional_code` holds the extra codes separated by
  // semicolons, and `code_entry` is only the place to type one, but it is also the field name that
  // comes back when an extra code is refused. A quick category, if chosen, takes priority over the
  // ordinary category. `onsubmit` stops the browser's own submission, so saving goes through the
  // button.
  return `<div class="modal-overlay show" id="add-product-modal">
<form class="modal" id="add-product-form" role="dialog" aria-modal="true" aria-label="Новый товар" autocomplete="off" onsubmit="return false">
<input type="hidden" name="client_token" value="${randomUUID()}">
<input type="hidden" name="additional_code" id="new-product-additional-code">
<div class="modal-header"><h2 class="modal-title">Новый товар</h2>
  <button class="modal-close" type="button" aria-label="Закрыть" onclick="closeAddProductModal()"><span class="icon icon-x"></span></button>
</div>
<div class="tabs">
  <button class="tab tab-btn active" type="button" onclick="switchAddProductTab('main')">Основное</button>
  <button class="tab tab-btn" type="button" onclick="switchAddProductTab('more')">Коды и быстрый товар</button>
</div>
<div class="modal-body">
  <div class="tab-content active" id="add-product-tab-main">
    ${labelledField(
      'Штрихкод',
      `<input class="field" id="new-product-barcode" name="barcode" placeholder="${example ? `Например, ${example.barcode}` : ''}"
        oninput="checkGlobalProductSuggestion(this.value.trim())">`,
      4,
    )}
    <button class="btn span-2" type="button" onclick="generateBarcodeFor('new-product-barcode')">Создать код</button>
    <button class="note span-6 hidden" id="global-suggestion-banner" type="button" onclick="takeSuggestion()">
      <span class="icon icon-globe"></span><span id="global-suggestion-name"></span><b class="push-right">Подставить</b>
    </button>
    ${labelledField('Название', '<input class="field" id="new-product-name" name="name" maxlength="200">', 6)}
    ${labelledField('Категория', `<select class="field" id="new-product-global-category-id" name="category_id">${optionTags([['', 'Без категории'], ...listCategories(db)])}</select>`, 3)}
    ${labelledField('Единица', `<select class="field" id="new-product-unit" name="unit" onchange="onModalUnitChange()">${units}</select>`, 1)}
    ${labelledField('Остаток', amountField('stock', 'name="stock_quantity" placeholder="0"'), 1)}
    ${labelledField('№ на весах', '<input class="field" id="new-product-scales-number" readonly tabindex="-1">', 1)}
    ${labelledField('Закупочная цена, ₸', amountField('purchase-price', recalculate))}
    ${labelledField('Наценка, %', amountField('markup', `value="25" ${recalculate}`))}
    ${labelledField('Цена продажи, ₸', amountField('sale-price', 'name="sale_price"'))}
  </div>
  <div class="tab-content" id="add-product-tab-more">
    ${labelledField(
      'Дополнительные коды: касса находит по ним, пока она на связи',
      `<input class="field" id="new-product-additional-code-input" name="code_entry" placeholder="Код и Enter"
        onkeydown="handleModalCodeInput(event)">`,
      4,
    )}
    <button class="btn span-2" type="button" onclick="generateModalCode()">Добавить новый</button>
    <div class="span-6" id="modal-additional-codes-tags"></div>
    <label class="span-6 choice">
      <input class="switch" type="checkbox" name="is_quick" onchange="toggleAddProductQuickCategory(this.checked)">
      Показывать среди быстрых товаров
    </label>
    <label class="span-4" id="add-quick-category-group" style="display: none"><span class="label">Группа: она станет категорией товара</span>
      <select class="field" id="new-product-quick-category-id" name="quick_category_id"><option value="">Без категории</option></select>
    </label>
  </div>
</div>
<p class="note note-error" id="add-product-error" role="alert" hidden></p>
<div class="modal-footer">
  <button class="btn" type="button" onclick="closeAddProductModal()">Отмена</button>
  <button class="btn btn-main" id="save-product" type="button" onclick="saveProduct()">Сохранить</button>
</div>
</form>
</div>`;
}
