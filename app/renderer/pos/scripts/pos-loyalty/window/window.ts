/** "Клиент программы лояльности". */
import { find, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus, takesText } from '../../../lib/focus.ts';
import { isCharacter } from '../../../lib/keys.ts';
import { readText, writeText } from '../../../lib/storage.ts';
import { isOpen, showWindow } from '../../../lib/windows.ts';
import { focusSearchInput } from '../../pos-core/index.ts';
import { closeVirtualKeyboard } from '../../pos-keyboard/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { isLoyaltyEnabled } from '../receipt.ts';
import { loyShowCreate } from './create.ts';
import { hasKeyboard, nextField } from './fields.ts';
import { isExactOnly, startSearching, stopSearching } from './search.ts';

const HINTS_KEY = 'pos_loy_hints_hidden';

let areHintsHidden = readText(HINTS_KEY) === '1';

defineWindow('loyaltyModal', {
  close: closeLoyaltyModal,
  // Goods that are scanned here, or a touch, take the cursor away, and his number would be looked for among the goods.
  keys(event) {
    const { activeElement } = document;
    const isHere = find('loyaltyModal')?.contains(activeElement) && takesText(activeElement);
    if (isCharacter(event) && !isHere) find(nextField())?.focus();
    return false;
  },
});

export async function openLoyaltyModal(): Promise<void> {
  if (!isLoyaltyEnabled() || !find('loyaltyModal')) return;
  dropFocus();
  showWindow('loyaltyModal');
  loyShowCreate(false);
  drawHints();
  drawMode();
  setShown('loyCurrent', Boolean(loyaltyMember));
  setText('loyCurrentName', loyaltyMember?.name ?? '');
  setText('loyCurrentPhone', loyaltyMember?.phone ?? '');
  const canCreate = isOnline && !window.isOfflineMode;
  const title = canCreate ? '' : 'Новых клиентов заводим, когда есть интернет';
  Object.assign(find('loyNewBtn') ?? {}, { disabled: !canCreate, title });
  await startSearching();
}

export function closeLoyaltyModal(): void {
  if (!isOpen('loyaltyModal')) return;
  showWindow('loyaltyModal', false);
  stopSearching();
  if (hasKeyboard()) closeVirtualKeyboard();
  dropFocus();
  focusSearchInput();
}

export function loyToggleHints(isShown = areHintsHidden): void {
  areHintsHidden = !isShown;
  writeText(HINTS_KEY, areHintsHidden ? '1' : '0');
  drawHints();
}

function drawHints(): void {
  setShown('loyHints', !areHintsHidden);
  setShown('loyHelpBtn', areHintsHidden);
}

function drawMode(): void {
  const isExact = isExactOnly();
  const placeholder = isExact
    ? 'Полный номер телефона или карта клиента'
    : 'Телефон, имя или номер карты клиента';
  find('loySearchInput')?.setAttribute('placeholder', placeholder);
  setShown('loyHintList', !isExact);
  setShown('loyHintExact', isExact);
}
