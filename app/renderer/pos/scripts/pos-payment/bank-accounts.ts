/** The bank account for the card money. On the mixed tab, the left part can also go to an account. */
import type { BankAccount } from '../../../../records/people.ts';
import { makeElement } from '../../../lib/elements.ts';
import { getRelevantBankAccounts } from '../../lib/bank-accounts.ts';
import { isTillOffline } from '../../lib/context.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { endNumberEntry } from '../../lib/number-origin.ts';
import { makeButton, markActive } from '../../lib/small-elements.ts';
import { showToast } from '../pos-core/index.ts';
import { _updateMixedAutoHint, calculateMixedRemaining } from './mixed.ts';

/** The two halves of the mixed tab: each has the bank's name, an arrow, and a list that opens below it. */
const leftHalf = {
  half: 'mixedCashHalf',
  tag: 'mixedCashBankTag',
  arrow: 'mixedCashBankArrow',
  list: 'bankDropdownLeft',
};
const rightHalf = {
  half: 'mixedCardHalf',
  tag: 'mixedBankTag',
  arrow: 'mixedBankArrow',
  list: 'bankDropdown',
};
type MixedHalf = typeof leftHalf;

/** Pixels between an open list and the edge of the window. */
const LIST_MARGIN = 24;

export function initBankAccounts(accounts: BankAccount[] | null | undefined, enabled: boolean): void {
  bankAccounts = accounts ?? [];
  splitBankAccountsEnabled = Boolean(enabled);
  selectedBankAccountId = null;
  selectedBankAccountIdLeft = null;
}

const hasBankChoice = () => splitBankAccountsEnabled && bankAccounts.length > 0;

const accountName = (id: number | null) => bankAccounts.find((account) => account.id === id)?.name;

/** Prepares the choice of the account for card money, on the card tab or (`onMixedTab`) on the mixed tab. */
export function showBankSelectIfNeeded(onMixedTab = false): void {
  const [only, second] = bankAccounts;
  const choosesFromList = hasBankChoice() && onMixedTab && second !== undefined;
  closeBankLists();
  setShown('bankSelectGroup', hasBankChoice() && !onMixedTab);
  if (!choosesFromList) hideMixedBankDropdown();
  if (!hasBankChoice()) selectedBankAccountId = null;
  else if (choosesFromList) {
    const accounts = getRelevantBankAccounts();
    // An account that was chosen for another register must not stay chosen.
    if (!accounts.some(({ id }) => id === selectedBankAccountId)) selectedBankAccountId = accounts[0]!.id;
    updateMixedBankTag();
  } else if (second) {
    setShown('bankSingleNote', false);
    renderBankSelectButtons();
  } else {
    selectedBankAccountId = only!.id;
    findById('bankSelectButtons')?.replaceChildren();
    setText('bankSingleNote', singleAccountText(only!));
    setShown('bankSingleNote', true);
  }
}

function renderBankSelectButtons(): void {
  const accounts = getRelevantBankAccounts();
  findById('bankSelectButtons')?.replaceChildren(
    ...accounts.map((account) => {
      const button = makeElement(
        'button',
        { type: 'button', className: 'bank-select-btn', onclick: () => selectBankAccount(account.id) },
        makeElement('b', {}, account.name),
        makeElement('small', {}, _bankAccountSubtitle(account)),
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

const singleAccountText = (account: BankAccount) =>
  `Зачисление: ${account.name} · ${_bankAccountSubtitle(account)}`;

/** Called when the till goes online or offline, because that can happen while the payment window is open. */
export function renewBankSubtitles(): void {
  for (const account of bankAccounts) {
    const subtitle = document.querySelector(`.bank-select-btn[data-account="${account.id}"] small`);
    if (subtitle) subtitle.textContent = _bankAccountSubtitle(account);
  }
  if (bankAccounts.length === 1) setText('bankSingleNote', singleAccountText(bankAccounts[0]!));
}

/** Says whether the sum goes to a card terminal by itself. */
export function _bankAccountSubtitle(account: BankAccount): string {
  const terminal = window.getTerminalForAccount?.(account.id);
  if (!terminal) return 'перевод / карта без терминала';
  const name = terminal.name || 'Kaspi Smart POS';
  if (terminal.has_token && isTillOffline()) return `терминал ${name} — сумму наберите на нём`;
  if (terminal.has_token) return `● терминал ${name} — сумма уйдёт сама`;
  return window.terminalNotReadyText?.(terminal) ?? `терминал ${terminal.name ?? ''} не зарегистрирован`;
}

/** Prepares the choice between cash and a second bank account. */
export function showLeftBankDropdownIfNeeded(): void {
  setShown(leftHalf.arrow, hasBankChoice());
  if (!hasBankChoice()) selectedBankAccountIdLeft = null;
  updateLeftBankTag();
}

/** Cash and debt need no account. */
export function hideBankSelect(): void {
  setShown('bankSelectGroup', false);
  hideMixedBankDropdown();
  selectedBankAccountId = null;
}

function hideMixedBankDropdown(): void {
  closeBankLists();
  for (const id of [rightHalf.tag, rightHalf.arrow, leftHalf.arrow]) setShown(id, false);
  selectedBankAccountIdLeft = null;
  updateLeftBankTag();
}

function closeBankLists(): void {
  setShown(leftHalf.list, false);
  setShown(rightHalf.list, false);
}

function updateMixedBankTag(): void {
  const name = accountName(selectedBankAccountId);
  setText(rightHalf.tag, name ?? '');
  setShown(rightHalf.tag, name !== undefined);
  setShown(rightHalf.arrow, true);
}

function updateLeftBankTag(): void {
  const name = accountName(selectedBankAccountIdLeft);
  setText('mixedCashLabel', name === undefined ? 'Наличные' : '');
  setText(leftHalf.tag, name ?? '');
  setShown(leftHalf.tag, name !== undefined);
}

export function toggleBankDropdown(): void {
  toggleBankList(rightHalf, leftHalf, () =>
    getRelevantBankAccounts().map(({ id, name }) =>
      bankListItem(name, id === selectedBankAccountId, () => selectBankFromDropdown(id)),
    ),
  );
}

export function toggleLeftBankDropdown(): void {
  toggleBankList(leftHalf, rightHalf, () => [
    bankListItem('Наличные', selectedBankAccountIdLeft === null, () => selectLeftBank(null)),
    ...getRelevantBankAccounts().map(({ id, name }) =>
      bankListItem(name, id === selectedBankAccountIdLeft, () => selectLeftBank(id)),
    ),
  ]);
}

/**
 * Opens or closes the list of bank accounts below one half of the mixed tab. Only one list is open at a time.
 */
function toggleBankList(side: MixedHalf, other: MixedHalf, items: () => HTMLElement[]): void {
  endNumberEntry(`${currentPaymentInput}Input`);
  setShown(other.list, false);
  const list = findById(side.list);
  const half = findById(side.half);
  if (!list || !half) return;
  list.hidden = !list.hidden;
  if (list.hidden) return;
  const freeWidth = (half.offsetParent?.clientWidth ?? 0) - LIST_MARGIN - half.offsetLeft;
  list.style.top = `${half.offsetTop + half.offsetHeight}px`;
  list.style.left = `${half.offsetLeft}px`;
  list.style.width = `${Math.min(half.offsetWidth, freeWidth)}px`;
  list.replaceChildren(...items());
}

function bankListItem(name: string, isChosen: boolean, onclick: () => void): HTMLButtonElement {
  const className = `bank-dropdown-item${isChosen ? ' active' : ''}`;
  return makeButton(
    className,
    onclick,
    makeElement('span', {}, name),
    ...(isChosen ? [makeElement('span', {}, '✓')] : []),
  );
}

function selectBankFromDropdown(accountId: number): void {
  if (accountId === selectedBankAccountIdLeft) {
    showToast('Этот счёт уже выбран слева', 'warning');
    return;
  }
  selectedBankAccountId = accountId;
  updateMixedBankTag();
  setShown(rightHalf.list, false);
}

/** Null means cash. A bank gives no change, so the result is calculated again. */
function selectLeftBank(accountId: number | null): void {
  if (accountId !== null && accountId === selectedBankAccountId) {
    showToast('Этот счёт уже выбран справа', 'warning');
    return;
  }
  selectedBankAccountIdLeft = accountId;
  updateLeftBankTag();
  setShown(leftHalf.list, false);
  _updateMixedAutoHint();
  calculateMixedRemaining();
}
