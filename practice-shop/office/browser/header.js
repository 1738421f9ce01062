// `bootstrap-init` calls these functions with the parts of the server's answer.
Object.assign(window, {
  applyStores(stores) {
    document.getElementById('store-name').textContent = stores.map(({ name }) => name).join(', ');
  },

  applySummaryAccess({ has_access }) {
    document.querySelector('.menu-link[href="/sales"]').hidden = !has_access;
  },

  // A total of 0 hides the whole block. Otherwise each figure takes the count that its own
  // `data-count` names, so a new figure needs only markup with a key from `counts`.
  applyNotificationsBootstrap({ notifications: { counts, total } }) {
    document.getElementById('notices').hidden = !total;
    document.getElementById('notices-total').textContent = formatNumber(total);
    for (const figure of document.querySelectorAll('#notices [data-count]')) {
      figure.textContent = formatNumber(counts[figure.dataset.count]);
    }
  },

  // Zero hides the pill, and its text is still updated to match the count.
  applyUnfiscalized({ count }) {
    const pill = document.getElementById('unfiscalized');
    pill.hidden = !count;
    pill.querySelector('.count').textContent = formatNumber(count);
  },
});
