/** Which of the shop's bank accounts receives the card money, and on the mixed tab the left part too. */
import type { BankAccount } from '../../../../records/people.ts';
import { make } from '../../../lib/elements.ts';
import { getRelevantBankAccounts } from '../../lib/banks.ts';
import { isCutOff } from '../../lib/context.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { markLeft } from '../../lib/own-number.ts';
import { key, markActive } from '../../lib/parts.ts';
import { showToast } from '../pos-core/index.ts';
import { _updateMixedAutoHint, calculateMixedRemaining } from './mixed.ts';

/** The two halves of the mixed tab, each with its tag, its arrow and the list that opens under it. */
const left = {
  half: 'mixedCashHalf',
  tag: 'mixedCashBankTag',
  arrow: 'mixedCashBankArrow',
  list: 'bankDropdownLeft',
};
const right = { half: 'mixedCardHalf', tag: 'mixedBankTag', arrow: 'mixedBankArrow', list: 'bankDropdown' };
type Half = typeof left;

/** An open list ends this far from the window's edge, in pixels. */
const LIST_MARGIN = 24;

export function initBankAccounts(accounts: BankAccount[] | null | undefined, enabled: boolean): void {
  bankAccounts = accounts ?? [];
  splitBankAccountsEnabled = Boolean(enabled);
  selectedBankAccountId = null;
  selectedBankAccountIdLeft = null;
}

const isSplit = () => splitBankAccountsEnabled && bankAccounts.length > 0;

const nameOf = (id: number | null) => bankAccounts.find((account) => account.id === id)?.name;

/** Sets up the account of the card money, on the card tab or (`onMixedTab`) on the mixed one. */
export function showBankSelectIfNeeded(onMixedTab = false): void {
  const [only, second] = bankAccounts;
  const choosesFromList = isSplit() && onMixedTab && second !== undefined;
  closeLists();
  setShown('bankSelectGroup', isSplit() && !onMixedTab);
  if (!choosesFromList) hideMixedBankDropdown();
  if (!isSplit()) selectedBankAccountId = null;
  else if (choosesFromList) {
    const accounts = getRelevantBankAccounts();
    // What was chosen for another register must not stay.
    if (!accounts.some(({ id }) => id === selectedBankAccountId)) selectedBankAccountId = accounts[0]!.id;
    updateMixedBankTag();
  } else if (second) {
    setShown('bankSingleNote', false);
    renderBankSelectButtons();
  } else {
    selectedBankAccountId = only!.id;
    find('bankSelectButtons')?.replaceChildren();
    setText('bankSingleNote', singleNote(only!));
    setShown('bankSingleNote', true);
  }
}

function renderBankSelectButtons(): void {
  const accounts = getRelevantBankAccounts();
  find('bankSelectButtons')?.replaceChildren(
    ...accounts.map((account) => {
      const button = make(
        'button',
        { type: 'button', className: 'bank-select-btn', onclick: () => selectBankAccount(account.id) },
        make('b', {}, account.name),
        make('small', {}, _bankAccountSubtitle(account)),
      );
      button.dataset.account = String(account.id);
      return button;
    }),
  );
  selectBankAccount(accounts[0]!.id);
}

function selectBankAccount(accountId: number): void {
  selectedBankAccountId = accountId;
  markActive('.bank-select-btn', (button) => button.dataset.account === String(accountId));
}

const singleNote = (account: BankAccount) => `Зачисление: ${account.name} · ${_bankAccountSubtitle(account)}`;

/** The link comes and goes while the payment window stands open. */
export function renewBankSubtitles(): void {
  for (const account of bankAccounts) {
    const subtitle = document.querySelector(`.bank-select-btn[data-account="${account.id}"] small`);
    if (subtitle) subtitle.textContent = _bankAccountSubtitle(account);
  }
  if (bankAccounts.length === 1) setText('bankSingleNote', singleNote(bankAccounts[0]!));
}

/** Tells whether a card terminal will ask for the money by itself. */
export function _bankAccountSubtitle(account: BankAccount): string {
  const terminal = window.getTerminalForAccount?.(account.id);
  if (!terminal) return 'перевод / карта без терминала';
  const name = terminal.name || 'Kaspi Smart POS';
  if (terminal.has_token && isCutOff()) return `терминал ${name} — сумму наберите на нём`;
  if (terminal.has_token) return `● терминал ${name} — сумма уйдёт сама`;
  return window.terminalNotReadyText?.(terminal) ?? `терминал ${terminal.name ?? ''} не зарегистрирован`;
}

/** Sets up the choice between cash and a second account. */
export function showLeftBankDropdownIfNeeded(): void {
  setShown(left.arrow, isSplit());
  if (!isSplit()) selectedBankAccountIdLeft = null;
  updateLeftBankTag();
}

/** Cash and debt need no account. */
export function hideBankSelect(): void {
  setShown('bankSelectGroup', false);
  hideMixedBankDropdown();
  selectedBankAccountId = null;
}

function hideMixedBankDropdown(): void {
  closeLists();
  for (const id of [right.tag, right.arrow, left.arrow]) setShown(id, false);
  selectedBankAccountIdLeft = null;
  updateLeftBankTag();
}

function closeLists(): void {
  setShown(left.list, false);
  setShown(right.list, false);
}

function updateMixedBankTag(): void {
  const name = nameOf(selectedBankAccountId);
  setText(right.tag, name ?? '');
  setShown(right.tag, name !== undefined);
  setShown(right.arrow, true);
}

function updateLeftBankTag(): void {
  const name = nameOf(selectedBankAccountIdLeft);
  setText('mixedCashLabel', name === undefined ? 'Наличные' : '');
  setText(left.tag, name ?? '');
  setShown(left.tag, name !== undefined);
}

export function toggleBankDropdown(): void {
  toggle(right, left, () =>
    getRelevantBankAccounts().map(({ id, name }) =>
      item(name, id === selectedBankAccountId, () => selectBankFromDropdown(id)),
    ),
  );
}

export function toggleLeftBankDropdown(): void {
  toggle(left, right, () => [
    item('Наличные', selectedBankAccountIdLeft === null, () => selectLeftBank(null)),
    ...getRelevantBankAccounts().map(({ id, name }) =>
      item(name, id === selectedBankAccountIdLeft, () => selectLeftBank(id)),
    ),
  ]);
}

/** Only one list is open at a time, right under its half. */
function toggle(side: Half, other: Half, items: () => HTMLElement[]): void {
  markLeft(`${currentPaymentInput}Input`);
  setShown(other.list, false);
  const list = find(side.list);
  const half = find(side.half);
  if (!list || !half) return;
  list.hidden = !list.hidden;
  if (list.hidden) return;
  const room = (half.offsetParent?.clientWidth ?? 0) - LIST_MARGIN - half.offsetLeft;
  list.style.top = `${half.offsetTop + half.offsetHeight}px`;
  list.style.left = `${half.offsetLeft}px`;
  list.style.width = `${Math.min(half.offsetWidth, room)}px`;
  list.replaceChildren(...items());
}

function item(name: string, isChosen: boolean, onclick: () => void): HTMLButtonElement {
  const className = `bank-dropdown-item${isChosen ? ' active' : ''}`;
  return key(className, onclick, make('span', {}, name), ...(isChosen ? [make('span', {}, '✓')] : []));
}

function selectBankFromDropdown(accountId: number): void {
  if (accountId === selectedBankAccountIdLeft) {
    showToast('Этот счёт уже выбран слева', 'warning');
    return;
  }
  selectedBankAccountId = accountId;
  updateMixedBankTag();
  setShown(right.list, false);
}

/** Null is cash. A bank gives no change, so the outcome is worked out again. */
function selectLeftBank(accountId: number | null): void {
  if (accountId !== null && accountId === selectedBankAccountId) {
    showToast('Этот счёт уже выбран справа', 'warning');
    return;
  }
  selectedBankAccountIdLeft = accountId;
  updateLeftBankTag();
  setShown(left.list, false);
  _updateMixedAutoHint();
  calculateMixedRemaining();
}
