/**
 * Shows the data that the server has written into the online page. This script loads last, because it needs
 * the other scripts.
 */
import type { BankAccount } from '../../../../records/people.ts';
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
  if (typeof POS_NEXT_RECEIPT !== 'undefined' && POS_NEXT_RECEIPT) {
    setText('receiptNumber', POS_NEXT_RECEIPT);
  }

  // If `storeSettings` lacks a rule, the page itself has already decided: by its HTML or by a call.
  const { pos_allow_cashier_supply_requests: supply, pos_allow_cash_operations: cash } = rules;
  if (supply !== undefined) setShown('supplyRequestBtn', supply);
  if (cash !== undefined) setShown('cashOpsBtn', cash);
  if (rules.pos_allow_x_report !== undefined) window.applyXReportAllowed?.(rules.pos_allow_x_report);
  if (rules.universal_product_enabled && rules.universal_product_id) enableUniversalProductButton();
  if (rules.debt_sales_enabled === false) disableDebtTab();
  if (typeof POS_BANK_ACCOUNTS !== 'undefined')
    window.initBankAccounts?.(POS_BANK_ACCOUNTS as BankAccount[], Boolean(rules.split_bank_accounts));
  initSellerSelector();
}

document.addEventListener('DOMContentLoaded', applyDocumentData);
