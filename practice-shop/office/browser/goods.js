import { showList } from './list.js';
import { openNewProduct } from './new-product.js';
import { post } from './server.js';

const deleteKey = document.getElementById('delete-products');

window.onSelectionChange = () => {
  const chosen = getSelectedIds('.row-check').length;
  const all = document.getElementById('check-all');
  if (all) all.checked = chosen === document.querySelectorAll('.row-check').length;
  deleteKey.disabled = !chosen;
  document.getElementById('selected-count').textContent = chosen ? `(${chosen})` : '';
};

async function deleteChosen() {
  if (document.querySelector('.custom-dialog')) return;
  const ids = getSelectedIds('.row-check');
  const name = document.querySelector('.row-check:checked').ariaLabel;
  const what = ids.length > 1 ? `выбранные товары (${ids.length})` : `«${escapeHtml(name)}»`;
  if (!(await showConfirmDelete(`Удалить ${what}?`))) return;
  const answer = await post('/api/products/delete', { ids });
  if (!answer.success) return showError(escapeHtml(answer.error));
  showToast(`Удалено товаров: ${answer.deleted}`, 'success');
  TorvelBootstrap.refresh();
  showList();
}

deleteKey.addEventListener('click', deleteChosen);
document.getElementById('new-product').addEventListener('click', openNewProduct);
