import { ask, at, push } from '../bridge/declare.ts';
import type { AppConfig } from '../config/schema.ts';
import type { IpcResult } from '../records/result.ts';

export type PageName = 'setup' | 'loading' | 'select_cashier' | 'pin' | 'pos';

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
  'get-config': ask<() => AppConfig>(),
  'reset-config': ask<() => IpcResult>(),
  'navigate-to': ask<(page: PageName) => void>(),
  'toggle-fullscreen': ask<() => IpcResult>(),
  'minimize-window': ask<() => IpcResult>(),
  'get-app-version': ask<() => string>(),
  'set-zoom': ask<(factor: number) => IpcResult>(),
  'get-zoom': ask<() => number>(),
  'exit-app': ask<() => void>(),
  'restart-app': ask<() => void>(),
  'window:heal-focus': at('healWindowFocus', ask<(opts?: { trigger?: string }) => HealResult>([{}])),
};

export const shellPushes = {
  'fullscreen-changed': push<boolean>(),
};
