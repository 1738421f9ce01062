/**
 * Shows the data that the server has written into the online page. This script loads last, because it needs
 * the other scripts.
 */
import { currentCashier, shopRules } from '../../lib/context.ts';
import { setShown, setText } from '../../lib/dom.ts';
import { disableDebtTab, enableUniversalProductButton } from '../../lib/sale-screen-rules.ts';
import { initSellerSelector } from '../pos-core/index.ts';

function applyDocumentData(): void {
  const rules = shopRules();
  const user = currentCashier();
  if (user) setText('cashierName', user.display_name || user.username);
  if (typeof POS_REGISTER_NAME !== 'undefined' && POS_REGISTER_NAME) {
    setText('posRegisterName', POS_REGISTER_NAME);
  }

  // If `storeSettings` lacks this rule, the page itself has already shown or hidden the button.
  if (rules.pos_allow_cash_operations !== undefined) setShown('cashOpsBtn', rules.pos_allow_cash_operations);
  if (rules.universal_product_enabled && rules.universal_product_id) enableUniversalProductButton();
  if (rules.debt_sales_enabled === false) disableDebtTab();
  initSellerSelector();
}

document.addEventListener('DOMContentLoaded', applyDocumentData);
