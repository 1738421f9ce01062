/** The cashier's saved requests. They can be changed or deleted until the administrator works on them. */
import { makeElement } from '../../../lib/elements.ts';
import { findById, isVisible, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { changeIdempotently } from '../../lib/idempotent-change.ts';
import { icon, makeButton, makeIconButton } from '../../lib/small-elements.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { askSupplyServer, REQUESTS_PATH, showReplyError } from './server-requests.ts';
import { csrEditDraft, csrStartNewDraft } from './start-wizard.ts';
import { _formatDateLabel, formatTengeAndTiyn } from './texts.ts';
import { showRequestView } from './wizard-frame.ts';

/**
 * A row of the list as the server sends it. Most fields may be absent, so draftRow has a
 * replacement text for each of them. has_payments is what locks a draft.
 */
interface DraftRow {
  id: number;
  number?: string | number | null;
  date?: string | null;
  supplier_name?: string | null;
  total_amount?: number | string;
  items_count?: number;
  has_payments?: boolean;
}

const LOCKED_TEXT = 'Заявка уже в работе у администратора';

/**
 * The rows on the screen. Deleting looks up the draft here and later draws the list from here
 * without the deleted row.
 */
let drafts: DraftRow[] = [];
/**
 * The draft that the open question is about, undefined when nothing is being asked.
 */
let _pendingDeleteId: number | undefined;

defineWindow('csrDeleteConfirmModal', { keys: 'own' });

/**
 * Falls back to the id when the number is null, empty or 0.
 */
const draftNumberText = ({ id, number }: DraftRow) => `№${number || id}`;

/**
 * Null means that the list could not be loaded, an empty array that there are no drafts.
 * csrConfirmDelete needs this difference.
 */
async function fetchDrafts(): Promise<DraftRow[] | null> {
  const { ok, answer } = await askSupplyServer<{ drafts: DraftRow[] }>(
    'load drafts',
    `${REQUESTS_PATH}/list`,
  );
  return ok && Array.isArray(answer.drafts) ? answer.drafts : null;
}

/** Returns an empty list if it can't be loaded, so that the cashier can make a new request all the same. */
export async function loadDrafts(): Promise<DraftRow[]> {
  return (await fetchDrafts()) ?? [];
}

/** Shows the drafts of supply requests. If there are none, a new supply request begins. */
export function showDraftsOrNewRequest(rows: DraftRow[]): void {
  drafts = rows;
  setText('csrDraftsCount', rows.length);
  setShown('csrDraftsEmpty', rows.length === 0);
  findById('csrDraftsList')?.replaceChildren(...rows.map(draftRow));
  if (rows.length) showRequestView('drafts');
  else csrStartNewDraft();
}

/**
 * In a locked draft both buttons are disabled, and their titles say why.
 */
function draftRow(draft: DraftRow): HTMLElement {
  const isLocked = Boolean(draft.has_payments);
  const day = draft.date ? _formatDateLabel(draft.date) : '—';
  const summary = `${draft.items_count ?? 0} поз. · ${formatTengeAndTiyn(draft.total_amount)}${isLocked ? ' · в работе' : ''}`;
  const openButton = makeButton(
    'csr-draft-open',
    () => csrEditDraft(draft.id),
    icon(isLocked ? 'lock' : 'pencil'),
    makeElement(
      'span',
      {},
      makeElement('b', {}, draftNumberText(draft)),
      makeElement('small', {}, `на ${day}`),
    ),
    makeElement('span', {}, draft.supplier_name || '—'),
    makeElement('span', {}, summary),
  );
  openButton.title = isLocked ? `${LOCKED_TEXT} — нельзя редактировать` : 'Открыть для редактирования';
  const deleteButton = makeIconButton(
    'x',
    isLocked ? `${LOCKED_TEXT} — удалить нельзя` : 'Удалить черновик',
    () => csrDeleteDraft(draft.id),
  );
  for (const part of [openButton, deleteButton]) part.disabled = isLocked;
  return makeElement('div', { className: `csr-draft${isLocked ? ' locked' : ''}` }, openButton, deleteButton);
}

/**
 * Only asks the question; csrConfirmDelete does the deleting. An id that is not in the shown list
 * opens nothing.
 */
export function csrDeleteDraft(id: number): void {
  const draft = drafts.find((known) => known.id === id);
  if (!draft) return;
  _pendingDeleteId = id;
  setText('csrDeleteConfirmText', `Заявка ${draftNumberText(draft)} будет удалена. Действие необратимо.`);
  setWindowOpen('csrDeleteConfirmModal');
}

/**
 * Deletes the draft that was asked about. The list is then drawn without another request to the
 * server, and if the last draft is gone, showDraftsOrNewRequest begins a new request.
 */
export async function csrConfirmDelete(): Promise<void> {
  // Must be read before the question closes, because closing clears it. For the same reason a
  // second touch finds undefined and sends nothing.
  const id = _pendingDeleteId;
  csrCloseDeleteConfirm();
  if (id === undefined) return;
  // Tells from the server's list whether the draft is gone, which helps when the answer to the
  // deletion itself got lost. A list that fails to load gives null, so it never counts as proof; a
  // draft still in the list gives false.
  const isDeleted = async () => {
    const known = await fetchDrafts();
    return known && !known.some((draft) => draft.id === id);
  };
  const reply = await changeIdempotently(isDeleted, () =>
    askSupplyServer('delete', `${REQUESTS_PATH}/${id}`, { method: 'DELETE' }),
  );
  // A good status alone is not enough, the answer must also report success. After a refusal the
  // shown list stays as it is.
  if (!reply.ok || !reply.answer.success) return showReplyError(reply, 'Не удалось удалить');
  showToast('Черновик удалён');
  // Don't go back to the drafts if the cashier has begun another supply request meanwhile.
  if (isVisible(findById('csrDraftsView'))) showDraftsOrNewRequest(drafts.filter((draft) => draft.id !== id));
}

/**
 * Serves both the refusal and the confirmation. Clearing the id keeps a later confirmation from
 * deleting this draft.
 */
export function csrCloseDeleteConfirm(): void {
  dropFocus();
  setWindowOpen('csrDeleteConfirmModal', false);
  _pendingDeleteId = undefined;
}
