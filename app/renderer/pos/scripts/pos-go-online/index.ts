/**
 * The return from the offline page to the online page. The cashier accepts an offer, or the host starts it.
 */
import { startAutomaticReturn } from './automatic-return.ts';

export { closeGoOnlineModal, goOnlineNow, offerGoOnline } from './offer.ts';

startAutomaticReturn();
