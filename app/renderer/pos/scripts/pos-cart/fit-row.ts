/** A text that is too long gets the first class, and if it is still too long, the second one, too. */
const smallerTextClasses = ['long', 'longer'];

/**
 * All rows have the same height and columns. So a long name or a large amount gets smaller text until it
 * fits. Only the selected row shows the whole name, because the cashier compares it with the goods.
 */
export function fitRow(row: HTMLElement): void {
  for (const amount of row.querySelectorAll('.cart-price, .cart-quantity, .cart-sum')) {
    shrinkText(amount, () => amount.scrollWidth > amount.clientWidth);
  }
  const name = row.querySelector('.selected .cart-name');
  // A small difference is normal, because letters reach a little out of tight lines.
  if (name) shrinkText(name, () => name.scrollHeight > 1.2 * name.clientHeight);
}

function shrinkText(part: Element, isTooLong: () => boolean): void {
  for (const step of smallerTextClasses) if (isTooLong()) part.classList.add(step);
}
