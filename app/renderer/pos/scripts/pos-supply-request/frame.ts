/** What stands around the steps: the crumbs above, the keys below. */
import { find, setEnabled, setShown, setText } from '../../lib/dom.ts';
import { _resolveDateISO, missingBefore, orderLines, state } from './state.ts';
import { _formatDateLabel } from './texts.ts';

type View = 'waiting' | 'drafts' | 'wizard';

/**
 * Kept here so that drawFrame can be called without arguments after any change.
 */
let view: View = 'waiting';

export function showView(shown: View): void {
  view = shown;
  drawFrame();
}

/** After every change of the step, the date, the supplier or the cart. */
export function drawFrame(): void {
  // Step 0 stands for "not in the wizard": it matches none of the steps, so all three stay hidden,
  // as do the back, next and preview buttons.
  const step = view === 'wizard' ? state.step : 0;
  setShown('csrWaiting', view === 'waiting');
  for (const id of ['csrDraftsView', 'csrDraftsTab', 'csrNewBtn']) setShown(id, view === 'drafts');
  for (const id of ['csrBodyMain', 'csrBreadcrumb']) setShown(id, view === 'wizard');
  for (const own of [1, 2, 3]) setShown(`csrStep${own}`, own === step);

  setShown('csrBackBtn', step > 1);
  setShown('csrNextBtn', step === 1 || step === 2);
  setShown('csrPreviewBtn', step === 3);
  // Asks about the following step: on step 2 it is what step 3 still needs. An empty text enables
  // the buttons, any other text disables them and is passed on as the reason.
  const missing = missingBefore(step + 1);
  for (const id of ['csrNextBtn', 'csrPreviewBtn']) setEnabled(id, !missing, missing);
  _renderBreadcrumb();
}

function _renderBreadcrumb(): void {
  const count = orderLines().length;
  setText('csrCrumbDate', _formatDateLabel(_resolveDateISO()) || '—');
  setText('csrCrumbSupplier', state.selectedSupplier?.name ?? '—');
  setText('csrCrumbItems', count ? `${count} поз.` : '—');
  for (const crumb of find('csrBreadcrumb')?.querySelectorAll('button') ?? []) {
    const step = Number(crumb.dataset.crumb);
    // The title gives the reason why a step can't be opened yet, and an empty title means that it
    // can.
    crumb.title = missingBefore(step);
    crumb.disabled = Boolean(crumb.title);
    crumb.classList.toggle('active', step === state.step);
    // On step 3 the crumbs 1 and 2 are done, unless one of them is disabled.
    crumb.classList.toggle('done', step < state.step && !crumb.disabled);
  }
}
