/**
 * The card terminals of Kaspi and Halyk. Their answers can be lost while the money moves, so nothing counts as paid
 * without the terminal's word or the cashier's, and nothing is sent again while an earlier end is unknown.
 */
import { lookLater } from './halyk/left-open.ts';
import { watchLeftOpen } from './kaspi/left-open.ts';
import { initTerminals } from './list.ts';
import { leftOpenBefore } from './memory/open.ts';

Object.assign(globalThis, { _posTerminalBusy: false } satisfies Partial<typeof globalThis>);

export {
  getTerminalForAccount,
  getTerminals,
  initTerminals,
  terminalBankLabel,
  terminalMethodLabel,
  terminalNotReadyText,
} from './list.ts';
export { terminalReceiptParked } from './memory/open.ts';
export {
  claimTerminalRefund,
  releaseUnclaimedPayment,
  terminalCartChanged,
  unclaimedPaymentSum,
  unclaimedRefundSums,
} from './memory/unclaimed.ts';
export { terminalReceiptBack } from './operation.ts';
export {
  aimTerminalKeypad,
  closeTerminalForm,
  onNewTerminalTypeChange,
  terminalIpNumpadPress,
} from './settings/form.ts';
export { closeTerminalHelpModal, openTerminalHelpModal, showTerminalHelpTab } from './settings/help.ts';
export { closeTerminalSettingsModal, openTerminalSettings, saveTerminalForm } from './settings/window.ts';
export {
  mayBePaidOnTerminal,
  startTerminalPayment,
  startTerminalRefund,
  terminalOperationAlive,
} from './start.ts';
export { cancelTerminalOperation } from './windows/wait.ts';

document.addEventListener('DOMContentLoaded', () => {
  if (typeof POS_TERMINALS !== 'undefined') initTerminals(POS_TERMINALS);
  leftOpenBefore.then((left) => {
    for (const attempt of left) void (attempt.isHalyk ? lookLater : watchLeftOpen)(attempt);
  });
});
