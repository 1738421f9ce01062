/*
 * Tests what the till does with the result of each probe: going offline and online, checking the
 * session, uploading early and offering the online page. The tests write the probes as a string of
 * votes. Each vote passes through the real automaton, which decides about a transition, and then
 * to the handler, whose effects are read from the fake host's mocks and pushed events. The first
 * status event is usually the one for going offline, so `statusEvents()[1]` is the return.
 */
import { afterEach, beforeEach, describe, expect, it, type MockInstance, vi } from 'vitest';
import type { Http } from '../host.ts';
import { updateSignedInCashier } from '../session/signed-in-cashier.ts';
import { steadyNow } from '../steady-clock.ts';
import {
  type Automaton,
  applyConnParams,
  connMonoNow,
  connRegisterProbe,
  startingAutomaton,
} from './automaton.ts';
import { fakeHost } from './fake-host.ts';
import { createProbeHandler } from './transitions.ts';

let host: ReturnType<typeof fakeHost>;
/** The server's answer to the question whether a session is valid. */
let requestMock: MockInstance<Http['httpRequest']>;
let conn: Automaton;
let handleProbe: ReturnType<typeof createProbeHandler>;

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  host = fakeHost();
  requestMock = vi.spyOn(host.http, 'httpRequest').mockResolvedValue({ valid: true });
  // The automaton and the handler must share this state, because the handler reads the `isOnline`
  // that the automaton changes.
  conn = startingAutomaton(host.state);
  handleProbe = createProbeHandler(host.asHost, conn);
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Gives the handler the result of a probe every ten seconds: "+" is a good one, "-" a failed one. */
async function probe(votes: string): Promise<void> {
  for (const vote of votes) {
    await vi.advanceTimersByTimeAsync(10_000);
    // `wasOnline` is read before `connRegisterProbe`, which can change the state.
    const [ok, wasOnline] = [vote === '+', host.state.isOnline];
    await handleProbe({ ok, wasOnline, transition: connRegisterProbe(conn, ok, connMonoNow()) });
  }
}

const statusEvents = () => host.pushed('online-status-changed');

describe('going offline', () => {
  it('with the third failed probe the till cancels open requests and tells the page', async () => {
    host.state.lastSyncTime = new Date('2026-03-01T05:00:00Z');
    conn.connLastProbeKind = 'timeout';
    const abort = vi.spyOn(host.http, 'abortInflightRequests');
    await probe('--');
    expect(statusEvents()).toEqual([]);
    await probe('-');
    expect(abort).toHaveBeenCalledWith('переход в оффлайн');
    expect(host.sync.stopFastSalesSync).toHaveBeenCalled();
    // 05:00 UTC is shown as 10:00, at an offset of five hours.
    expect(statusEvents()).toEqual([{ online: false, lastSync: '01.03.2026, 10:00:00', probe: 'timeout' }]);
  });
});

describe('going online again', () => {
  it('after a short outage the till uploads money records, then downloads only changed products', async () => {
    await probe('---+++');
    // The handler starts the uploads without waiting for them, so their chain of promises needs
    // this extra turn to finish.
    await vi.advanceTimersByTimeAsync(0);
    expect(statusEvents()[1]).toMatchObject({ online: true, syncInProgress: false });
    expect(host.uploads.syncOfflineSales).toHaveBeenCalledOnce();
    expect(host.uploads.syncOfflineRefunds).toHaveBeenCalledAfter(host.uploads.syncOfflineSales);
    expect(host.uploads.syncDebtPaymentsToServer).toHaveBeenCalledAfter(host.uploads.syncOfflineRefunds);
    expect(host.sync.smartSyncProducts).toHaveBeenCalledAfter(host.uploads.syncDebtPaymentsToServer);
    expect(host.sync.backgroundSyncOnReconnect).not.toHaveBeenCalled();
    // There was no session, so the page gets no notice about a lost one.
    expect(host.pushed('session-invalid')).toEqual([]);
  });

  it('after a long outage the till synchronises everything, then uploads the sales that are left', async () => {
    host.uploads.getSendableUnsyncedSalesCount.mockResolvedValue(2);
    // The till goes offline with the third probe at 30 s and online with the last one at 180 s.
    // These 150 s are too long for a short outage.
    await probe(`${'-'.repeat(15)}+++`);
    expect(statusEvents()[1]).toMatchObject({ online: true, syncInProgress: true });
    expect(host.sync.backgroundSyncOnReconnect).toHaveBeenCalledOnce();
    expect(host.sync.startFastSalesSync).toHaveBeenCalledOnce();
  });

  it('a long outage is recognised even if the computer’s clock was set back', async () => {
    await probe('-'.repeat(15));
    // Only the wall clock jumps back a day. The handler measures the outage with `steadyNow`, so
    // it still lasts 150 s. A difference between wall clock times would be negative and pass for a
    // short outage.
    vi.setSystemTime(Date.now() - 24 * 3_600_000);
    await probe('+++');
    expect(host.sync.backgroundSyncOnReconnect).toHaveBeenCalledOnce();
  });

  it('the till synchronises everything at most once in two minutes', async () => {
    // Setting the state directly skips `goOffline`, so the handler knows no start of an outage and
    // does not treat it as short. The first return therefore synchronises everything. The second
    // comes 10 s later, within the cooldown, and only starts the quick chain that begins with the
    // sales.
    host.state.isOnline = false;
    await probe('+++');
    host.state.isOnline = false;
    await probe('+');
    expect(host.sync.backgroundSyncOnReconnect).toHaveBeenCalledOnce();
    expect(host.uploads.syncOfflineSales).toHaveBeenCalledOnce();
  });

  it('the till uses the saved session again if the server confirms it', async () => {
    host.database.getSession.mockResolvedValue({ session_id: 'saved', cashier_id: 5 });
    await probe('---+++');
    expect(requestMock.mock.lastCall![0]).toContain('session_id=saved');
    expect(host.state).toMatchObject({ sessionId: 'saved', currentCashierId: 5 });
    expect(statusEvents()[1]).toMatchObject({ sessionRestored: true });
  });

  it.each([
    [{}, 'old', 0],
    [{ valid: false }, null, 1],
  ])('after the answer %o to the session check, the session is %s', async (answer, sessionId, notices) => {
    updateSignedInCashier(host.state, { sessionId: 'old' });
    // Only an explicit `valid: false` ends the session. An answer without `valid` proves nothing,
    // so the session stays and the page gets no notice.
    requestMock.mockResolvedValue(answer);
    await probe('---+++');
    expect(host.state.sessionId).toBe(sessionId);
    expect(host.pushed('session-invalid')).toHaveLength(notices);
  });

  it('the till does not use a saved session whose cashier signed out during the check', async () => {
    // Only the first read returns this session, as if the cashier had signed out before a later
    // read.
    host.database.getSession.mockResolvedValueOnce({ session_id: 'saved', cashier_id: 5 });
    await probe('---+++');
    expect(host.state).toMatchObject({ sessionId: null, currentCashierId: null });
  });

  it('a cashier who signs in while an old session is checked keeps the new session', async () => {
    updateSignedInCashier(host.state, { sessionId: 'old' });
    requestMock.mockImplementation(async () => {
      // The new session appears while the request is still open. The answer is about the old
      // session, so it must not remove the new one.
      updateSignedInCashier(host.state, { sessionId: 'new' });
      return { valid: false };
    });
    await probe('---+++');
    expect(host.state.sessionId).toBe('new');
    expect(host.pushed('session-invalid')).toEqual([]);
  });

  it('a cashier whom the till could sign in again is not told to restart', async () => {
    // The handler tries the silent sign-in only on the offline page. It decides about the notice
    // after that, when the new session is already there.
    host.page.url = 'file:///till/pos_offline/pos_offline.html';
    updateSignedInCashier(host.state, { sessionId: 'old' });
    requestMock.mockResolvedValue({ valid: false });
    host.session.attemptSilentRelogin.mockImplementation(async () => {
      updateSignedInCashier(host.state, { sessionId: 'new' });
      return true;
    });
    await probe('---+++');
    expect(host.pushed('session-invalid')).toEqual([]);
    expect(statusEvents()[1]).toMatchObject({ sessionRestored: true });
  });

  it('if the connection breaks during the session check, the page is not told that the till is online', async () => {
    updateSignedInCashier(host.state, { sessionId: 'old' });
    requestMock.mockImplementation(async () => {
      // The connection breaks while the handler waits for the answer. It looks at the state again
      // afterwards and stops, so the event for going offline remains the only one.
      host.state.isOnline = false;
      return {};
    });
    await probe('---+++');
    expect(statusEvents()).toHaveLength(1);
    expect(host.uploads.syncOfflineSales).not.toHaveBeenCalled();
  });
});

describe('the early upload', () => {
  beforeEach(() => {
    // The long hold keeps the till offline during the good probes, so an upload here can only be
    // the early one.
    applyConnParams(conn, { upload_on_first_ok: true, online_hold_ms: 300_000 });
    host.uploads.getSendableUnsyncedSalesCount.mockResolvedValue(1);
    host.database.getUnsyncedRefunds.mockResolvedValue([{}]);
  });

  it('sales and refunds are uploaded after the first good probe, then every 30 seconds', async () => {
    await probe('---+');
    expect(host.uploads.syncOfflineSales).toHaveBeenCalledOnce();
    expect(host.uploads.syncOfflineRefunds).toHaveBeenCalledOnce();
    // The first upload was at 40 s. The probes at 50 s and 60 s come too soon for another, and the
    // one at 70 s is exactly 30 s later.
    await probe('++');
    expect(host.uploads.syncOfflineSales).toHaveBeenCalledOnce();
    await probe('+');
    expect(host.uploads.syncOfflineSales).toHaveBeenCalledTimes(2);
    expect(statusEvents()).toHaveLength(1);
  });

  it('the early upload is cancelled if the next probe fails', async () => {
    const abort = vi.spyOn(host.http, 'abortInflightRequests');
    // An upload that never ends is still busy at the next failed probe, which is the condition for
    // cancelling it. Going offline has already cancelled requests once, with another reason, so
    // the last call is the one to check.
    host.uploads.syncOfflineSales.mockReturnValue(new Promise(() => {}));
    await probe('---+-');
    expect(abort).toHaveBeenLastCalledWith('связь пропала во время отправки чеков');
  });
});

describe('on the offline page with a good connection', () => {
  beforeEach(() => {
    host.page.url = 'file:///till/pos_offline/pos_offline.html';
    updateSignedInCashier(host.state, { sessionId: 'mine' });
  });

  it('the till offers the online page at most every 30 seconds', async () => {
    // The first probe comes 10 s from now, and the connection counts as restored from then on.
    // Offers go out at that probe and at the fourth, 30 s later, while the two between are
    // skipped.
    const since = steadyNow() + 10_000;
    await probe('++++');
    expect(host.pushed('auto-online-check')).toHaveLength(2);
    expect(host.session.shouldOfferAutoSwitch).toHaveBeenLastCalledWith(
      expect.objectContaining({ onlineSinceTs: since, now: since + 30_000 }),
    );
  });

  it('the till signs the cashier in again, and offers the online page when this is allowed', async () => {
    updateSignedInCashier(host.state, { sessionId: null });
    host.session.attemptSilentRelogin.mockImplementation(async () => {
      updateSignedInCashier(host.state, { sessionId: 'new' });
      return true;
    });
    // A refused offer does not start the 30 s pause, so the probe 10 s later can already make one.
    // By then there is a session, and no second sign-in is needed.
    host.session.shouldOfferAutoSwitch.mockReturnValueOnce(false);
    await probe('+');
    expect(host.pushed('auto-online-check')).toEqual([]);
    await probe('+');
    expect(host.pushed('auto-online-check')).toHaveLength(1);
    expect(host.session.attemptSilentRelogin).toHaveBeenCalledOnce();
  });

  it('the till forgets the session of another cashier, and does not offer the online page', async () => {
    updateSignedInCashier(host.state, { currentCashierId: 5 });
    // The session belongs to cashier 5, but cashier 6 is selected. The handler drops the session
    // and then has nothing to offer.
    host.config.setSelectedCashier({ id: 6 });
    await probe('+');
    expect(host.state.sessionId).toBeNull();
    expect(host.pushed('auto-online-check')).toEqual([]);
  });

  it('the till does not offer the online page while a tester has switched it offline', async () => {
    host.state.forceOffline = true;
    updateSignedInCashier(host.state, { sessionId: null });
    await probe('---++++');
    expect(host.session.attemptSilentRelogin).not.toHaveBeenCalled();
    expect(host.pushed('auto-online-check')).toEqual([]);
    // The switch does not touch `isOnline`, so the probes still change the state and the page
    // still hears of both changes.
    expect(statusEvents().map((status) => status.online)).toEqual([false, true]);
  });
});

it('a repaired database is reported once, when a page is open that can send the report', async () => {
  host.state.pendingDbRecovery = { kept: 12 };
  await probe('+++');
  host.page.url = 'https://shop.test/pos';
  // The first good probe with a server page open only notes that the page is there. The next one
  // sends the report and clears the note, so the last one sends nothing.
  await probe('+');
  expect(host.pushed('pos-debug-event')).toEqual([]);
  await probe('++');
  const event = { event_type: 'pos.db.corrupt_recovered', details: { kept: 12 } };
  expect(host.pushed('pos-debug-event')).toEqual([event]);
});
