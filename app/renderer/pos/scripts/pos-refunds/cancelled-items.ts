import type { AdminAuth } from '../../../../records/people.ts';
import type { CartLine } from '../../globals.ts';
import { currentCashier } from '../../lib/context.ts';
import { askServer, NO_TIMEOUT } from '../../lib/server.ts';

/** Logs a line that was removed from a receipt, for the shop's back office. The cashier sees no errors. */
export async function logCancelledItem(
  line: CartLine,
  reason = '',
  admin: AdminAuth | null = null,
): Promise<void> {
  // Read all values before the first `await`, because an empty cart loses its link to the parked receipt.
  const item = {
    product_id: line.product_id,
    quantity: line.quantity,
    price: line.price,
    reason,
    admin_id: admin?.admin_id ?? null,
    pending_receipt_number: window._restoredPendingNumber || null,
    pending_chain_id: window._restoredChainId || null,
  };
  const host = window.DesktopBridge;
  if (!host?.saveCancelledItem) {
    const { failure } = await askServer('/api/pos/cancel-item', { body: item, timeoutMs: NO_TIMEOUT });
    if (failure) console.warn('Не удалось залогировать удаление:', failure);
    return;
  }
  try {
    await host.saveCancelledItem({
      ...item,
      product_name: line.name,
      cashier_id: currentCashier()?.id || 0,
      register_id: currentShift?.register_id || null,
      created_at: new Date().toISOString(),
    });
  } catch (error) {
    console.error('Ошибка сохранения отменённого товара:', error);
  }
}
