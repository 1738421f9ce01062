/** The way back from the offline page to the online one: offered to the cashier, or taken by the host. */
import { startAutomaticReturn } from './automatic-return.ts';

export { closeGoOnlineModal, goOnlineNow, offerGoOnline } from './offer.ts';

startAutomaticReturn();
