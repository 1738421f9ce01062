/*
 * Runs the goods page: it keeps the delete button and the counter in step with the ticked rows,
 * and deletes those rows after a confirmation.
 */
import { showList } from './list.js';
import { openNewProduct } from './new-product.js';
import { postJson } from './requests.js';

const deleteButton = document.getElementById('delete-products');

// `loadList` calls this after it has replaced the rows, because ticks vanish with the old rows and
// no click reports that.
window.onSelectionChange = () => {
  const chosenCount = getSelectedIds('.row-check').length;
  const all = document.getElementById('check-all');
  if (all) all.checked = chosenCount === document.querySelectorAll('.row-check').length;
  deleteButton.disabled = !chosenCount;
  document.getElementById('selected-count').textContent = chosenCount ? `(${chosenCount})` : '';
};

async function deleteSelected() {
  if (document.querySelector('.custom-dialog')) return;
  const ids = getSelectedIds('.row-check');
  const name = document.querySelector('.row-check:checked').ariaLabel;
  // One ticked row is asked about by its name, three as "выбранные товары (3)".
  const what = ids.length > 1 ? `выбранные товары (${ids.length})` : `«${escapeHtml(name)}»`;
  if (!(await showConfirmDelete(`Удалить ${what}?`))) return;
  const answer = await postJson('/api/products/delete', { ids });
  if (!answer.success) return showError(escapeHtml(answer.error));
  showToast(`Удалено товаров: ${answer.deleted}`, 'success');
  TorvelBootstrap.refresh();
  // Without changes, `showList` loads the current address again, so search, filters and page stay.
  showList();
}

deleteButton.addEventListener('click', deleteSelected);
document.getElementById('new-product').addEventListener('click', openNewProduct);
