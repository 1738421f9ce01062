/*
 * Opens the new-product window and saves its form. The markup is fetched on each opening, so
 * `productForm` looks the form up anew. A successful save clears the list's search and filters,
 * which could otherwise hide the new product.
 */
import { showWholeList } from './list.js';
import { fetchMarkup, NO_ANSWER_TEXT, postJson } from './requests.js';

const productForm = () => document.getElementById('add-product-form');

export async function openNewProduct() {
  const markup = await fetchMarkup('/products/new');
  // Checked after the wait: two quick clicks both send a request, but only the first answer adds a
  // form.
  if (productForm()) return;
  if (markup === null) return void showToast(NO_ANSWER_TEXT, 'error');
  document.body.insertAdjacentHTML('beforeend', markup);
  initAddProductModal();
  loadQuickCategoriesForAdd();
  productForm().addEventListener('input', () => showFormError(''));
  productForm().elements.barcode.focus();
}

function showFormError(error) {
  Object.assign(document.getElementById('add-product-error'), { textContent: error, hidden: !error });
}

async function saveProduct() {
  // Kept in a variable, because the window may be closed while the request runs. `isConnected`
  // then decides whether an error appears in the form or as a toast.
  const savedForm = productForm();
  const saveButton = savedForm.elements['save-product'];
  if (saveButton.disabled) return;
  // Also save a code that was typed without pressing Enter.
  addModalCode(savedForm.elements.code_entry.value);
  savedForm.elements.code_entry.value = '';

  showButtonLoader(saveButton, 'Сохраняем');
  const answer = await postJson('/api/products', Object.fromEntries(new FormData(savedForm)));
  hideButtonLoader(saveButton);
  if (answer.success) {
    if (savedForm.isConnected) closeAddProductModal();
    showToast(`Товар создан: ${answer.name}`, 'success');
    TorvelBootstrap.refresh();
    showWholeList();
  } else if (savedForm.isConnected) {
    showFormError(answer.error);
    const field = savedForm.elements[answer.field];
    // The tab is switched first, since a field on a hidden tab can't take the focus.
    if (field) switchAddProductTab(field.closest('#add-product-tab-main') ? 'main' : 'more');
    field?.focus();
  } else showToast(answer.error, 'error');
}

Object.assign(window, {
  saveProduct,

  /**
   * Enter was pressed in a field. In the barcode field it comes from the scanner, and the other fields are
   * still empty, so the form is not saved yet.
   */
  submitAddProduct() {
    const { barcode, name } = productForm().elements;
    if (document.activeElement === barcode) name.focus();
    else saveProduct();
  },

  takeSuggestion() {
    const { unit } = productForm().elements;
    // Setting `value` from a script fires no change event, so the unit's handler is called here,
    // and only if the unit differs.
    const before = unit.value;
    applyGlobalSuggestion();
    if (unit.value !== before) onModalUnitChange();
  },
});

document.addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') closeAddProductModal();
});
