/**
 * The return from the offline page to the online page. Either the cashier accepts an offer, or the host
 * starts the return.
 */
import { startAutomaticReturn } from './automatic-return.ts';

export { closeGoOnlineModal, goOnlineNow, offerGoOnline } from './offer.ts';

startAutomaticReturn();
