/*
 * Merges the route tables of the endpoint modules into one lookup, which the rest of the server
 * uses through `findRoute`. Each module exports its own table, `allRoutes` puts them in a list,
 * and `createRouter` receives a single merged object. This happens once, when the module is first
 * loaded, so a new endpoint module takes effect only after its table is imported here and added to
 * the list.
 */
import { catalogueRoutes } from './endpoints/catalogue.ts';
import { customerRoutes } from './endpoints/customers.ts';
import { deliveryRoutes } from './endpoints/delivery.ts';
import { deliveryFormRoutes } from './endpoints/delivery-form.ts';
import { goodsRoutes } from './endpoints/goods.ts';
import { historyRoutes } from './endpoints/history.ts';
import { loyaltyRoutes } from './endpoints/loyalty.ts';
import { officeRoutes } from './endpoints/office.ts';
import { pageServiceRoutes } from './endpoints/page-services.ts';
import { pageRoutes } from './endpoints/pages.ts';
import { pairingRoutes } from './endpoints/pairing.ts';
import { paperRoutes } from './endpoints/papers.ts';
import { parkedReceiptRoutes } from './endpoints/parked-receipts.ts';
import { referenceListRoutes } from './endpoints/reference-lists.ts';
import { refundRoutes } from './endpoints/refunds.ts';
import { repaymentRoutes } from './endpoints/repayments.ts';
import { saleRoutes } from './endpoints/sale.ts';
import { shiftRoutes } from './endpoints/shifts.ts';
import { signInRoutes } from './endpoints/sign-in.ts';
import { supplyRoutes } from './endpoints/supply.ts';
import { terminalRoutes } from './endpoints/terminals.ts';
import { uploadRoutes } from './endpoints/uploads.ts';
import { createRouter, type Routes } from './http.ts';

/** One entry for each file in `endpoints/`. */
export const allRoutes: Routes[] = [
  officeRoutes,
  pairingRoutes,
  signInRoutes,
  catalogueRoutes,
  referenceListRoutes,
  uploadRoutes,
  pageRoutes,
  pageServiceRoutes,
  shiftRoutes,
  goodsRoutes,
  saleRoutes,
  historyRoutes,
  refundRoutes,
  deliveryFormRoutes,
  deliveryRoutes,
  supplyRoutes,
  paperRoutes,
  parkedReceiptRoutes,
  loyaltyRoutes,
  customerRoutes,
  repaymentRoutes,
  terminalRoutes,
];

/**
 * The tables are copied from left to right into a new object, so the imported tables themselves
 * stay unchanged. If two tables have the same key, the one later in `allRoutes` silently replaces
 * the earlier one, so keys must be unique across all endpoint modules. A key that is added to a
 * table after this line has run is not seen by the router.
 */
export const findRoute = createRouter(Object.assign({}, ...allRoutes));
