/** The second step: the cashier chooses a recent supplier, searches by name, or opens the whole list. */
import { makeElement } from '../../../lib/elements.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { closeShownKeyboard, fieldText, setFieldText } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { makeButton, showAreaNote } from '../../lib/small-elements.ts';
import { readStoredJson, writeStoredJson } from '../../lib/storage.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { clearGoodsAndCart } from './goods.ts';
import { askSupplyServer, showReplyError } from './server-requests.ts';
import { type SupplierSuggestion, state } from './state.ts';
import { csrGoToStep } from './steps.ts';
import { _formatDateLabel } from './texts.ts';
import { drawWizardFrame } from './wizard-frame.ts';

const RECENT_KEY = 'pos_csr_recent_suppliers_v1';
const MAX_RECENT = 5;
const MAX_FOUND = 15;
const SEARCH_FIELD = 'csrSupplierInput';
const BADGES_AREA = 'csrSupplierRecent';

/**
 * Each load takes its own check from this tracker, so a slow earlier answer cannot replace the
 * list of a later one.
 */
const nextListLoad = createLatestTracker();

defineWindow('csrSupplierPickerModal', { keys: 'own' });

/** If loading fails, the list from an earlier opening stays in use. */
export async function loadSuppliers(): Promise<void> {
  const isLatest = nextListLoad();
  const reply = await askSupplyServer<{ suppliers: SupplierSuggestion[] }>(
    'load suppliers',
    '/api/pos/supplier-suggestions',
  );
  if (!isLatest()) return;
  if (reply.ok && Array.isArray(reply.answer.suppliers)) {
    state.allSuppliers = reply.answer.suppliers;
    drawSupplierBadges();
  } else showReplyError(reply, 'Не удалось загрузить поставщиков', 'Ошибка сети при загрузке поставщиков');
}

/**
 * Storage may hold nothing, or something that is not a list; both count as no recent suppliers.
 * The ids stay `unknown`, because their type is not checked.
 */
function _getRecentSupplierIds(): unknown[] {
  const stored = readStoredJson(RECENT_KEY);
  return Array.isArray(stored) ? stored.slice(0, MAX_RECENT) : [];
}

/**
 * Puts the id first and removes its older copy: with 4, 7, 9 stored, choosing 7 stores 7, 4, 9. A
 * sixth id pushes out the last one.
 */
function _pushRecentSupplier(id: number): void {
  writeStoredJson(
    RECENT_KEY,
    [id, ..._getRecentSupplierIds().filter((other) => other !== id)].slice(0, MAX_RECENT),
  );
}

/**
 * Ignores case. Every name contains the empty text, so that returns the whole list, which the
 * picker needs when it opens.
 */
const findSuppliersByName = (text: string) =>
  state.allSuppliers.filter(({ name }) => name.toLowerCase().includes(text.toLowerCase()));

function recentSuppliers(): SupplierSuggestion[] {
  // Going through the ids, not the suppliers, keeps the most recently chosen first. Ids that the
  // loaded list lacks drop out.
  const recent = _getRecentSupplierIds().flatMap((id) =>
    state.allSuppliers.filter((known) => known.id === id),
  );
  return recent.length ? recent : state.allSuppliers.slice(0, MAX_RECENT);
}

function drawSupplierBadges(): void {
  // With a chosen supplier the field holds its name, and a search would merely find it again, so
  // the recent ones are shown instead.
  const text = state.selectedSupplier ? '' : fieldText(SEARCH_FIELD).trim();
  const shown = text ? findSuppliersByName(text).slice(0, MAX_FOUND) : recentSuppliers();
  const badge = ({ id, name }: SupplierSuggestion) => makeButton('choice', () => csrPickSupplier(id), name);
  if (shown.length) findById(BADGES_AREA)?.replaceChildren(...shown.map(badge));
  else if (text) showAreaNote(BADGES_AREA, 'Не найдено — нажмите «Из списка» для полного списка');
  else showAreaNote(BADGES_AREA, 'Нет поставщиков — добавьте их в админке');
}

/** Another supplier clears the goods and the cart. Without a supplier, `typed` is the text of the field. */
export function setSupplier(supplier: SupplierSuggestion | null, typed = ''): void {
  // This must compare before the next line overwrites the old choice. Two nulls count as equal, so
  // typing without a supplier clears nothing.
  if (supplier?.id !== state.selectedSupplier?.id) clearGoodsAndCart();
  state.selectedSupplier = supplier;
  const text = supplier?.name ?? typed;
  // While the cashier types, the field already holds this text and is not written again.
  if (text !== fieldText(SEARCH_FIELD)) setFieldText(SEARCH_FIELD, text);
  setShown('csrSupplierClearBtn', text !== '');
  setShown('csrSupplierSelected', supplier !== null);
  setText('csrSupplierSelectedName', supplier?.name ?? '');
  drawWizardFrame();
}

export function csrSupplierSearchInput(text: string): void {
  // Editing the name of the chosen supplier drops the choice, and with it the goods and the cart.
  // Extra spaces at the ends do not.
  if (text.trim() !== state.selectedSupplier?.name.trim()) setSupplier(null, text);
  drawSupplierBadges();
}

export function csrPickSupplier(id: number): void {
  const supplier = state.allSuppliers.find((known) => known.id === id);
  if (!supplier) return;
  _pushRecentSupplier(id);
  setSupplier(supplier);
  drawSupplierBadges();
  csrCloseSupplierPicker();
  // Goes on only from the second step. The supplier must be set by now, because csrGoToStep
  // refuses step 3 without one.
  if (state.step === 2) csrGoToStep(3);
}

export function csrClearSupplierInput(): void {
  csrSupplierSearchInput('');
  findById(SEARCH_FIELD)?.focus();
}

export function csrOpenSupplierPicker(): void {
  closeShownKeyboard();
  dropFocus();
  setFieldText('csrPickerSearch', '');
  // Rebuilds the rows for the emptied field, or those of the previous search would still be
  // listed.
  csrPickerFilter('');
  setWindowOpen('csrSupplierPickerModal');
}

export function csrPickerFilter(text: string): void {
  const rows = findSuppliersByName(text).map(({ id, name, last_supply_at }) => {
    const last = last_supply_at
      ? [makeElement('small', {}, `посл. приёмка ${_formatDateLabel(last_supply_at)}`)]
      : [];
    return makeButton('csr-supplier-row', () => csrPickSupplier(id), makeElement('b', {}, name), ...last);
  });
  if (rows.length) findById('csrPickerList')?.replaceChildren(...rows);
  else showAreaNote('csrPickerList', 'Поставщики не найдены');
}

export function csrCloseSupplierPicker(): void {
  closeShownKeyboard();
  dropFocus();
  setWindowOpen('csrSupplierPickerModal', false);
}
