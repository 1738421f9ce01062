/** Texts for the cashier about how long something lasts, or how long ago it was. */

/** For example "3 суток", "21 сутки", or "7 ч" for less than a day. */
export function _staleShiftAgeText(hours: number): string {
  const days = Math.floor(hours / 24);
  if (days < 1) return `${Math.round(hours)} ч`;
  return `${days} ${days % 10 === 1 && days % 100 !== 11 ? 'сутки' : 'суток'}`;
}

/** For example "2 ч 59 мин". Minutes are rounded up, so that the last one is not shown as 0. */
export function _ofdLeftText(seconds: number): string {
  return formatHoursAndMinutes(Math.max(1, Math.ceil(seconds / 60)));
}

export function _minutesAgoText(minutes: unknown): string {
  const wholeMinutes = Number.parseInt(String(minutes), 10) || 0;
  return wholeMinutes < 1 ? 'только что' : `${formatHoursAndMinutes(wholeMinutes)} назад`;
}

function formatHoursAndMinutes(total: number): string {
  const hours = Math.floor(total / 60);
  const minutes = total % 60;
  return [hours && `${hours} ч`, minutes && `${minutes} мин`].filter(Boolean).join(' ');
}
