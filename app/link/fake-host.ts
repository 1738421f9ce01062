import { vi } from 'vitest';
import type { Handlers } from '../bridge/contract.ts';
import { type AppConfig, defaultConfig } from '../config/schema.ts';
import { type Host, type MainWindow, startingState } from '../host.ts';
import { createHttp } from '../server/http.ts';
import { createShopTime } from './shop-time.ts';
import { createTelemetry } from './telemetry.ts';

/** The link's surroundings for its tests: real requests and shop time, everything else only listens. */
export function fakeHost() {
  const state = startingState();
  const handlers: Handlers = {};
  const page = { url: 'file:///till/loading/loading.html' };
  const push = vi.fn();
  let saved: AppConfig = { ...defaultConfig, shop_code: 'corner', token: 'secret' };

  const window = {
    current: () => ({ url: () => page.url }),
    isOnPosOfflinePage: () => page.url.includes('pos_offline'),
    push,
  } as unknown as MainWindow;
  const telemetry = createTelemetry({ window });

  const host = {
    version: '3.1.4',
    state,
    window,
    telemetry,
    http: createHttp({ state, telemetry }),
    time: createShopTime({ state }),
    config: {
      load: vi.fn(() => ({ ...saved })),
      save: vi.fn((config: AppConfig) => {
        saved = { ...config };
        return true;
      }),
    },
    database: {
      setLoyaltySettings: vi.fn(async () => ({ success: true })),
      setPosBlockSaleWithoutStock: vi.fn(async () => ({ success: true, transitionToTrue: true })),
      getSession: vi.fn(async (): Promise<object | null> => null),
      getUnsyncedRefunds: vi.fn(async (): Promise<object[]> => []),
    },
    sync: {
      applySyncParams: vi.fn(),
      refMarksReset: vi.fn(),
      backgroundSyncOnReconnect: vi.fn(async () => {}),
      startFastSalesSync: vi.fn(async () => {}),
      stopFastSalesSync: vi.fn(),
    },
    uploads: {
      syncOfflineSales: vi.fn(async () => ({ success: true })),
      syncOfflineRefunds: vi.fn(async () => ({ success: true })),
      getSendableUnsyncedSalesCount: vi.fn(async () => 0),
    },
    session: {
      verifySessionOnServer: vi.fn(async (): Promise<string> => 'valid'),
      attemptSilentRelogin: vi.fn(async () => false),
      sessionOwnerMatchesSelectedCashier: vi.fn(() => true),
      shouldOfferAutoSwitch: vi.fn(() => true),
    },
    handle: (more: Handlers) => Object.assign(handlers, more),
  };

  return {
    ...host,
    /** The same, as the link's modules take it. */
    asHost: host as unknown as Host,
    handlers: handlers as Required<Handlers>,
    page,
    /** What the page was told under this name, in order. */
    pushed: (name: string) => push.mock.calls.filter((call) => call[0] === name).map((call) => call[1]),
  };
}
