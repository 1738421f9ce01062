import { showToast } from '../toasts.ts';
import { askSite, write } from './fields.ts';

export const randomFrom = (least: number, count: number) => least + Math.floor(Math.random() * count);

/** Seven digits, so that it is never taken for a scales number. */
export const randomCode = () => String(randomFrom(1_000_000, 9_000_000));

export async function nextScalesNumber(): Promise<string> {
  const { next_code } = await askSite<{ next_code?: number | string }>('/api/products/next-scales-number');
  return String(next_code || '');
}

export function generateBarcodeFor(fieldId: string): void {
  write(document.getElementById(fieldId), `22${String(Date.now()).slice(-11)}`);
}

export function generateCodeFor(fieldId: string): void {
  write(document.getElementById(fieldId), randomCode());
}

export async function generateScalesNumber(fieldId: string): Promise<void> {
  const into = document.getElementById(fieldId);
  if (!into) return;
  try {
    const number = await nextScalesNumber();
    if (!number) return;
    write(into, number);
    showToast(`PLU: ${number}`, 'success');
  } catch (error) {
    console.error('Ошибка генерации PLU:', error);
    write(into, randomFrom(1000, 9000));
  }
}
