import type { AdminAuth } from '../../../records/people.ts';
import { shopRules } from './context.ts';

/**
 * For actions that some shops allow only with an administrator's PIN. Calls `onAllowed` when the PIN was
 * accepted. If the shop requires no PIN, calls it immediately, with null. If the cashier closes the PIN
 * window, `onAllowed` is not called.
 */
export function askAdminIfRequired(
  action: string,
  details: Record<string, unknown>,
  onAllowed: (admin: AdminAuth | null) => void,
): void {
  if (shopRules().pos_require_admin_for_actions) window.requireAdminAuth?.(action, details, onAllowed);
  else onAllowed(null);
}
