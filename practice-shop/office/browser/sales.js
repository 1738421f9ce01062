import { showList } from './list.js';

const dateFields = [...document.querySelectorAll('[data-bound]')];

/** The browser's field has a "T" between date and time. The filter chip and the server need a space there. */
function showPeriod() {
  const period = Object.fromEntries(
    dateFields.map(({ dataset, value }) => [dataset.bound, value.replace('T', ' ')]),
  );
  for (const [name, value] of Object.entries(period)) document.getElementById(`date-${name}`).value = value;
  updateDateFilterChip();
  showList({ ...period, page: '' });
}

window.clearDateFilter = () => {
  for (const bound of dateFields) bound.value = '';
  showPeriod();
};

for (const bound of dateFields) bound.addEventListener('change', showPeriod);
updateDateFilterChip();
