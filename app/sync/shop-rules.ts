/*
 * Copies the settings in one server answer into the local database, one awaited write after
 * another. A setting that the answer lacks keeps its stored value, except for the category
 * restrictions, which are written for every answer. A failed write is printed and not passed on to
 * the caller.
 */
import type { Host, ServerAnswer } from '../host.ts';
import { errorText } from '../records/result.ts';

/**
 * Stores the shop's rules, which come with every catalogue answer. Each rule is stored separately, so that a
 * failure stops neither the other rules nor the catalogue.
 */
export async function applyShopRules(host: Pick<Host, 'database'>, answer: ServerAnswer): Promise<void> {
  const { database } = host;
  async function storeRule(rule: string, store: () => Promise<unknown>): Promise<void> {
    try {
      await store();
    } catch (error) {
      console.error(`Не сохранено из каталога (${rule}):`, errorText(error));
    }
  }

  // While promotions are off, the list is not written and only the flag below changes.
  if (answer.promotions_enabled) {
    await storeRule('promotions', () => database.syncPromotions(answer.promotions || []));
  }
  // Compared with undefined, because an explicit false must be stored too.
  if (answer.promotions_enabled !== undefined) {
    await storeRule('promotions_enabled', () =>
      database.setPromotionsEnabled(Boolean(answer.promotions_enabled)),
    );
  }
  await storeRule('category_restrictions', () =>
    database.syncCategoryRestrictions(answer.category_restrictions || []),
  );
  if (answer.service_fee_enabled !== undefined) {
    // A percentage sent as the text '5' becomes 5, and a missing or unreadable one becomes 0.
    await storeRule('service_fee', () =>
      database.setServiceFee(
        Boolean(answer.service_fee_enabled),
        Number(answer.service_fee_percent) || 0,
        answer.service_fee_name || 'Обслуживание',
      ),
    );
  }
  if (typeof answer.loyalty === 'object' && answer.loyalty !== null) {
    await storeRule('loyalty', () => database.setLoyaltySettings(answer.loyalty));
  }
  if (answer.pos_vorlan_legacy_scan !== undefined) {
    await storeRule('pos_vorlan_legacy_scan', () =>
      database.setPosVorlanLegacyScan(Boolean(answer.pos_vorlan_legacy_scan)),
    );
  }
}
