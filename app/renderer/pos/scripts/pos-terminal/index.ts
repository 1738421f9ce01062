/**
 * Payments and refunds on the card terminals of Kaspi and Halyk. A terminal's answer can get lost while the
 * money moves. So a payment counts only when the terminal or the cashier has confirmed it. While its result
 * is unknown, only the cashier can decide to send it again.
 */
import { checkHalykAttemptLater } from './halyk/earlier-attempts.ts';
import { watchKaspiAttempt } from './kaspi/earlier-attempts.ts';
import { attemptsOfLastPage } from './memory/open-attempts.ts';

Object.assign(globalThis, { _posTerminalBusy: false } satisfies Partial<typeof globalThis>);

export { terminalReceiptParked } from './memory/open-attempts.ts';
export {
  claimTerminalRefund,
  releaseUnclaimedPayment,
  terminalCartChanged,
  unclaimedPaymentSum,
  unclaimedRefundSums,
} from './memory/unclaimed-operations.ts';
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
} from './start-operation.ts';
export {
  getTerminalForAccount,
  getTerminals,
  initTerminals,
  terminalBankLabel,
  terminalMethodLabel,
  terminalNotReadyText,
} from './terminals.ts';
export { cancelTerminalOperation } from './windows/wait.ts';

document.addEventListener('DOMContentLoaded', () => {
  attemptsOfLastPage.then((left) => {
    for (const attempt of left) void (attempt.isHalyk ? checkHalykAttemptLater : watchKaspiAttempt)(attempt);
  });
});
