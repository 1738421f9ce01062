import type { CartLine, ToastKind } from '../../globals.ts';
import { isDesktop, shopRules } from '../../lib/context.ts';
import { findById } from '../../lib/dom.ts';
import { lineSum } from '../../lib/line.ts';
import { answerLimit } from '../../lib/server.ts';
import { listOpenWindows } from '../../lib/windows.ts';

/** The line's sum before discounts, in whole tenge. */
export function calcItemSum(item: Pick<CartLine, 'price' | 'quantity'>): number {
  return lineSum(item, shopRules());
}

/**
 * For answers that are no JSON. For JSON use `askServer`. Throws if no answer has begun in time; the body may
 * take longer. An answer with an error status doesn't throw.
 */
export async function fetchWithTimeout(
  url: string,
  options: RequestInit = {},
  timeoutMs?: number,
): Promise<Response> {
  const cancel = new AbortController();
  const timer = setTimeout(() => cancel.abort(), answerLimit(timeoutMs));
  try {
    return await fetch(url, { ...options, signal: cancel.signal });
  } catch (error) {
    window.posNetFailAt = Date.now();
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

/** Shows a notice. The text is never read as HTML. `endToasts` can remove a notice with a `name` earlier. */
export function showToast(msg: string, type: ToastKind = 'success', duration = 3000, name = ''): void {
  const toast = document.createElement('div');
  toast.className = `toast toast-${type}`;
  toast.textContent = msg;
  toast.dataset.name = name;
  findById('toastContainer')?.append(toast);
  setTimeout(() => toast.remove(), duration);
}

/** For notices that are no longer true, or that the cashier could relate to the next step. */
export function endToasts(name: string): void {
  for (const toast of document.querySelectorAll(`.toast[data-name="${name}"]`)) toast.remove();
}

/** Puts the cursor into the product search for the next scan, unless a window or another field needs it. */
export function focusSearchInput(): void {
  if (!isDesktop() || listOpenWindows().length > 0) return;
  // During a scan, the field would get only the rest of the code. `searchScannedGoods` sets the cursor later.
  if (window._scannerBuffer) return;
  const focused = document.activeElement;
  const typing = focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement;
  if (typing && focused.id !== 'searchInput') return;
  findById('searchInput')?.focus();
}

/** A new token. By this token the server recognises a repeated request. */
export function posClientToken(): string {
  // The browser has no `randomUUID` if the page comes from another computer over plain http.
  if (crypto.randomUUID) return crypto.randomUUID();
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
