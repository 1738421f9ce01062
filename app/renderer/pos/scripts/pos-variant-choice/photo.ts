import { makeElement } from '../../../lib/elements.ts';

/** Without a photo, or when it can't be loaded, no empty space is left. */
export function photoElements(address: unknown): HTMLElement[] {
  if (typeof address !== 'string' || !address) return [];
  const photo = makeElement('img', { className: 'tile-photo', alt: '', loading: 'lazy', draggable: false });
  photo.onerror = () => photo.remove();
  photo.src = address;
  return [photo];
}
