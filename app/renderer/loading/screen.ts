import { byId } from '../lib/elements.ts';

/** What the till is doing now; the spinner turns until `showFinalStatus`. */
export function setStatus(text: string, detail = ''): void {
  byId('status').textContent = text;
  byId('detail').textContent = detail;
  byId('spinner').hidden = false;
}

/** A status that stays: nothing is under way any more. */
export function showFinalStatus(text: string, detail = ''): void {
  setStatus(text, detail);
  byId('spinner').hidden = true;
}

export function setProgress(percent: number): void {
  byId('bar').style.width = `${percent}%`;
  byId('percent').textContent = `${percent}%`;
}

/** What has failed is no percent of anything. */
export function hideProgress(): void {
  byId('bar').style.width = '0';
  byId('percent').textContent = '';
}

export function showOfflineMark(): void {
  byId('offline').hidden = false;
}

export type CountId = 'products' | 'quick' | 'cashiers' | 'customers';

/** Shows a count of the local database as soon as it is known; one that could not be had is no zero. */
export function showCount(name: CountId, value: unknown): void {
  byId(name).textContent = typeof value === 'number' ? value.toLocaleString('ru-RU') : '—';
  byId('figures').hidden = false;
}
