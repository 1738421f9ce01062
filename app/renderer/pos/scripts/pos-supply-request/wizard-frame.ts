/** The parts around the steps: the overview of the request above, and the buttons below. */
import { findById, setEnabled, setShown, setText } from '../../lib/dom.ts';
import { _resolveDateISO, missingTextForStep, orderLines, state } from './state.ts';
import { _formatDateLabel } from './texts.ts';

type View = 'waiting' | 'drafts' | 'wizard';

let shownView: View = 'waiting';

export function showRequestView(view: View): void {
  shownView = view;
  drawWizardFrame();
}

/** Call this after every change of the step, the date, the supplier or the cart. */
export function drawWizardFrame(): void {
  // Outside the wizard the step counts as 0, which matches no step panel and hides the Back, Next
  // and Preview buttons.
  const step = shownView === 'wizard' ? state.step : 0;
  setShown('csrWaiting', shownView === 'waiting');
  for (const id of ['csrDraftsView', 'csrDraftsTab', 'csrNewBtn']) setShown(id, shownView === 'drafts');
  for (const id of ['csrBodyMain', 'csrBreadcrumb']) setShown(id, shownView === 'wizard');
  for (const number of [1, 2, 3]) setShown(`csrStep${number}`, number === step);

  setShown('csrBackBtn', step > 1);
  setShown('csrNextBtn', step === 1 || step === 2);
  setShown('csrPreviewBtn', step === 3);
  // Asks about the step after the current one. On step 3 it asks for step 4, which also needs at
  // least one ordered item.
  const missingText = missingTextForStep(step + 1);
  for (const id of ['csrNextBtn', 'csrPreviewBtn']) setEnabled(id, !missingText, missingText);
  _renderBreadcrumb();
}

function _renderBreadcrumb(): void {
  // Exchange goods are left out: with two ordered lines and one exchange line, the count is 2.
  const count = orderLines().length;
  setText('csrCrumbDate', _formatDateLabel(_resolveDateISO()) || '—');
  setText('csrCrumbSupplier', state.selectedSupplier?.name ?? '—');
  setText('csrCrumbItems', count ? `${count} поз.` : '—');
  for (const crumb of findById('csrBreadcrumb')?.querySelectorAll('button') ?? []) {
    const step = Number(crumb.dataset.crumb);
    // An empty text leaves the crumb enabled; otherwise it is disabled and its tooltip says what
    // to choose first.
    crumb.title = missingTextForStep(step);
    crumb.disabled = Boolean(crumb.title);
    crumb.classList.toggle('active', step === state.step);
    // Done means before the current step and still reachable. On step 3 without a date, crumb 2 is
    // disabled and so not done.
    crumb.classList.toggle('done', step < state.step && !crumb.disabled);
  }
}
