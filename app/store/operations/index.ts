import { markNotTaken } from '../unbooked-records.ts';
import * as articles from './articles.ts';
import * as bankAccounts from './bank-accounts.ts';
import * as batches from './batches.ts';
import * as cashiers from './cashiers.ts';
import * as catalogue from './catalogue.ts';
import * as customers from './customers.ts';
import * as logs from './logs.ts';
import * as loyalty from './loyalty.ts';
import * as parkedReceipts from './parked-receipts.ts';
import * as products from './products.ts';
import * as quickProducts from './quick-products.ts';
import * as refunds from './refunds.ts';
import * as repayments from './repayments.ts';
import * as saleUnderWay from './sale-under-way.ts';
import * as sales from './sales.ts';
import * as salesHistory from './sales-history.ts';
import * as salesQueue from './sales-queue.ts';
import * as session from './session.ts';
import * as settings from './settings.ts';
import * as shift from './shift.ts';
import * as status from './status.ts';
import * as terminalNotes from './terminal-notes.ts';
import * as wholeCatalogue from './whole-catalogue.ts';

/** All operations that the host can call on the local database. */
export const operations = {
  ...articles,
  ...bankAccounts,
  ...batches,
  ...cashiers,
  ...catalogue,
  ...customers,
  ...repayments,
  ...parkedReceipts,
  ...logs,
  ...loyalty,
  ...products,
  ...quickProducts,
  ...refunds,
  ...saleUnderWay,
  ...terminalNotes,
  ...sales,
  ...salesHistory,
  ...salesQueue,
  ...session,
  ...settings,
  ...shift,
  ...status,
  ...wholeCatalogue,
  markNotTaken,
};
