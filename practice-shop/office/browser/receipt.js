/*
 * Opens the receipt of a clicked sale in a modal. The click listener sits on the list itself, so
 * it also works for rows that are loaded later.
 */
import { fetchMarkup, NO_ANSWER_TEXT } from './requests.js';

document.getElementById('list').addEventListener('click', async ({ target }) => {
  const row = target.closest('[data-sale]');
  if (!row) return;
  const markup = await fetchMarkup(`/sales/${row.dataset.sale}`);
  if (markup === null) return void showToast(NO_ANSWER_TEXT, 'error');
  document.getElementById('receipt').innerHTML = markup;
  openModal('receipt-modal');
  document.querySelector('#receipt .modal-close').focus();
});

document.addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') closeModal('receipt-modal');
});
