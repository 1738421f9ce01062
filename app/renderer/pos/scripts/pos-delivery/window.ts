import { findById, isVisible, setShown } from '../../lib/dom.ts';
import { closeShownKeyboard } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { deliveryScanTarget } from './form/goods.ts';
import { openOrderForm } from './form/order-form.ts';
import { loadDeliveryOrders, setDeliveryFilter } from './order-list.ts';

/** While the page has this class, the on-screen keyboard is so small that the form stays visible. */
const COMPACT_KEYBOARD = 'dlv-kb-compact';

defineWindow('deliveryModal', {
  close: closeDeliveryModal,
  get scan() {
    return deliveryScanTarget();
  },
  get serial() {
    return deliveryScanTarget();
  },
});

export function showDeliveryModal(): Promise<void> {
  dropFocus();
  setWindowOpen('deliveryModal');
  document.body.classList.add(COMPACT_KEYBOARD);
  return switchDeliveryView('list');
}

export function closeDeliveryModal(): void {
  closeShownKeyboard();
  dropFocus();
  setWindowOpen('deliveryModal', false);
  document.body.classList.remove(COMPACT_KEYBOARD);
  focusSearchInput();
}

export async function switchDeliveryView(view: 'list' | 'new'): Promise<void> {
  const isList = view === 'list';
  const wasForm = isVisible(findById('deliveryFormView'));
  // A touch on the tab that is already open must not clear the typed order.
  if (!isList && wasForm) return;
  closeShownKeyboard();
  setShown('deliveryListView', isList);
  setShown('deliveryFormView', !isList);
  findById('deliveryTabList')?.classList.toggle('active', isList);
  findById('deliveryTabNew')?.classList.toggle('active', !isList);
  if (!isList) openOrderForm();
  // After the form, show the active orders. With another filter the new order would not be visible.
  else await (wasForm ? setDeliveryFilter('active') : loadDeliveryOrders());
}
