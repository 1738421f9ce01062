/** The cashier's requests. She may change or delete one until the administrator begins to work on it. */
import { make } from '../../../lib/elements.ts';
import { changeOnce } from '../../lib/change-once.ts';
import { find, isVisible, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { icon, key, signKey } from '../../lib/parts.ts';
import { showWindow } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { showView } from './frame.ts';
import { ask, complain, REQUESTS } from './server.ts';
import { _formatDateLabel, money } from './texts.ts';
import { csrEditDraft, csrStartNewDraft } from './wizard.ts';

interface DraftRow {
  id: number;
  number?: string | number | null;
  date?: string | null;
  supplier_name?: string | null;
  total_amount?: number | string;
  items_count?: number;
  has_payments?: boolean;
}

const LOCKED = 'Заявка уже в работе у администратора';

let drafts: DraftRow[] = [];
let _pendingDeleteId: number | undefined;

defineWindow('csrDeleteConfirmModal', { keys: 'own' });

const numberOf = ({ id, number }: DraftRow) => `№${number || id}`;

async function readDrafts(): Promise<DraftRow[] | null> {
  const { ok, answer } = await ask<{ drafts: DraftRow[] }>('load drafts', `${REQUESTS}/list`);
  return ok && Array.isArray(answer.drafts) ? answer.drafts : null;
}

/** A list that can't be had stops no new request. */
export async function loadDrafts(): Promise<DraftRow[]> {
  return (await readDrafts()) ?? [];
}

/** Without any the wizard begins at once. */
export function showDrafts(rows: DraftRow[]): void {
  drafts = rows;
  setText('csrDraftsCount', rows.length);
  setShown('csrDraftsEmpty', rows.length === 0);
  find('csrDraftsList')?.replaceChildren(...rows.map(row));
  if (rows.length) showView('drafts');
  else csrStartNewDraft();
}

function row(draft: DraftRow): HTMLElement {
  const isLocked = Boolean(draft.has_payments);
  const day = draft.date ? _formatDateLabel(draft.date) : '—';
  const summary = `${draft.items_count ?? 0} поз. · ${money(draft.total_amount)}${isLocked ? ' · в работе' : ''}`;
  const open = key(
    'csr-draft-open',
    () => csrEditDraft(draft.id),
    icon(isLocked ? 'lock' : 'pencil'),
    make('span', {}, make('b', {}, numberOf(draft)), make('small', {}, `на ${day}`)),
    make('span', {}, draft.supplier_name || '—'),
    make('span', {}, summary),
  );
  open.title = isLocked ? `${LOCKED} — нельзя редактировать` : 'Открыть для редактирования';
  const remove = signKey('x', isLocked ? `${LOCKED} — удалить нельзя` : 'Удалить черновик', () =>
    csrDeleteDraft(draft.id),
  );
  for (const part of [open, remove]) part.disabled = isLocked;
  return make('div', { className: `csr-draft${isLocked ? ' locked' : ''}` }, open, remove);
}

export function csrDeleteDraft(id: number): void {
  const draft = drafts.find((known) => known.id === id);
  if (!draft) return;
  _pendingDeleteId = id;
  setText('csrDeleteConfirmText', `Заявка ${numberOf(draft)} будет удалена. Действие необратимо.`);
  showWindow('csrDeleteConfirmModal');
}

export async function csrConfirmDelete(): Promise<void> {
  const id = _pendingDeleteId;
  csrCloseDeleteConfirm();
  if (id === undefined) return;
  const isGone = async () => {
    const known = await readDrafts();
    return known && !known.some((draft) => draft.id === id);
  };
  const reply = await changeOnce(isGone, () => ask('delete', `${REQUESTS}/${id}`, { method: 'DELETE' }));
  if (!reply.ok || !reply.answer.success) return complain(reply, 'Не удалось удалить');
  showToast('Черновик удалён');
  // The cashier may have begun another request meanwhile.
  if (isVisible(find('csrDraftsView'))) showDrafts(drafts.filter((draft) => draft.id !== id));
}

export function csrCloseDeleteConfirm(): void {
  dropFocus();
  showWindow('csrDeleteConfirmModal', false);
  _pendingDeleteId = undefined;
}
