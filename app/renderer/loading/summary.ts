import type { SyncResult } from '../../records/result.ts';

export interface CatalogueSummary {
  lead: string;
  /** The page shows them in bold, with commas between them. */
  figures: string[];
  /** A short text beside the number of products. Empty for no badge. */
  badge: string;
}

/** Says what the sync has changed in the local catalogue. Null if there is nothing to say. */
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
