import { byId } from '../lib/elements.ts';

/** Says what the till is doing now. The spinner turns until `showFinalStatus` is called. */
export function setStatus(text: string, detail = ''): void {
  byId('status').textContent = text;
  byId('detail').textContent = detail;
  byId('spinner').hidden = false;
}

/** Shows a status without the spinner, because the till is not doing anything now. */
export function showFinalStatus(text: string, detail = ''): void {
  setStatus(text, detail);
  byId('spinner').hidden = true;
}

export function setProgress(percent: number): void {
  byId('bar').style.width = `${percent}%`;
  byId('percent').textContent = `${percent}%`;
}

/** Clears the progress bar, because a percentage means nothing after a failure. */
export function hideProgress(): void {
  byId('bar').style.width = '0';
  byId('percent').textContent = '';
}

export function showOfflineMark(): void {
  byId('offline').hidden = false;
}

export type CountId = 'products' | 'quick' | 'cashiers' | 'customers';

/** Shows a count from the local database. An unknown count is shown as a dash, not as 0. */
export function showCount(name: CountId, value: unknown): void {
  byId(name).textContent = typeof value === 'number' ? value.toLocaleString('ru-RU') : '—';
  byId('figures').hidden = false;
}
