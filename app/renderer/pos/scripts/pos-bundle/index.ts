/** The bundle wizard: what the customer chooses for a bundle, and which of its gifts he takes. */
export { _bcBack, _bcCloseModal, _bcNext, bundleChoiceUnderWay, openBundleChoiceModal } from './window.ts';
