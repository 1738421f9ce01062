/*
 * Checks the timing and counting rules of `createOnlineRecovery` without a server or a real clock.
 * Each test makes its own recovery object, stashes a PIN where it needs one, and passes in both
 * the server's answers and the time.
 */
import { expect, test } from 'vitest';
import type { ServerAnswer } from '../host.ts';
import { parseAnswer } from '../server/answer.ts';
import { createOnlineRecovery, type OnlineRecovery } from './online-recovery.ts';

const answerWrongPin = () => parseAnswer(401, '{"success":false,"error":"Неверный PIN"}');
const answerSignedIn = () => parseAnswer(200, '{"success":true,"session_id":"s-1"}');
/**
 * Thrown inside the async `signIn` of `trySignIn`, so the recovery sees a rejected promise, as
 * with a broken connection.
 */
const failWithTimeout = () => {
  throw new Error('Request timeout');
};

function trySignIn(recovery: OnlineRecovery, answer: () => ServerAnswer, now = 1_000_000) {
  return recovery.trySilentLogin({ signIn: async () => answer(), now });
}

test('after the third answer without a sign-in the till forgets the PIN, and a time-out in between changes nothing', async () => {
  const recovery = createOnlineRecovery();
  recovery.stashPin(7, '1234');
  // An empty PIN is ignored. If it replaced the stash, the attempts below would have nothing to
  // sign in with.
  recovery.stashPin(7, '');

  await trySignIn(recovery, answerWrongPin);
  // An error page from a gateway is still an answer without a sign-in, so this is failure two of
  // three.
  await trySignIn(recovery, () => parseAnswer(502, '<html>Bad gateway</html>'));
  expect(await trySignIn(recovery, failWithTimeout)).toMatchObject({
    explicit: false,
    error: 'Request timeout',
  });
  // This time is far past the one-minute pause, so the result depends only on whether a PIN is
  // still stashed.
  expect(recovery.shouldAttemptSilentLogin(9_000_000)).toBe(true);

  expect(await trySignIn(recovery, answerWrongPin)).toMatchObject({ explicit: true, error: 'Неверный PIN' });
  expect(recovery.shouldAttemptSilentLogin(9_000_000)).toBe(false);
  expect(await trySignIn(recovery, answerSignedIn)).toEqual({ attempted: false });
});

test('the next silent sign-in can start a minute after the start of the last one', async () => {
  // Zero does not turn the pause off: `||` replaces it with the default of 60,000 ms.
  const recovery = createOnlineRecovery({ loginCooldownMs: 0 });
  recovery.stashPin(7, '1234');
  await trySignIn(recovery, failWithTimeout, 1_000_000);
  expect(recovery.shouldAttemptSilentLogin(1_059_999)).toBe(false);
  expect(recovery.shouldAttemptSilentLogin(1_060_000)).toBe(true);
});

test('an answer that arrives after the cashier has signed out signs nobody in', async () => {
  const recovery = createOnlineRecovery();
  // Runs `leave` while the sign-in is in progress, just before its successful answer is returned.
  const leaveThenAccept = (leave: () => void) => () => {
    leave();
    return answerSignedIn();
  };
  recovery.stashPin(7, '1234');
  expect(await trySignIn(recovery, leaveThenAccept(recovery.clearPin))).toMatchObject({ success: false });

  recovery.stashPin(7, '1234');
  const nextCashier = leaveThenAccept(() => recovery.stashPin(8, '5678'));
  expect(await trySignIn(recovery, nextCashier)).toMatchObject({ success: false });
  // The late answer for cashier 7 must leave the PIN of cashier 8 in place, so that this attempt
  // can use it.
  expect(await trySignIn(recovery, answerSignedIn)).toMatchObject({ success: true, cashierId: 8 });
});

test('the online page is offered after two minutes online, and again after five minutes at the earliest', () => {
  const recovery = createOnlineRecovery();
  const since = 1_000_000;
  const mayOfferSwitch = (now: number, changes = {}) =>
    recovery.shouldOfferAutoSwitch({
      now,
      isOnline: true,
      hasSession: true,
      onOfflinePage: true,
      onlineSinceTs: since,
      ...changes,
    });

  expect(mayOfferSwitch(since + 119_999)).toBe(false);
  expect(mayOfferSwitch(since + 120_000)).toBe(true);
  // Each condition is taken away alone. With `onlineSinceTs` at 0 the time online would look like
  // 1,120,000 ms, so only the check for a value above zero refuses.
  for (const missing of [
    { isOnline: false },
    { hasSession: false },
    { onOfflinePage: false },
    { onlineSinceTs: 0 },
  ]) {
    expect(mayOfferSwitch(since + 120_000, missing)).toBe(false);
  }
  recovery.markSwitchAttempt(since + 120_000);
  // The pause runs from the attempt at +120,000 and lasts 300,000 ms, so it ends at +420,000.
  expect(mayOfferSwitch(since + 419_999)).toBe(false);
  expect(mayOfferSwitch(since + 420_000)).toBe(true);
});
