/** Goods that must not be sold at certain hours, by the till's own clock. The server checks this again. */
import { formatClockTime } from '../../lib/format.ts';

interface Ban {
  name: string;
  start: string;
  end: string;
  productIds: Set<number>;
}

/** A product (`id`) or a line of the receipt (`product_id`). */
type ProductOrLine = { id?: unknown; product_id?: unknown; is_universal?: unknown };

let bans: Ban[] | null = null;

/** Call this after every change of `POS_RESTRICTIONS`. Otherwise the old rules stay in use. */
export function invalidatePosRestrictionSets(): void {
  bans = null;
}

/** The name of the rule that forbids the sale now, or null if the sale is allowed. */
export function posTimeRestrictionFor(item: ProductOrLine): string | null {
  const ban = findActiveBan(item);
  return ban && (ban.name || 'категория');
}

/** The time when the current ban ends, or null if the sale is allowed now. */
export function posTimeRestrictionUntil(item: ProductOrLine): string | null {
  return findActiveBan(item)?.end ?? null;
}

function findActiveBan(item: ProductOrLine): Ban | null {
  if (!item || item.is_universal === true) return null;
  bans ??= readBans();
  const id = Number(item.product_id ?? item.id);
  if (bans.length === 0 || !id) return null;
  const now = formatClockTime(new Date());
  return bans.find((ban) => ban.productIds.has(id) && isWithinHours(now, ban.start, ban.end)) ?? null;
}

function readBans(): Ban[] {
  const rules = typeof POS_RESTRICTIONS === 'undefined' ? null : POS_RESTRICTIONS;
  if (!Array.isArray(rules)) return [];
  return rules.filter(Boolean).map((rule) => ({
    name: rule.name ?? '',
    start: rule.time_start ?? '',
    end: rule.time_end ?? '',
    // A rule without a list of products bans nothing. An error here would stop the sale of all products.
    productIds: new Set(Array.isArray(rule.product_ids) ? rule.product_ids.map(Number) : []),
  }));
}

/**
 * "HH:MM" texts can be compared like times. A ban may last over midnight. If start and end are equal, it
 * lasts all day.
 */
function isWithinHours(now: string, start: string, end: string): boolean {
  if (!start || !end) return false;
  if (start === end) return true;
  return start < end ? start <= now && now < end : now >= start || now < end;
}
