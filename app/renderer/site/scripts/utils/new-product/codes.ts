/*
 * Generates barcodes, product codes and scales numbers and writes them into form fields. Only the
 * scales number comes from the server; the others are made locally, without checking whether they
 * are already in use.
 */
import { showToast } from '../toasts.ts';
import { fetchSiteJson, setFieldValue } from './fields.ts';

/**
 * The second argument is a count, not an upper limit: `randomInteger(1000, 9000)` gives 1000 to
 * 9999.
 */
export const randomInteger = (least: number, count: number) => least + Math.floor(Math.random() * count);

/** The code has seven digits, so it is never mistaken for a scales number. */
export const createRandomCode = () => String(randomInteger(1_000_000, 9_000_000));

export async function fetchNextScalesNumber(): Promise<string> {
  const { next_code } = await fetchSiteJson<{ next_code?: number | string }>(
    '/api/products/next-scales-number',
  );
  return String(next_code || '');
}

export function generateBarcodeFor(fieldId: string): void {
  // Thirteen digits: at 1772980200000 ms the barcode is 2272980200000.
  setFieldValue(document.getElementById(fieldId), `22${String(Date.now()).slice(-11)}`);
}

export function generateCodeFor(fieldId: string): void {
  setFieldValue(document.getElementById(fieldId), createRandomCode());
}

export async function generateScalesNumber(fieldId: string): Promise<void> {
  const field = document.getElementById(fieldId);
  if (!field) return;
  try {
    const number = await fetchNextScalesNumber();
    // Without a number in the answer the field keeps its value. Only a thrown error leads to the
    // random number below.
    if (!number) return;
    setFieldValue(field, number);
    showToast(`PLU: ${number}`, 'success');
  } catch (error) {
    console.error('Ошибка генерации PLU:', error);
    setFieldValue(field, randomInteger(1000, 9000));
  }
}
