/** The second step: a recent supplier, one found by name, or one from the whole list. */
import { make } from '../../../lib/elements.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { closeShownKeyboard, fieldText, setFieldText } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { latestOnly } from '../../lib/latest.ts';
import { key, sayIn } from '../../lib/parts.ts';
import { readJson, writeJson } from '../../lib/storage.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { drawFrame } from './frame.ts';
import { dropGoods } from './goods.ts';
import { ask, complain } from './server.ts';
import { type SupplierSuggestion, state } from './state.ts';
import { csrGoToStep } from './steps.ts';
import { _formatDateLabel } from './texts.ts';

const RECENT_KEY = 'pos_csr_recent_suppliers_v1';
const MOST_RECENT = 5;
const MOST_FOUND = 15;
const FIELD = 'csrSupplierInput';
const BADGES = 'csrSupplierRecent';

const askList = latestOnly();

defineWindow('csrSupplierPickerModal', { keys: 'own' });

/** After a failure the list of an earlier opening stays in use. */
export async function loadSuppliers(): Promise<void> {
  // Taken before the request is sent. If another load starts meanwhile, the older answer is
  // dropped without a message.
  const isLatest = askList();
  const reply = await ask<{ suppliers: SupplierSuggestion[] }>(
    'load suppliers',
    '/api/pos/supplier-suggestions',
  );
  if (!isLatest()) return;
  // An answer without a list is reported like a refusal and leaves the suppliers as they were.
  if (reply.ok && Array.isArray(reply.answer.suppliers)) {
    state.allSuppliers = reply.answer.suppliers;
    drawBadges();
  } else complain(reply, 'Не удалось загрузить поставщиков', 'Ошибка сети при загрузке поставщиков');
}

function _getRecentSupplierIds(): unknown[] {
  const stored = readJson(RECENT_KEY);
  return Array.isArray(stored) ? stored.slice(0, MOST_RECENT) : [];
}

/**
 * The chosen id moves to the front and is stored once: 3, 8 becomes 8, 3 after choosing 8. The cut
 * to five comes last, so the oldest id falls off.
 */
function _pushRecentSupplier(id: number): void {
  writeJson(
    RECENT_KEY,
    [id, ..._getRecentSupplierIds().filter((other) => other !== id)].slice(0, MOST_RECENT),
  );
}

const named = (text: string) =>
  state.allSuppliers.filter(({ name }) => name.toLowerCase().includes(text.toLowerCase()));

/**
 * Stored ids are matched against the loaded suppliers, in stored order. If none match, as when
 * nothing has been chosen yet, the first five of the list are offered.
 */
function recentSuppliers(): SupplierSuggestion[] {
  const recent = _getRecentSupplierIds().flatMap((id) =>
    state.allSuppliers.filter((known) => known.id === id),
  );
  return recent.length ? recent : state.allSuppliers.slice(0, MOST_RECENT);
}

/**
 * Draws the recent suppliers when the field is empty or a supplier is chosen, otherwise at most
 * fifteen matches. The two notes tell a search without results from an empty supplier list.
 */
function drawBadges(): void {
  const text = state.selectedSupplier ? '' : fieldText(FIELD).trim();
  const shown = text ? named(text).slice(0, MOST_FOUND) : recentSuppliers();
  const badge = ({ id, name }: SupplierSuggestion) => key('choice', () => csrPickSupplier(id), name);
  if (shown.length) find(BADGES)?.replaceChildren(...shown.map(badge));
  else if (text) sayIn(BADGES, 'Не найдено — нажмите «Из списка» для полного списка');
  else sayIn(BADGES, 'Нет поставщиков — добавьте их в админке');
}

/** The goods and the cart belong to their supplier. `typed` is what the field holds without one. */
export function setSupplier(supplier: SupplierSuggestion | null, typed = ''): void {
  // Compares ids, not objects, so the same supplier from a reloaded list keeps the cart. It must
  // run before the assignment below.
  if (supplier?.id !== state.selectedSupplier?.id) dropGoods();
  state.selectedSupplier = supplier;
  const text = supplier?.name ?? typed;
  if (text !== fieldText(FIELD)) setFieldText(FIELD, text);
  setShown('csrSupplierClearBtn', text !== '');
  setShown('csrSupplierSelected', supplier !== null);
  setText('csrSupplierSelectedName', supplier?.name ?? '');
  drawFrame();
}

export function csrSupplierSearchInput(text: string): void {
  // Without a supplier the right side is undefined, so each input goes through setSupplier, which
  // also updates the clear button.
  if (text.trim() !== state.selectedSupplier?.name.trim()) setSupplier(null, text);
  drawBadges();
}

export function csrPickSupplier(id: number): void {
  const supplier = state.allSuppliers.find((known) => known.id === id);
  if (!supplier) return;
  // Stored before the badges are drawn, so that the chosen supplier comes first among them.
  _pushRecentSupplier(id);
  setSupplier(supplier);
  drawBadges();
  // This also runs for a choice made on a badge, when the picker was not open.
  csrCloseSupplierPicker();
  if (state.step === 2) csrGoToStep(3);
}

export function csrClearSupplierInput(): void {
  // Takes the same path as typing, so a chosen supplier goes together with its goods and cart.
  csrSupplierSearchInput('');
  find(FIELD)?.focus();
}

export function csrOpenSupplierPicker(): void {
  closeShownKeyboard();
  dropFocus();
  setFieldText('csrPickerSearch', '');
  csrPickerFilter('');
  showWindow('csrSupplierPickerModal');
}

export function csrPickerFilter(text: string): void {
  const rows = named(text).map(({ id, name, last_supply_at }) => {
    // Suppliers without a last delivery get a row with the name alone.
    const last = last_supply_at
      ? [make('small', {}, `посл. приёмка ${_formatDateLabel(last_supply_at)}`)]
      : [];
    return key('csr-supplier-row', () => csrPickSupplier(id), make('b', {}, name), ...last);
  });
  if (rows.length) find('csrPickerList')?.replaceChildren(...rows);
  else sayIn('csrPickerList', 'Поставщики не найдены');
}

export function csrCloseSupplierPicker(): void {
  closeShownKeyboard();
  dropFocus();
  showWindow('csrSupplierPickerModal', false);
}
