/**
 * Chooses the Russian noun form that fits a count, with one `Intl.PluralRules` created at the
 * first call and then reused.
 */
let pluralRules: Intl.PluralRules | undefined;

/** `countWithNoun(21, 'заказ', 'заказа', 'заказов')` is "21 заказ". */
export function countWithNoun(count: number, one: string, few: string, many: string): string {
  return `${count} ${pluralForm(count, one, few, many)}`;
}

export function pluralForm(count: number, one: string, few: string, many: string): string {
  pluralRules ??= new Intl.PluralRules('ru');
  const form = pluralRules.select(count);
  // A fraction such as 1.5 gives "other", which also takes `few`.
  return form === 'one' ? one : form === 'many' ? many : few;
}
