/** How long something lasts or lies back, as the cashier reads it. */

/** 3 суток, 21 сутки; below a day 7 ч. */
export function _staleShiftAgeText(hours: number): string {
  const days = Math.floor(hours / 24);
  if (days < 1) return `${Math.round(hours)} ч`;
  return `${days} ${days % 10 === 1 && days % 100 !== 11 ? 'сутки' : 'суток'}`;
}

/** 2 ч 59 мин; a begun minute counts, so the last one never reads 0. */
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
