import { completeRules } from '../../../../records/shop-rules.ts';
import { shopRules } from '../../lib/context.ts';

/** Creating unknown products and changing prices need the server, so the offline page allows neither. */
const RULES_WITHOUT_SERVER = { quick_add_product_enabled: false, pos_allow_price_edit: false };

export async function loadRules(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.getStoreSettings) return;
  try {
    window.storeSettings = { ...completeRules(await host.getStoreSettings()), ...RULES_WITHOUT_SERVER };
    window.initLoyalty?.();
  } catch (error) {
    console.error('Не удалось загрузить storeSettings:', error);
    window.storeSettings = { ...completeRules(), ...RULES_WITHOUT_SERVER };
  }
}

/** Loads the rules that forbid the sale of some goods at certain times of the day. */
export async function loadRestrictions(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.getCategoryRestrictions) return;
  try {
    window.POS_RESTRICTIONS = (await host.getCategoryRestrictions()) || [];
    window.invalidatePosRestrictionSets?.();
  } catch (error) {
    console.error('Не удалось загрузить запреты продажи по времени:', error);
    window.POS_RESTRICTIONS = [];
  }
}

export async function loadBankAccounts(): Promise<void> {
  if (!shopRules().split_bank_accounts) return;
  try {
    const accounts = await window.DesktopBridge!.getBankAccounts!();
    window.initBankAccounts?.(accounts, true);
  } catch (error) {
    console.error('Не удалось загрузить банковские счета:', error);
  }
}
