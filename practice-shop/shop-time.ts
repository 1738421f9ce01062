import type { Settings } from './settings.ts';

/** "HH:MM" in the shop's time zone. The time zone of this computer does not matter. */
export function shopTime(moment: string | number, { timezone }: Pick<Settings, 'timezone'>): string {
  return new Date(moment).toLocaleTimeString('ru-RU', {
    timeZone: timezone,
    hour: '2-digit',
    minute: '2-digit',
  });
}

/** For example "26.12.2026 14:05". */
export function shopDateTime(moment: string, settings: Pick<Settings, 'timezone'>): string {
  return `${shopDay(moment, settings).split('-').reverse().join('.')} ${shopTime(moment, settings)}`;
}

/** For example "2026-12-26". */
export function shopDay(moment: string, { timezone }: Pick<Settings, 'timezone'>): string {
  return new Date(moment).toLocaleDateString('sv-SE', { timeZone: timezone });
}

/**
 * Turns "2026-12-26 14:05" in the shop's time zone into milliseconds since 1970. Returns NaN for
 * any other text.
 */
export function parseShopTime(text: string, { timezone }: Pick<Settings, 'timezone'>): number {
  const asUtc = (clock: string) => Date.parse(`${clock.replace(' ', 'T')}Z`);
  const guess = /^\d{4}-\d\d-\d\d \d\d:\d\d$/.test(text) ? asUtc(text) : Number.NaN;
  return guess - (asUtc(new Date(guess).toLocaleString('sv-SE', { timeZone: timezone })) - guess);
}
