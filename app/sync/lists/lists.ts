import { createBankAccountsList } from './bank-accounts.ts';
import { createGoodsLists } from './goods.ts';
import { createPeopleLists } from './people.ts';
import type { ListsHost } from './pull.ts';
import { createShiftSalesList } from './shift-sales.ts';

export type ReferenceLists = ReturnType<typeof createReferenceLists>;

/** The shop's lists that the till keeps besides the catalogue. Each is pulled whole and replaces the old one. */
export function createReferenceLists(host: ListsHost) {
  return {
    ...createPeopleLists(host),
    ...createGoodsLists(host),
    ...createBankAccountsList(host),
    ...createShiftSalesList(host),
  };
}
