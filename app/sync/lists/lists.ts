import { createBankAccountsSync } from './bank-accounts.ts';
import { createGoodsSync } from './goods.ts';
import { createPeopleSync } from './people.ts';
import type { ListsHost } from './pull-list.ts';
import { createShiftSalesSync } from './shift-sales.ts';

export type ReferenceLists = ReturnType<typeof createReferenceLists>;

/**
 * The server's lists that the till stores besides the catalogue. Each list is downloaded completely and
 * replaces the old one.
 */
export function createReferenceLists(host: ListsHost) {
  return {
    ...createPeopleSync(host),
    ...createGoodsSync(host),
    ...createBankAccountsSync(host),
    ...createShiftSalesSync(host),
  };
}
