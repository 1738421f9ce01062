let rules: Intl.PluralRules | undefined;

/** `counted(21, 'заказ', 'заказа', 'заказов')` is "21 заказ". */
export function counted(count: number, one: string, few: string, many: string): string {
  return `${count} ${pluralOf(count, one, few, many)}`;
}

export function pluralOf(count: number, one: string, few: string, many: string): string {
  rules ??= new Intl.PluralRules('ru');
  const form = rules.select(count);
  return form === 'one' ? one : form === 'many' ? many : few;
}
