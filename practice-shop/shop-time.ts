import type { Settings } from './settings.ts';

/** "HH:MM" by the shop's clock, wherever this computer stands. */
export function shopTime(moment: string | number, { timezone }: Pick<Settings, 'timezone'>): string {
  return new Date(moment).toLocaleTimeString('ru-RU', {
    timeZone: timezone,
    hour: '2-digit',
    minute: '2-digit',
  });
}
