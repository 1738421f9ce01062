/** What is asked before money moves. Every failure here has a known outcome, and a cancel ends it at once. */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import { pause } from '../../../../lib/pause.ts';
import { foundBefore, isExpired, offerUnclaimed, unknownEndText } from '../memory/found.ts';
import { closeAttempt, isLeftOpen, keepOpen, keepTold, openBefore, openOfCustomer } from '../memory/open.ts';
import { askAboutEarlier } from '../memory/question.ts';
import { UNCLAIMED_TTL_MS } from '../memory/unclaimed.ts';
import { type Attempt, isRefund, mayBeSameCustomer, type Operation } from '../operation.ts';
import { log, trackFailure } from '../telemetry.ts';
import { waitTerminalUserAction } from '../windows/decision.ts';
import { hideTerminalWaitModal, showTerminalWaitModal, updateTerminalStatus } from '../windows/wait.ts';
import { _halykFingerprint, type HalykAnswer } from './answer.ts';
import { _halykCall } from './call.ts';
import { fateOf } from './left-open.ts';
import { requestInFlight } from './long-request.ts';
import { _halykNetErrorText } from './texts.ts';

const _HALYK_BUSY_WAIT_MS = 20_000;
const BASELINE_MS = 5000;
const CANCELLED = Symbol('cancelled');

/** Null: the operation may go on. */
type End = Promise<TerminalResult | null>;
/** Waits for a request, and throws when the cashier cancels first. */
type UntilCancel = <Answer>(request: Promise<Answer>) => Promise<Answer>;

export async function _halykBeforeOperation(op: Operation): End {
  const cancel = Promise.withResolvers<typeof CANCELLED>();
  op.onCancel = () => {
    op.cancelRequested = true;
    cancel.resolve(CANCELLED);
    hideTerminalWaitModal();
  };
  const until: UntilCancel = async (request) => {
    const answer = await Promise.race([cancel.promise, request]);
    if (answer === CANCELLED) throw CANCELLED;
    return answer;
  };
  try {
    return (
      (await waitForPrevious(op, until)) ??
      (await offerUnclaimed(op)) ??
      (await echo(op, until)) ??
      (await takeBaseline(op, until)) ??
      (await offerUnclaimed(op))
    );
  } catch (error) {
    if (error !== CANCELLED) throw error;
    return { cancelled: true };
  }
}

async function waitForPrevious(op: Operation, until: UntilCancel): End {
  if (!requestInFlight()) return null;
  updateTerminalStatus('Терминал ещё не ответил по прошлой операции — ждём…');
  log(op, 'WAIT_PREVIOUS');
  await until(Promise.race([requestInFlight(), pause(_HALYK_BUSY_WAIT_MS)]));
  if (!requestInFlight()) return null;
  trackFailure(op, 'busy', { status: 'fail' });
  const error =
    'Терминал Halyk ещё занят прошлой операцией. Завершите или отмените её на самом терминале (красная кнопка) и повторите.';
  const earlier = openOfCustomer(op);
  return earlier ? askAboutEarlier(op, earlier, { error }) : waitTerminalUserAction(op, { error });
}

async function echo(op: Operation, until: UntilCancel): End {
  updateTerminalStatus('Проверяем связь с терминалом…');
  const { d, error } = await until(_halykCall(op.terminal, 'echo'));
  if (d) return null;
  log(op, 'PRECHECK_ERR', error);
  trackFailure(op, 'precheck', { error });
  // Its words send the cashier to the terminal's own menu.
  const earlier = openOfCustomer(op);
  return waitTerminalUserAction(op, {
    error: _halykNetErrorText(error, op.terminal, op.operation),
    hint: earlier && unknownEndText(earlier),
  });
}

/** The terminal's last operation tells this one from those before, and how the one before has ended. */
async function takeBaseline(op: Operation, until: UntilCancel): End {
  let { d, error } = await until(_halykCall(op.terminal, 'preResp', undefined, BASELINE_MS));
  // Not for ever: a terminal that never tells would take no payment again.
  const earlier = openBefore(op).find(
    ({ isQuiet, isOvertaken, hasConsent, startedAt }) =>
      !isQuiet && !isOvertaken && !hasConsent && Date.now() - startedAt < UNCLAIMED_TTL_MS,
  );
  if (!d && earlier) {
    // The new operation would take its place in the terminal's memory.
    updateTerminalStatus('Узнаём у терминала, чем закончилась прошлая операция…');
    ({ d, error } = await until(_halykCall(op.terminal, 'preResp')));
    if (!d) {
      log(op, 'PRECHECK_UNRESOLVED', error);
      trackFailure(op, 'precheck', { error: `preResp: ${error}` });
      return askOnce(op, earlier);
    }
  }
  op.baseline = d ? _halykFingerprint(d) : null;
  return _halykCheckUnresolved(op, until, d);
}

async function _halykCheckUnresolved(op: Operation, until: UntilCancel, last?: HalykAnswer): End {
  const obstacles: Attempt[] = [];
  for (const earlier of openBefore(op)) {
    const fate = await until(fateOf(op.terminal, earlier, last));
    const isNew = fate === 'running' ? !earlier.isOvertaken : !earlier.isTold;
    const mustAsk = fate !== 'over' && (isNew || mayBeSameCustomer(earlier, op));
    if (typeof fate === 'object') await foundBefore(op, earlier, fate);
    else if (mustAsk && !earlier.isQuiet && !earlier.hasConsent) obstacles.push(earlier);
    // Its receipt may come back, but it can no longer be told from the operations to come.
    else if (fate === 'lost' && !isExpired(earlier) && !earlier.isQuiet && !earlier.hasConsent) {
      keepOpen(Object.assign(earlier, { baseline: null }));
    } else if (fate !== 'running') closeAttempt(earlier);
  }
  const [obstacle] = obstacles.filter(isLeftOpen);
  if (!obstacle || op.cancelRequested) return null;
  return askOnce(op, obstacle);
}

/** Her "Повторить" holds for the next press, too: a terminal that never tells would shut everybody out. */
async function askOnce(op: Operation, earlier: Attempt): End {
  const choice = await askAboutEarlier(op, earlier, { ambiguous: true, mayRepeat: true });
  keepTold(earlier);
  earlier[mayBeSameCustomer(earlier, op) ? 'hasConsent' : 'isOvertaken'] = choice.retry;
  if (!choice.retry || !isRefund(op)) return choice;
  // A refund has no second press to wait for. The terminal may have finished meanwhile, so it is asked anew.
  showTerminalWaitModal(op);
  return _halykBeforeOperation(op);
}
