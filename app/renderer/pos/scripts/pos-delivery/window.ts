import { findById, isVisible, setShown } from '../../lib/dom.ts';
import { closeShownKeyboard } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { deliveryScanTarget } from './form/goods.ts';
import { openOrderForm } from './form/order-form.ts';
import { loadDeliveryOrders, setDeliveryFilter } from './order-list.ts';

/** While the page bears it, the on-screen keyboard is small enough to leave the form in view. */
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
  showWindow('deliveryModal');
  document.body.classList.add(COMPACT_KEYBOARD);
  return switchDeliveryView('list');
}

export function closeDeliveryModal(): void {
  closeShownKeyboard();
  dropFocus();
  showWindow('deliveryModal', false);
  document.body.classList.remove(COMPACT_KEYBOARD);
  focusSearchInput();
}

export async function switchDeliveryView(view: 'list' | 'new'): Promise<void> {
  const isList = view === 'list';
  const wasForm = isVisible(findById('deliveryFormView'));
  // A stray touch on the open tab must not cost the order that is being typed.
  if (!isList && wasForm) return;
  closeShownKeyboard();
  setShown('deliveryListView', isList);
  setShown('deliveryFormView', !isList);
  findById('deliveryTabList')?.classList.toggle('active', isList);
  findById('deliveryTabNew')?.classList.toggle('active', !isList);
  if (!isList) openOrderForm();
  // After a look at the cancelled ones she would not see the order that she has just made.
  else await (wasForm ? setDeliveryFilter('active') : loadDeliveryOrders());
}
