/*
 * Looks up a barcode in the global product data and offers the product found in a banner.
 * `checkGlobalProductSuggestion` leaves the suggestion in `window.globalSuggestionData`, and
 * `applyGlobalSuggestion` copies it from there to the fields when it is accepted.
 */
import { byId } from '../../../../lib/elements.ts';
import type { Suggestion } from '../../../globals.ts';
import { showToast } from '../toasts.ts';
import { fetchSiteJson, findField, findList, setFieldValue } from './fields.ts';

const BANNER_ID = 'global-suggestion-banner';

/**
 * The number of the latest lookup. A lookup that finds a higher number here after its wait has
 * been overtaken.
 */
let lastLookup = 0;

export async function checkGlobalProductSuggestion(barcode?: string | null): Promise<void> {
  if (!barcode || barcode.length < 8) return;
  const lookup = ++lastLookup;
  try {
    const answer = await fetchSiteJson<{ found?: boolean; suggestion?: Suggestion }>(
      `/api/products/global-suggest/${encodeURIComponent(barcode)}`,
    );
    // During a scan this function is called for each of the last digits. Only the answer
    // for the latest one counts.
    if (lookup !== lastLookup) return;
    const suggestion = (answer.found && answer.suggestion) || null;
    const banner = byId(BANNER_ID);
    if (suggestion) {
      const { name = '', category } = suggestion;
      byId('global-suggestion-name').textContent = category ? `${name} (${category})` : name;
    }
    banner.classList.toggle('hidden', !suggestion);
    // Null after a lookup without a result, so that an earlier product can't be applied to this
    // barcode.
    window.globalSuggestionData = suggestion;
  } catch (error) {
    console.error('Error checking global product:', error);
  }
}

export function applyGlobalSuggestion(): void {
  if (!window.globalSuggestionData) return;
  const { name, unit, global_category_id } = window.globalSuggestionData;
  // Values that the suggestion lacks leave their fields as they are.
  if (name) setFieldValue(findField('name'), name);
  if (unit) selectUnit(unit.endsWith('.') ? unit : `${unit}.`);
  if (global_category_id) setFieldValue(findField('global-category-id'), global_category_id);
  document.getElementById(BANNER_ID)?.classList.add('hidden');
  findField('purchase-price')?.focus();
  showToast('Данные подставлены из глобальной базы', 'success');
}

/** A list may contain a unit with its point ("кг.") or without ("кг"). */
function selectUnit(unit: string): void {
  // Without a list or a matching option, the chosen unit stays. Setting `selected` from a script
  // fires no change event.
  const options = [...(findList('unit')?.options ?? [])];
  const match = options.find(({ value }) => value.replace('.', '') === unit.replace('.', ''));
  if (match) match.selected = true;
}
