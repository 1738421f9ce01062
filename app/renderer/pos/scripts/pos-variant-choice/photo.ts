import { makeElement } from '../../../lib/elements.ts';

/** No photo, or one that can't be had without the server, leaves no hole. */
export function photoElements(address: unknown): HTMLElement[] {
  if (typeof address !== 'string' || !address) return [];
  const photo = makeElement('img', { className: 'tile-photo', alt: '', loading: 'lazy', draggable: false });
  photo.onerror = () => photo.remove();
  photo.src = address;
  return [photo];
}
