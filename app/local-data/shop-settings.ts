import type { Handlers } from '../bridge/contract.ts';
import { type Host, SYNC_SETTINGS } from '../host.ts';
import { guarded, valueOr } from './answers.ts';
import type { StoreSettings } from './bridge.ts';

type SettingsHost = Pick<Host, 'state' | 'config' | 'database' | 'time'>;

/** The state of the local database, and the shop's rules for a till that works without the server. */
export function shopSettingsHandlers(host: SettingsHost): Handlers {
  return {
    'init-database': () =>
      guarded(async () => {
        await host.database.init();
        return { success: true };
      }),

    async 'get-db-info'() {
      return {
        ...(await host.database.getDbStats()),
        db_mode: await host.database.getDbMode(),
        isOnline: host.state.isOnline,
        lastSyncTime: host.time.formatDateWithTimezone(host.state.lastSyncTime),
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

/** Rules that the database can't give right now take their defaults: a till must sell all the same. */
async function readStoreSettings({ config, database }: SettingsHost): Promise<StoreSettings> {
  const own = config.load();
  const blockSale = await valueOr(() => database.getPosBlockSaleWithoutStock(), false);
  const fee = await valueOr(() => database.getServiceFee(), null);
  const loyalty = await valueOr(() => database.getLoyaltySettings(), null);
  return {
    ofd_provider: own.ofd_provider || 'none',
    webkassa_enabled: own.webkassa_enabled || false,
    rekassa_enabled: own.rekassa_enabled || false,
    ofd_fiscal_mode: own.ofd_fiscal_mode || 'all',
    pos_rounding_mode: own.pos_rounding_mode || 'none',
    debt_sales_enabled: own.debt_sales_enabled !== false,
    split_bank_accounts: own.split_bank_accounts || false,
    pos_block_sale_without_stock: Boolean(blockSale),
    pos_quick_weighted_separate_lines: own.pos_quick_weighted_separate_lines || false,
    pos_ask_weight_on_add: own.pos_ask_weight_on_add || false,
    pos_liter_quick_qty: Number(own.pos_liter_quick_qty) || 0,
    service_fee_enabled: fee ? fee.enabled : false,
    service_fee_percent: fee ? fee.percent : 0,
    service_fee_name: fee ? fee.name : 'Обслуживание',
    multi_cashier_enabled: own.multi_cashier_enabled || false,
    pos_require_admin_for_actions: own.pos_require_admin_for_actions === true,
    // Null tells the page to look for the universal product in the catalogue by itself.
    universal_product_enabled:
      typeof own.universal_product_enabled === 'boolean' ? own.universal_product_enabled : null,
    universal_product_id: own.universal_product_id || null,
    loyalty,
  };
}
