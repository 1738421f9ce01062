import type { Host, ShopTime } from '../host.ts';

const DEFAULT_OFFSET = 5;

const KNOWN_ZONES: Record<string, number> = {
  'Asia/Almaty': 5,
  'Asia/Tashkent': 5,
  'Europe/Moscow': 3,
  'Asia/Dubai': 4,
  'Asia/Kolkata': 5.5,
  'Asia/Shanghai': 8,
  'Europe/London': 0,
  'America/New_York': -5,
};

/** Formats dates in the shop's time zone. The time zone of this computer does not matter. */
export function createShopTime(host: Pick<Host, 'state'>): ShopTime {
  function formatDateWithTimezone(date: Date | null | undefined): string | null {
    if (!date) return null;
    const offset = parseUtcOffset(host.state.shopTimezone);
    const [day, time] = new Date(date.getTime() + offset * 3_600_000).toISOString().split('T');
    return `${day!.split('-').reverse().join('.')}, ${time!.slice(0, 8)}`;
  }

  return { parseUtcOffset, formatDateWithTimezone };
}

/** Returns the hours from UTC for a time zone or a text like "UTC+6". An unknown one counts as UTC+5. */
export function parseUtcOffset(timezone: string | null | undefined): number {
  if (!timezone) return DEFAULT_OFFSET;
  const known = KNOWN_ZONES[timezone];
  if (known !== undefined) return known;
  const utc = /^UTC([+-])(\d*)/.exec(timezone);
  if (!utc) return DEFAULT_OFFSET;
  const hours = Number(utc[2]);
  return utc[1] === '-' && hours ? -hours : hours;
}
