import { catalogue } from './endpoints/catalogue.ts';
import { customers } from './endpoints/customers.ts';
import { delivery } from './endpoints/delivery.ts';
import { deliveryForm } from './endpoints/delivery-form.ts';
import { frame } from './endpoints/frame.ts';
import { goods } from './endpoints/goods.ts';
import { held } from './endpoints/held.ts';
import { history } from './endpoints/history.ts';
import { referenceLists } from './endpoints/lists.ts';
import { loyalty } from './endpoints/loyalty.ts';
import { office } from './endpoints/office.ts';
import { pages } from './endpoints/pages.ts';
import { pairing } from './endpoints/pairing.ts';
import { papers } from './endpoints/papers.ts';
import { refunds } from './endpoints/refunds.ts';
import { repayments } from './endpoints/repayments.ts';
import { sale } from './endpoints/sale.ts';
import { shifts } from './endpoints/shifts.ts';
import { signingIn } from './endpoints/sign-in.ts';
import { supply } from './endpoints/supply.ts';
import { terminals } from './endpoints/terminals.ts';
import { uploads } from './endpoints/uploads.ts';
import { type Routes, router } from './http.ts';

/** Each area with its own file. */
const areas: Routes[] = [
  office,
  pairing,
  signingIn,
  catalogue,
  referenceLists,
  uploads,
  pages,
  frame,
  shifts,
  goods,
  sale,
  history,
  refunds,
  deliveryForm,
  delivery,
  supply,
  papers,
  held,
  loyalty,
  customers,
  repayments,
  terminals,
];

export const findRoute = router(Object.assign({}, ...areas));
