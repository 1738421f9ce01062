/*
 * Builds a host for tests by laying recording mocks over parts of the common test host. By default
 * the mocks describe a quiet till: nothing unsent, no session, and syncs and uploads that succeed.
 */
import { vi } from 'vitest';
import { createTestHost } from '../test-host.ts';

/** The test host for the tests in this folder. Its database, syncs and uploads only record the calls. */
export function fakeHost() {
  const { host, ...window } = createTestHost({ settings: { shop_code: 'corner', token: 'secret' } });
  // `config.save` is recorded too, but still saves, so tests can load the result.
  const mocks = {
    config: { ...host.config, save: vi.fn(host.config.save) },
    database: {
      setLoyaltySettings: vi.fn(async () => ({ success: true })),
      setPosBlockSaleWithoutStock: vi.fn(async () => ({ success: true, transitionToTrue: true })),
      getSession: vi.fn(async (): Promise<object | null> => null),
      getAndClearRecovery: vi.fn(async () => null),
      getUnsyncedRefunds: vi.fn(async (): Promise<object[]> => []),
    },
    sync: {
      applySyncParams: vi.fn(),
      refMarksReset: vi.fn(),
      smartSyncProducts: vi.fn(async () => ({ success: true })),
      backgroundSyncOnReconnect: vi.fn(async () => {}),
      startFastSalesSync: vi.fn(async () => {}),
      stopFastSalesSync: vi.fn(),
    },
    uploads: {
      syncOfflineSales: vi.fn(async () => ({ success: true })),
      syncOfflineRefunds: vi.fn(async () => ({ success: true })),
      syncDebtPaymentsToServer: vi.fn(async () => ({ success: true })),
      getSendableUnsyncedSalesCount: vi.fn(async () => 0),
    },
    session: {
      ...host.session,
      attemptSilentRelogin: vi.fn(async () => false),
      shouldOfferAutoSwitch: vi.fn(() => true),
    },
  };
  // This changes the existing object, so code that holds `host` and reads its parts when it needs
  // them gets the mocks.
  Object.assign(host, mocks);
  // The result is a shallow copy that keeps the mock types; `asHost` is the host itself.
  return { ...host, ...mocks, ...window, asHost: host };
}
