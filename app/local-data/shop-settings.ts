/*
 * Initialises the local database, reports its state and puts the shop's rules together. The state
 * report needs a working database, while the rules come from the config and three separate
 * database reads, each with its own fallback.
 */
import type { RequestHandlers } from '../bridge/contract.ts';
import { type Host, SYNC_SETTINGS } from '../host.ts';
import { completeRules, type ShopRules } from '../records/shop-rules.ts';
import { valueOrDefault, withErrorAnswer } from './answers.ts';

type SettingsHost = Pick<Host, 'state' | 'config' | 'database' | 'time'>;

/** Handles requests for the state of the local database and for the shop's rules. */
export function shopSettingsHandlers(host: SettingsHost): RequestHandlers {
  return {
    'init-database': () =>
      withErrorAnswer(async () => {
        await host.database.init();
        return { success: true };
      }),

    // No fallback surrounds these reads, so a failing one rejects the request. The statistics are
    // spread first, so the fields below win over any of the same name.
    async 'get-db-info'() {
      return {
        ...(await host.database.getDbStats()),
        db_mode: await host.database.getDbMode(),
        isOnline: host.state.isOnline,
        lastSyncTime: host.time.formatDateWithTimezone(host.state.lastSyncTime),
        lastSyncAt: host.state.lastSyncTime?.toISOString() ?? null,
        settings: {
          checkIntervalSec: SYNC_SETTINGS.checkIntervalMs / 1000,
          productsSyncIntervalMin: SYNC_SETTINGS.productsSyncIntervalMs / 60_000,
          salesHistoryDays: SYNC_SETTINGS.salesHistoryDays,
        },
      };
    },

    'get-store-settings': () => readStoreSettings(host),
  };
}

/**
 * If the database can't be read, its rules get their defaults, because the till must still be able to sell.
 */
async function readStoreSettings({ config, database }: SettingsHost): Promise<ShopRules> {
  // With null, the three `fee?.` reads below give undefined, and these still replace fields of the
  // same name from `config.load()`, because the config is spread first.
  const fee = await valueOrDefault(() => database.getServiceFee(), null);
  return completeRules({
    ...config.load(),
    pos_block_sale_without_stock: await valueOrDefault(() => database.getPosBlockSaleWithoutStock(), false),
    service_fee_enabled: fee?.enabled,
    service_fee_percent: fee?.percent,
    service_fee_name: fee?.name,
    loyalty: await valueOrDefault(() => database.getLoyaltySettings(), null),
  });
}
