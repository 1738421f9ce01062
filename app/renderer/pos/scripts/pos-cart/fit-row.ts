/** In two steps, the second for names that would fill three lines. */
const smallerTextClasses = ['long', 'longer'];

/**
 * A row keeps its height and its columns, so a long name or a large amount is set smaller until it fits. Only the
 * selected row tells the whole name: it is the one that the cashier compares with the goods.
 */
export function fitRow(row: HTMLElement): void {
  for (const amount of row.querySelectorAll('.cart-price, .cart-quantity, .cart-sum')) {
    shrinkText(amount, () => amount.scrollWidth > amount.clientWidth);
  }
  const name = row.querySelector('.selected .cart-name');
  // Not a single pixel more: in tight lines the letters themselves reach out.
  if (name) shrinkText(name, () => name.scrollHeight > 1.2 * name.clientHeight);
}

function shrinkText(part: Element, isTooLong: () => boolean): void {
  for (const step of smallerTextClasses) if (isTooLong()) part.classList.add(step);
}
