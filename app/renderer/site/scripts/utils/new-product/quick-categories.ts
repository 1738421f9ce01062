/*
 * Shows or hides the quick-category part of the new-product window, and fills its list from the
 * server. Both functions accept a page without these elements.
 */
import { fetchSiteJson, findList, setFieldValue } from './fields.ts';

interface QuickCategory {
  id: number | string;
  name: string;
  icon?: string | null;
}

export function toggleAddProductQuickCategory(ticked: boolean): void {
  for (const id of ['add-quick-category-group', 'add-quick-name-group']) {
    document.getElementById(id)?.style.setProperty('display', ticked ? 'block' : 'none');
  }
  // Hidden fields keep their values, so the choice must be cleared too.
  if (!ticked) setFieldValue(findList('quick-category-id'), '');
}

export async function loadQuickCategoriesForAdd(): Promise<void> {
  const categoryList = findList('quick-category-id');
  if (!categoryList) return;
  try {
    const answer = await fetchSiteJson<{ categories?: unknown } | null>('/api/quick-categories');
    // The categories may come inside an object or as the bare array.
    const categories = answer?.categories ?? answer;
    // Runs before the check, so an unusable answer still leaves the empty choice.
    categoryList.replaceChildren(new Option('Без категории', ''));
    if (!Array.isArray(categories)) throw new Error('The answer holds no categories');
    for (const { id, name, icon } of categories as QuickCategory[]) {
      categoryList.append(new Option(`${icon ?? ''} ${name}`, String(id)));
    }
  } catch (error) {
    console.error('Error loading quick categories:', error);
  }
}
