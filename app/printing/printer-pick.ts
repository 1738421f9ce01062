import type { Printer } from './records.ts';

export interface PrinterMatch {
  /** The printer's name. Empty means the system's default printer. */
  name: string;
  found: boolean;
  /** The requested printer is missing, so another one is used. */
  fallback: boolean;
  reason: 'default' | 'unchecked' | 'exact' | 'normalized' | 'not_found_default' | 'not_found_os_default';
}

const normalizeName = (name = '') => name.trim().toLowerCase();

/**
 * Finds the printer for a requested name. A saved name may come from another computer, or be older than the
 * driver that is installed now. If no name is similar, the default printer is used.
 */
export function pickPrinter(requested: unknown, printers?: Partial<Printer>[] | null): PrinterMatch {
  const wanted = String(requested ?? '').trim();
  const known = (printers ?? []).filter((printer) => printer.name);
  if (!wanted) return { name: '', found: false, fallback: false, reason: 'default' };
  if (!known.length) return { name: wanted, found: false, fallback: false, reason: 'unchecked' };
  if (known.some(({ name }) => name === wanted)) {
    return { name: wanted, found: true, fallback: false, reason: 'exact' };
  }
  const similar =
    known.find(({ name }) => normalizeName(name) === normalizeName(wanted)) ??
    known.find(({ displayName }) => normalizeName(displayName) === normalizeName(wanted));
  if (similar) return { name: similar.name!, found: true, fallback: false, reason: 'normalized' };
  const name = known.find(({ isDefault }) => isDefault)?.name ?? '';
  return { name, found: false, fallback: true, reason: name ? 'not_found_default' : 'not_found_os_default' };
}
