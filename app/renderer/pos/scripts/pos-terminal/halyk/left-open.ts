/** A Halyk terminal remembers only its last operation, and its QR bills. That is all there is to ask later. */
import type { TerminalRecord } from '../../../../../records/terminal.ts';
import { pause } from '../../../../lib/pause.ts';
import { _terminalById } from '../list.ts';
import { type Found, foundLate, isOld } from '../memory/found.ts';
import { closeAttempt, isLeftOpen } from '../memory/open.ts';
import { type Attempt, isYoung, now, type Operation, RUNNING_MS } from '../operation.ts';
import {
  _halykFingerprint,
  _halykPaid,
  _halykSuccess,
  _halykUncertain,
  type HalykAnswer,
  looksLike,
  text,
} from './answer.ts';
import { askBill } from './bill.ts';
import { _halykCall } from './call.ts';
import { _halykDescribe } from './texts.ts';

/** So long the bank's app lets a scanned bill be confirmed. */
const CONFIRMING_MS = 120_000;
const LOOK_AGAIN_MS = 10_000;

/** "over": no money has moved. "lost": it has ended, and nobody can say how. */
export type Fate = Found | 'over' | 'running' | 'lost';

export const foundIn = (d: HalykAnswer, attempt: Attempt): Found => ({
  result: _halykSuccess(d, attempt),
  text: _halykDescribe(d),
});

const undecided = (attempt: Attempt) => (isYoung(attempt) ? 'running' : 'lost');

/** `last` is the terminal's last operation, where it has told that. */
export async function fateOf(terminal: TerminalRecord, attempt: Attempt, last?: HalykAnswer): Promise<Fate> {
  const isOwn = last && attempt.number !== '' && text(last.uniqueId) === attempt.number;
  if (isOwn && _halykPaid(last)) return foundIn(last, attempt);
  if (isOwn) attempt.bill ||= text(last.billNumber) || undefined;
  if (attempt.bill) {
    const { paid, isDead } = await askBill(terminal, attempt.bill, {
      amount: attempt.amount,
      ...(isOwn && last),
    });
    return paid ? foundIn(paid, attempt) : isDead ? 'over' : undecided(attempt);
  }
  if (isOwn && !_halykUncertain(last)) return 'over';
  // "Busy", or "No operation" after a restart, reads like any other decline, and says nothing of this one.
  if (!last || !_halykPaid(last) || attempt.baseline === null) return undecided(attempt);
  if (_halykFingerprint(last) === attempt.baseline) {
    // The customer may still be typing his PIN, and without a number two payments may read alike.
    return !isYoung(attempt) && text(last.tagRRN) ? 'over' : undecided(attempt);
  }
  if (text(last.uniqueId)) return 'lost';
  return looksLike(last, attempt) && !isOld(attempt) ? foundIn(last, attempt) : 'lost';
}

/** What stays undecided is left to the next operation on that terminal. */
export async function lookAt(op: Attempt & Partial<Operation>): Promise<void> {
  const terminal = op.terminal ?? _terminalById(op.terminalId);
  if (!terminal || !isLeftOpen(op)) return;
  const last = op.bill ? undefined : (await _halykCall(terminal, 'preResp')).d;
  const fate = await fateOf(terminal, op, last);
  if (fate === 'over') closeAttempt(op);
  else if (typeof fate === 'object') foundLate(op, fate);
}

/** Nobody may use that terminal again today, so the till asks by itself once the operation must have ended. */
export async function lookLater(op: Attempt & Partial<Operation>): Promise<void> {
  if (!isLeftOpen(op)) return;
  if (op.bill) pause(CONFIRMING_MS).then(() => lookAt(op));
  await pause(op.startedAt + RUNNING_MS + 1000 - Date.now());
  while (now.operation?.terminalId === op.terminalId) await pause(LOOK_AGAIN_MS);
  await lookAt(op);
}
