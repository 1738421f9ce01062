/*
 * Two independent selections: the highlighted line is an index, while ticks for deletion are
 * stored on the lines themselves.
 */
import { findById } from '../../lib/dom.ts';
import { renderCart } from './draw.ts';

export function selectItem(index: number): void {
  window.leaveGoodsUnderWay?.();
  selectedIndex = index;
  renderCart();
}

/** Ticks a line for deletion. The selected line stays the same. */
export function toggleItem(event: Event, index: number): void {
  event.stopPropagation();
  const line = cart[index];
  if (!line) return;
  line.selected = !line.selected;
  renderCart();
}

export function toggleSelectAll(): void {
  // Without the checkbox on the page, this clears the tick of every line.
  const all = findById<HTMLInputElement>('selectAll')?.checked ?? false;
  for (const line of cart) line.selected = all;
  renderCart();
}
