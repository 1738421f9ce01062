/** The window "Клиент программы лояльности", in which the cashier finds or creates a member. */
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus, isEditableTextField } from '../../../lib/focus.ts';
import { isCharacterKey } from '../../../lib/keys.ts';
import { readStoredText, writeStoredText } from '../../../lib/storage.ts';
import { isWindowOpen, setWindowOpen } from '../../../lib/windows.ts';
import { focusSearchInput } from '../../pos-core/index.ts';
import { closeVirtualKeyboard } from '../../pos-keyboard/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { isLoyaltyEnabled } from '../receipt.ts';
import { loyShowCreate } from './create-member.ts';
import { isKeyboardOpen, nextFieldToFill } from './fields.ts';
import { isExactOnly, startMemberSearch, stopMemberSearch } from './search.ts';

const HINTS_KEY = 'pos_loy_hints_hidden';

/**
 * Anything but a stored "1", including no stored value at all, means that the hints are shown.
 */
let areHintsHidden = readStoredText(HINTS_KEY) === '1';

defineWindow('loyaltyModal', {
  close: closeLoyaltyModal,
  // A touch or scanned goods can take the cursor out of the fields. Then the member's phone number would go
  // to the product search. So put the cursor back before the key is typed.
  keys(event) {
    const { activeElement } = document;
    // Both conditions are needed: a focused button inside the window can't take text, so it also
    // counts as being outside the fields.
    const isHere = findById('loyaltyModal')?.contains(activeElement) && isEditableTextField(activeElement);
    if (isCharacterKey(event) && !isHere) findById(nextFieldToFill())?.focus();
    return false;
  },
});

/**
 * Does nothing if loyalty is off or the page lacks the window. The window is marked as open before
 * the search starts, because typing in the search field schedules a search only while it is open.
 */
export async function openLoyaltyModal(): Promise<void> {
  if (!isLoyaltyEnabled() || !findById('loyaltyModal')) return;
  dropFocus();
  setWindowOpen('loyaltyModal');
  loyShowCreate(false);
  drawHints();
  drawSearchMode();
  setShown('loyCurrent', Boolean(loyaltyMember));
  setText('loyCurrentName', loyaltyMember?.name ?? '');
  setText('loyCurrentPhone', loyaltyMember?.phone ?? '');
  const canCreate = isOnline && !window.isOfflineMode;
  const title = canCreate ? '' : 'Новых клиентов заводим, когда есть интернет';
  // If the button is missing, the values go to a throwaway object and nothing fails.
  Object.assign(findById('loyNewBtn') ?? {}, { disabled: !canCreate, title });
  await startMemberSearch();
}

/**
 * The check makes a second call harmless: it would otherwise move the cursor to the product search
 * again. Stopping the search cancels the typing delay and outdates a running request, so a late
 * answer can't redraw the list.
 */
export function closeLoyaltyModal(): void {
  if (!isWindowOpen('loyaltyModal')) return;
  setWindowOpen('loyaltyModal', false);
  stopMemberSearch();
  if (isKeyboardOpen()) closeVirtualKeyboard();
  dropFocus();
  focusSearchInput();
}

/**
 * Without an argument this flips the state: hidden hints make isShown true, so areHintsHidden
 * becomes false and "0" is stored.
 */
export function loyToggleHints(isShown = areHintsHidden): void {
  areHintsHidden = !isShown;
  writeStoredText(HINTS_KEY, areHintsHidden ? '1' : '0');
  drawHints();
}

function drawHints(): void {
  setShown('loyHints', !areHintsHidden);
  setShown('loyHelpBtn', areHintsHidden);
}

/**
 * Runs at each opening, so a changed shop setting shows up the next time the window opens.
 */
function drawSearchMode(): void {
  const isExact = isExactOnly();
  const placeholder = isExact
    ? 'Полный номер телефона или карта клиента'
    : 'Телефон, имя или номер карты клиента';
  findById('loySearchInput')?.setAttribute('placeholder', placeholder);
  setShown('loyHintList', !isExact);
  setShown('loyHintExact', isExact);
}
