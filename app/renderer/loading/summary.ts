import type { SyncResult } from '../../records/result.ts';

export interface CatalogueSummary {
  lead: string;
  /** Highlighted, and joined by commas. */
  figures: string[];
  /** Stands beside the count of products; empty for none. */
  badge: string;
}

/** What the start has changed in the catalogue; null when there is nothing to tell. */
export function catalogueSummary(result: SyncResult): CatalogueSummary | null {
  const { inserted = 0, updated = 0, deleted = 0, count = 0 } = result;
  const isIncremental = !result.skipped && result.inserted !== undefined;
  const changes = [
    ...(inserted > 0 ? [`+${inserted} новых`] : []),
    ...(updated > 0 ? [`~${updated} обновлённых`] : []),
    ...(deleted > 0 ? [`-${deleted} удалённых`] : []),
  ];
  if (result.skipped || (isIncremental && !changes.length)) {
    return { lead: 'Товары актуальны ', figures: ['✓'], badge: '' };
  }
  if (isIncremental) {
    const badge = [...(inserted > 0 ? [`+${inserted}`] : []), ...(updated > 0 ? [`~${updated}`] : [])];
    return { lead: 'Товары: ', figures: changes, badge: badge.join('/') };
  }
  return count > 0 ? { lead: 'Загружено ', figures: [`${count} товаров`], badge: '' } : null;
}
