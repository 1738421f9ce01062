import type { ServerAnswer } from '../host.ts';
import { errorText } from '../records/result.ts';

export interface RecoveryOptions {
  /** How long the network must have been up before a switch to the online page is offered. */
  minStableMs?: number;
  /** Between two attempts to load the online page: a flapping link must not send the till to and fro. */
  switchCooldownMs?: number;
  loginCooldownMs?: number;
  /** Refusals in a row after which the kept PIN is forgotten. */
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
 * The rules that bring a till from the offline page back to the online one. The cashier's PIN lives only
 * in here: no log line, file or answer may carry it.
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

      // Who signed out or changed places during the request must not be signed in by its answer.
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
