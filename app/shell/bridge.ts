/*
 * Declares what pages and the shell may say to each other: the requests with their argument and
 * result types, and the message that the shell sends unasked. The behaviour is attached by name
 * elsewhere, as `watchAbsence` does for "minimize-window".
 */
import { declarePush, declareRequest, withPath } from '../bridge/declare.ts';
import type { AppConfig } from '../config/schema.ts';
import type { IpcResult } from '../records/result.ts';

/**
 * "pos" is a goal and not a fixed page: depending on the connection and the sign-in, the router
 * opens the server's POS, the offline one or the choice of cashier.
 */
export type PageName = 'setup' | 'loading' | 'select_cashier' | 'pin' | 'pos';

/**
 * A result with `skipped` has no measurements, so test for that field before reading `healed` or
 * `stage`.
 */
export type HealResult =
  | { skipped: 'no_window' | 'window_not_focused' | 'unknown' | 'already_focused' | 'throttled' }
  | { skipped: 'error'; error: string }
  | {
      trigger: string;
      stage: 'none' | 'focus' | 'webcontents' | 'blurfocus';
      healed: boolean;
      main_focused_before: boolean;
      main_focused_after: boolean | null;
      ms: number;
    };

export const shellRequests = {
  'get-config': declareRequest<() => AppConfig>(),
  'reset-config': declareRequest<() => IpcResult>(),
  'navigate-to': declareRequest<(page: PageName) => void>(),
  'toggle-fullscreen': declareRequest<() => IpcResult>(),
  'minimize-window': declareRequest<() => IpcResult>(),
  'get-app-version': declareRequest<() => string>(),
  'set-zoom': declareRequest<(factor: number) => IpcResult>(),
  'get-zoom': declareRequest<() => number>(),
  'exit-app': declareRequest<() => void>(),
  'restart-app': declareRequest<() => void>(),
  'window:heal-focus': withPath(
    'healWindowFocus',
    declareRequest<(opts?: { trigger?: string }) => HealResult>([{}]),
  ),
};

export const shellPushes = {
  'fullscreen-changed': declarePush<boolean>(),
};
