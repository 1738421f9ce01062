import type { CartLine, ToastKind } from '../../globals.ts';
import { isDesktop, shopRules } from '../../lib/context.ts';
import { findById } from '../../lib/dom.ts';
import { lineSum } from '../../lib/line.ts';
import { FETCH_TIMEOUT_MS } from '../../lib/server.ts';
import { listOpenWindows } from '../../lib/windows.ts';

/** The line's sum before discounts, in whole tenge. */
export function calcItemSum(item: Pick<CartLine, 'price' | 'quantity'>): number {
  return lineSum(item, shopRules());
}

/**
 * For what is no JSON (that has `askServer`): gives up when no answer has begun in time; the body may take longer.
 * Any status is an answer; a failure reaches the caller unchanged.
 */
export async function fetchWithTimeout(
  url: string,
  options: RequestInit = {},
  timeoutMs?: number,
): Promise<Response> {
  const cancel = new AbortController();
  const timer = setTimeout(() => cancel.abort(), timeoutMs || FETCH_TIMEOUT_MS);
  try {
    return await fetch(url, { ...options, signal: cancel.signal });
  } catch (error) {
    window.posNetFailAt = Date.now();
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

/** A short notice. The text is never read as markup. By its `name` it can be ended sooner. */
export function showToast(msg: string, type: ToastKind = 'success', duration = 3000, name = ''): void {
  const toast = document.createElement('div');
  toast.className = `toast toast-${type}`;
  toast.textContent = msg;
  toast.dataset.name = name;
  findById('toastContainer')?.append(toast);
  setTimeout(() => toast.remove(), duration);
}

/** What they say is no longer so, or would be taken for what comes now. */
export function endToasts(name: string): void {
  for (const toast of document.querySelectorAll(`.toast[data-name="${name}"]`)) toast.remove();
}

/** Brings the cursor back to where the scanner types, unless a window or another field needs it. */
export function focusSearchInput(): void {
  if (!isDesktop() || listOpenWindows().length > 0) return;
  // Half a code would go into the field and half stay behind. The scan brings the cursor itself.
  if (window._scannerBuffer) return;
  const focused = document.activeElement;
  const typing = focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement;
  if (typing && focused.id !== 'searchInput') return;
  findById('searchInput')?.focus();
}

/** A fresh key by which the server knows a repeated request. */
export function posClientToken(): string {
  // Over plain http to another machine the page has no randomUUID.
  if (crypto.randomUUID) return crypto.randomUUID();
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
