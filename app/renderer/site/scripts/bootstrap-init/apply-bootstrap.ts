/*
 * Hands the parts of a server answer to global functions of the page, which fill the header.
 * `initHeader` calls `applyBootstrap` with the cached answer first, and `fetchBootstrap` calls it
 * again with the fresh one, so each page function can run twice on one page.
 */
import { callPageFunction } from '../../lib/page-function.ts';

export interface Bootstrap {
  success?: boolean;
  settings?: Record<string, unknown>;
  stores?: unknown;
  summary_access?: { has_access: boolean };
  notifications?: { counts: Record<string, number>; total: number };
}

/**
 * Logs an error instead of throwing it. Otherwise one failed part of the header would leave the others empty.
 */
function safeCall(name: string, value: unknown): void {
  try {
    callPageFunction(name, value);
  } catch (error) {
    console.error('[bootstrap]', name, error);
  }
}

export function applyBootstrap(answer: Bootstrap | null | undefined): void {
  if (!answer?.success) return;
  const { settings, stores, summary_access, notifications } = answer;
  if (settings) {
    safeCall('applyProductionEnabled', Boolean(settings.production_enabled));
    safeCall('applySalesRepEnabled', Boolean(settings.sales_rep_enabled));
    safeCall('applyDeliveryEnabled', Boolean(settings.delivery_enabled));
    safeCall('applyXReportAllowed', Boolean(settings.pos_allow_x_report));
    // Only an explicit `false` turns tooltips off. A missing setting counts as on here, but as off
    // in the four calls above.
    safeCall('applyShowTooltips', settings.show_tooltips !== false);
  }
  if (stores) safeCall('applyStores', stores);
  // Unlike settings and stores, a missing part is still passed on, as no access or zero, so it
  // replaces what an older cached answer has shown.
  safeCall('applySummaryAccess', summary_access || { has_access: false });
  safeCall('applyNotificationsBootstrap', { notifications: notifications || { counts: {}, total: 0 } });
}

export function showUnfiscalized(answer: unknown): void {
  safeCall('applyUnfiscalized', answer || {});
}
