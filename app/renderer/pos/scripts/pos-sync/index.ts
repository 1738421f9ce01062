export { closeExtraFunctionsModal, openExtraFunctionsModal } from './extra-functions.ts';
export {
  askBeforeLosingReceipt,
  closeExitConfirm,
  exitConfirmGo,
  exitConfirmHold,
  exitPos,
} from './leaving.ts';
