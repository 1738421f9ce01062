/**
 * The checks before a Halyk operation is sent. If one fails, it is certain that this operation has moved no
 * money. A cancel ends the checks immediately.
 */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { pause } from '../../../../lib/pause.ts';
import { askAboutEarlierAttempt } from '../memory/ask-about-earlier.ts';
import {
  handleEarlierSuccess,
  isExpiredPayment,
  offerUnclaimedOperation,
  unknownOutcomeText,
} from '../memory/late-success.ts';
import {
  closeAttempt,
  earlierAttempts,
  isAttemptOpen,
  markAttemptTold,
  openAttemptOfCustomer,
  saveOpenAttempt,
} from '../memory/open-attempts.ts';
import { UNCLAIMED_TTL_MS } from '../memory/unclaimed-operations.ts';
import { isRefund, mayBeSameCustomer, type Operation, type TerminalAttempt } from '../operation.ts';
import { logOperation, trackOperationFailure } from '../telemetry.ts';
import { waitTerminalUserAction } from '../windows/decision.ts';
import { hideTerminalWaitModal, showTerminalWaitModal, updateTerminalStatus } from '../windows/wait.ts';
import { _halykFingerprint, type HalykAnswer } from './answer.ts';
import { _halykCall } from './call.ts';
import { findAttemptOutcome } from './earlier-attempts.ts';
import { requestInFlight } from './long-request.ts';
import { _halykNetErrorText } from './texts.ts';

const _HALYK_BUSY_WAIT_MS = 20_000;
const BASELINE_TIMEOUT_MS = 5000;
const CANCELLED = Symbol('cancelled');

/** Null means that the operation may go on. Any other result ends it. */
type CheckResult = Promise<TerminalResult | null>;
/** Waits for a request, and throws if the cashier cancels before the answer. */
type UntilCancel = <Answer>(request: Promise<Answer>) => Promise<Answer>;

export async function _halykBeforeOperation(op: Operation): CheckResult {
  const cancel = Promise.withResolvers<typeof CANCELLED>();
  op.onCancel = () => {
    op.cancelRequested = true;
    cancel.resolve(CANCELLED);
    hideTerminalWaitModal();
  };
  const untilCancel: UntilCancel = async (request) => {
    const answer = await Promise.race([cancel.promise, request]);
    if (answer === CANCELLED) throw CANCELLED;
    return answer;
  };
  try {
    return (
      (await waitForPreviousRequest(op, untilCancel)) ??
      (await offerUnclaimedOperation(op)) ??
      (await checkConnection(op, untilCancel)) ??
      (await checkLastOperation(op, untilCancel)) ??
      (await offerUnclaimedOperation(op))
    );
  } catch (error) {
    if (error !== CANCELLED) throw error;
    return { cancelled: true };
  }
}

async function waitForPreviousRequest(op: Operation, untilCancel: UntilCancel): CheckResult {
  if (!requestInFlight()) return null;
  updateTerminalStatus('Терминал ещё не ответил по прошлой операции — ждём…');
  logOperation(op, 'WAIT_PREVIOUS');
  await untilCancel(Promise.race([requestInFlight(), pause(_HALYK_BUSY_WAIT_MS)]));
  if (!requestInFlight()) return null;
  trackOperationFailure(op, 'busy', { status: 'fail' });
  const error =
    'Терминал Halyk ещё занят прошлой операцией. Завершите или отмените её на самом терминале (красная кнопка) и повторите.';
  const earlier = openAttemptOfCustomer(op);
  return earlier ? askAboutEarlierAttempt(op, earlier, { error }) : waitTerminalUserAction(op, { error });
}

async function checkConnection(op: Operation, untilCancel: UntilCancel): CheckResult {
  updateTerminalStatus('Проверяем связь с терминалом…');
  const { d, error } = await untilCancel(_halykCall(op.terminal, 'echo'));
  if (d) return null;
  logOperation(op, 'PRECHECK_ERR', error);
  trackOperationFailure(op, 'precheck', { error });
  // The error text may send the cashier to the terminal's own menu. An earlier operation of this customer may
  // already have succeeded there, so the hint names it.
  const earlier = openAttemptOfCustomer(op);
  return waitTerminalUserAction(op, {
    error: _halykNetErrorText(error, op.terminal, op.operation),
    hint: earlier && unknownOutcomeText(earlier),
  });
}

/**
 * Reads the terminal's last operation. It shows how an earlier attempt has ended, and later helps to
 * distinguish the new operation from earlier ones.
 */
async function checkLastOperation(op: Operation, untilCancel: UntilCancel): CheckResult {
  let { d, error } = await untilCancel(_halykCall(op.terminal, 'preResp', undefined, BASELINE_TIMEOUT_MS));
  // Look for a recent attempt whose result is still needed. Older ones must not stop the new operation:
  // otherwise a terminal that never answers this question could take no payment again.
  const earlier = earlierAttempts(op).find(
    ({ isQuiet, isOvertaken, hasConsent, startedAt }) =>
      !isQuiet && !isOvertaken && !hasConsent && Date.now() - startedAt < UNCLAIMED_TTL_MS,
  );
  if (!d && earlier) {
    // Ask again with a longer timeout. The terminal remembers only one operation, so the new one would
    // replace the result that the till still needs.
    updateTerminalStatus('Узнаём у терминала, чем закончилась прошлая операция…');
    ({ d, error } = await untilCancel(_halykCall(op.terminal, 'preResp')));
    if (!d) {
      logOperation(op, 'PRECHECK_UNRESOLVED', error);
      trackOperationFailure(op, 'precheck', { error: `preResp: ${error}` });
      return askAboutBlockingAttempt(op, earlier);
    }
  }
  op.baseline = d ? _halykFingerprint(d) : null;
  return _halykCheckUnresolved(op, untilCancel, d);
}

async function _halykCheckUnresolved(
  op: Operation,
  untilCancel: UntilCancel,
  last?: HalykAnswer,
): CheckResult {
  const blockingAttempts: TerminalAttempt[] = [];
  for (const earlier of earlierAttempts(op)) {
    const outcome = await untilCancel(findAttemptOutcome(op.terminal, earlier, last));
    const isNew = outcome === 'running' ? !earlier.isOvertaken : !earlier.isTold;
    const mustAsk = outcome !== 'over' && (isNew || mayBeSameCustomer(earlier, op));
    if (typeof outcome === 'object') await handleEarlierSuccess(op, earlier, outcome);
    else if (mustAsk && !earlier.isQuiet && !earlier.hasConsent) blockingAttempts.push(earlier);
    // The attempt stays open, because its receipt may come back. Its baseline is removed, so that no later
    // operation is taken for it.
    else if (outcome === 'lost' && !isExpiredPayment(earlier) && !earlier.isQuiet && !earlier.hasConsent) {
      saveOpenAttempt(Object.assign(earlier, { baseline: null }));
    } else if (outcome !== 'running') closeAttempt(earlier);
  }
  const [blockingAttempt] = blockingAttempts.filter(isAttemptOpen);
  if (!blockingAttempt || op.cancelRequested) return null;
  return askAboutBlockingAttempt(op, blockingAttempt);
}

/**
 * If the cashier chooses "Повторить", the earlier attempt does not stop the next payment either. Otherwise a
 * terminal that never tells the result would stop everybody.
 */
async function askAboutBlockingAttempt(op: Operation, earlier: TerminalAttempt): CheckResult {
  const choice = await askAboutEarlierAttempt(op, earlier, { ambiguous: true, mayRepeat: true });
  markAttemptTold(earlier);
  earlier[mayBeSameCustomer(earlier, op) ? 'hasConsent' : 'isOvertaken'] = choice.retry;
  if (!choice.retry || !isRefund(op)) return choice;
  // A payment starts again when the cashier presses "ОПЛАТА" again. A refund has no second press, so it goes
  // on here. It repeats the checks, because the terminal may have finished meanwhile.
  showTerminalWaitModal(op);
  return _halykBeforeOperation(op);
}
