import type { ChosenComponent } from './product.ts';

/** The components that were chosen for a bundle. Some servers send this list as JSON text. */
export function readComponents(chosen: unknown): ChosenComponent[] {
  try {
    const list: unknown = typeof chosen === 'string' ? JSON.parse(chosen) : chosen;
    return Array.isArray(list) ? list.filter(Boolean) : [];
  } catch {
    return [];
  }
}
