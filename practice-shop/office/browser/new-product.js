import { showWholeList } from './list.js';
import { fetchPart, NO_ANSWER, post } from './server.js';

const form = () => document.getElementById('add-product-form');

export async function openNewProduct() {
  const markup = await fetchPart('/products/new');
  if (form()) return;
  if (markup === null) return void showToast(NO_ANSWER, 'error');
  document.body.insertAdjacentHTML('beforeend', markup);
  initAddProductModal();
  loadQuickCategoriesForAdd();
  form().addEventListener('input', () => say(''));
  form().elements.barcode.focus();
}

function say(error) {
  Object.assign(document.getElementById('add-product-error'), { textContent: error, hidden: !error });
}

async function saveProduct() {
  const saving = form();
  const key = saving.elements['save-product'];
  if (key.disabled) return;
  // A code that was typed and not yet entered is meant, too.
  addModalCode(saving.elements.code_entry.value);
  saving.elements.code_entry.value = '';

  showButtonLoader(key, 'Сохраняем');
  const answer = await post('/api/products', Object.fromEntries(new FormData(saving)));
  hideButtonLoader(key);
  if (answer.success) {
    if (saving.isConnected) closeAddProductModal();
    showToast(`Товар создан: ${answer.name}`, 'success');
    TorvelBootstrap.refresh();
    showWholeList();
  } else if (saving.isConnected) {
    say(answer.error);
    const field = saving.elements[answer.field];
    if (field) switchAddProductTab(field.closest('#add-product-tab-main') ? 'main' : 'more');
    field?.focus();
  } else showToast(answer.error, 'error');
}

Object.assign(window, {
  saveProduct,

  /** Enter in a field. In the barcode it is the scanner's, and the rest is still to be filled in. */
  submitAddProduct() {
    const { barcode, name } = form().elements;
    if (document.activeElement === barcode) name.focus();
    else saveProduct();
  },

  takeSuggestion() {
    const { unit } = form().elements;
    const before = unit.value;
    applyGlobalSuggestion();
    if (unit.value !== before) onModalUnitChange();
  },
});

document.addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') closeAddProductModal();
});
