/** The bundle wizard: the cashier picks the products for a bundle, and the gifts that the customer takes. */
export { _bcBack, _bcCloseModal, _bcNext, bundleChoiceUnderWay, openBundleChoiceModal } from './window.ts';
