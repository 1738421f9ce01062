import type { AdminAuth } from '../../../records/people.ts';
import { shopRules } from './context.ts';

/**
 * Does what some shops allow only with an administrator's PIN: at once and with null where the shop wants none,
 * else when the PIN was accepted, and never when its window is closed.
 */
export function askAdminIfRequired(
  action: string,
  details: Record<string, unknown>,
  onAllowed: (admin: AdminAuth | null) => void,
): void {
  if (shopRules().pos_require_admin_for_actions) window.requireAdminAuth?.(action, details, onAllowed);
  else onAllowed(null);
}
