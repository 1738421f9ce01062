const rules = new Intl.PluralRules('ru');

/** `counted(21, 'заказ', 'заказа', 'заказов')` is "21 заказ". */
export function counted(count: number, one: string, few: string, many: string): string {
  const form = rules.select(count);
  return `${count} ${form === 'one' ? one : form === 'many' ? many : few}`;
}
