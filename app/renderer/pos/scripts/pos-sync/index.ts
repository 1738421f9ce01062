export { closeExtraFunctionsModal, openExtraFunctionsModal } from './extra-functions.ts';
export { closeExitConfirm, exitConfirmGo, exitConfirmHold, exitPos } from './leaving.ts';
