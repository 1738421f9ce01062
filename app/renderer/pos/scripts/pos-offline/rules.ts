/*
 * Gets the shop's rules, the sale bans and the bank accounts from the desktop bridge and hands
 * them to the page through window. Each loader catches its own errors, so a failed request doesn't
 * reject the caller's promise. The rules must be read before the bank accounts, because a rule
 * decides whether accounts are requested.
 */
import type { StoreSettings } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';

/** What holds while the host can't say what the shop wants. */
const reduced: StoreSettings = {
  ofd_provider: 'none',
  webkassa_enabled: false,
  rekassa_enabled: false,
  ofd_fiscal_mode: 'all',
  pos_rounding_mode: 'none',
  debt_sales_enabled: true,
};

export async function readRules(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.getStoreSettings) return;
  try {
    // The rules are stored before initLoyalty is called, so that it can already find them.
    window.storeSettings = complete(await host.getStoreSettings());
    window.initLoyalty?.();
  } catch (error) {
    console.error('Не удалось загрузить storeSettings:', error);
    // A copy is stored, so later changes to window.storeSettings leave the reduced set as it is.
    window.storeSettings = { ...reduced };
  }
}

/**
 * Most missing values become off, zero or a default, but debt sales stay on unless the host sends
 * exactly false. universal_product_enabled is passed on unchanged, because undefined and false
 * differ: only false stops the local search for that product. A quantity sent as "0.5" becomes
 * 0.5, and unreadable text becomes 0.
 */
function complete(sent: StoreSettings): StoreSettings {
  return {
    ofd_provider: sent.ofd_provider || 'none',
    webkassa_enabled: sent.webkassa_enabled || false,
    rekassa_enabled: sent.rekassa_enabled || false,
    ofd_fiscal_mode: sent.ofd_fiscal_mode || 'all',
    pos_rounding_mode: sent.pos_rounding_mode || 'none',
    debt_sales_enabled: sent.debt_sales_enabled !== false,
    multi_cashier_enabled: sent.multi_cashier_enabled || false,
    split_bank_accounts: sent.split_bank_accounts || false,
    // These need the server, so the host never sends them.
    quick_add_product_enabled: false,
    pos_allow_price_edit: false,
    pos_block_sale_without_stock: sent.pos_block_sale_without_stock || false,
    pos_require_admin_for_actions: sent.pos_require_admin_for_actions || false,
    pos_quick_weighted_separate_lines: sent.pos_quick_weighted_separate_lines || false,
    pos_ask_weight_on_add: sent.pos_ask_weight_on_add || false,
    pos_liter_quick_qty: Number(sent.pos_liter_quick_qty) || 0,
    service_fee_enabled: sent.service_fee_enabled || false,
    service_fee_percent: sent.service_fee_percent || 0,
    service_fee_name: sent.service_fee_name || 'Обслуживание',
    loyalty: sent.loyalty || null,
    universal_product_enabled: sent.universal_product_enabled,
    universal_product_id: sent.universal_product_id || null,
  };
}

/** The time-of-day bans. */
export async function startRestrictions(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.getCategoryRestrictions) return;
  try {
    // An empty answer becomes an empty list. If the bridge lacks the method, the function has
    // already returned and the present value stays.
    window.POS_RESTRICTIONS = (await host.getCategoryRestrictions()) || [];
    window.invalidatePosRestrictionSets?.();
  } catch (error) {
    console.error('Не удалось загрузить запреты продажи по времени:', error);
    window.POS_RESTRICTIONS = [];
  }
}

export async function startBankAccounts(): Promise<void> {
  if (!shopRules().split_bank_accounts) return;
  try {
    const accounts = await window.DesktopBridge!.getBankAccounts!();
    window.initBankAccounts?.(accounts, true);
  } catch (error) {
    // After a failure initBankAccounts isn't called, so the accounts and the choice set earlier
    // stay in place.
    console.error('Не удалось загрузить банковские счета:', error);
  }
}
