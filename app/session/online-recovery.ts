import type { ServerAnswer } from '../host.ts';
import { errorText } from '../records/result.ts';

export interface RecoveryOptions {
  /** How long the till must be online before it offers the online page. */
  minStableMs?: number;
  /**
   * Minimum time between two attempts to load the online page. Otherwise an unstable connection would change
   * the page again and again.
   */
  switchCooldownMs?: number;
  loginCooldownMs?: number;
  /**
   * After this many answers without a sign-in the till forgets the PIN. If `signIn` throws, that does not
   * count.
   */
  maxLoginFailures?: number;
}

export interface SilentLoginRequest {
  signIn(cashierId: number, pin: string): Promise<ServerAnswer>;
  now: number;
}

export type SilentLoginResult =
  | { attempted: false }
  | { attempted: true; success: true; cashierId: number; data: ServerAnswer }
  | { attempted: true; success: false; explicit: boolean; error: string };

export interface SwitchMoment {
  now: number;
  isOnline: boolean;
  hasSession: boolean;
  onOfflinePage: boolean;
  onlineSinceTs: number;
}

export type OnlineRecovery = ReturnType<typeof createOnlineRecovery>;

/**
 * Decides when the till signs the cashier in again by itself, and when it offers to go back to the online
 * page. The cashier's PIN is kept only here, in memory. No log, file or answer may contain it.
 */
export function createOnlineRecovery(options: RecoveryOptions = {}) {
  const minStableMs = options.minStableMs || 120_000;
  const switchCooldownMs = options.switchCooldownMs || 300_000;
  const loginCooldownMs = options.loginCooldownMs || 60_000;
  const maxLoginFailures = options.maxLoginFailures || 3;

  let pinStash: { cashierId: number; pin: string } | null = null;
  let loginFailures = 0;
  let lastLoginAttemptAt = 0;
  let lastSwitchAttemptAt = 0;

  function clearPin(): void {
    pinStash = null;
    loginFailures = 0;
  }

  return {
    stashPin(cashierId: number, pin: string): void {
      if (!cashierId || !pin) return;
      pinStash = { cashierId, pin: String(pin) };
      loginFailures = 0;
    },

    clearPin,

    shouldAttemptSilentLogin(now: number): boolean {
      return pinStash !== null && now - lastLoginAttemptAt >= loginCooldownMs;
    },

    async trySilentLogin(request: SilentLoginRequest): Promise<SilentLoginResult> {
      const used = pinStash;
      if (!used) return { attempted: false };
      lastLoginAttemptAt = request.now;

      let answer: ServerAnswer;
      try {
        answer = await request.signIn(used.cashierId, used.pin);
      } catch (error) {
        return { attempted: true, success: false, explicit: false, error: errorText(error) };
      }

      // The cashier has signed out during the request, or another one has signed in. Ignore the answer.
      if (pinStash?.cashierId !== used.cashierId) {
        return { attempted: true, success: false, explicit: false, error: 'кассир уже вышел' };
      }
      if (answer?.success === true) {
        loginFailures = 0;
        return { attempted: true, success: true, cashierId: used.cashierId, data: answer };
      }
      if (pinStash === used) {
        loginFailures += 1;
        if (loginFailures >= maxLoginFailures) clearPin();
      }
      return { attempted: true, success: false, explicit: true, error: answer?.error || 'login failed' };
    },

    shouldOfferAutoSwitch(moment: SwitchMoment): boolean {
      return (
        moment.isOnline &&
        moment.hasSession &&
        moment.onOfflinePage &&
        moment.onlineSinceTs > 0 &&
        moment.now - moment.onlineSinceTs >= minStableMs &&
        moment.now - lastSwitchAttemptAt >= switchCooldownMs
      );
    },

    markSwitchAttempt(now: number): void {
      lastSwitchAttemptAt = now;
    },
  };
}
