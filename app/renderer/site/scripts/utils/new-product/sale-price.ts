const PRICE_STEP = 5n;

/** A positive number as the decimal fraction that it was typed as: 10.5 is 105 over 10. */
function toFraction(number: number): [bigint, bigint] {
  const [mantissa = '', exponent] = number.toExponential().split('e');
  const digits = mantissa.replace('.', '');
  const shift = BigInt(Number(exponent) - digits.length + 1);
  return shift < 0 ? [BigInt(digits), 10n ** -shift] : [BigInt(digits) * 10n ** shift, 1n];
}

/**
 * Purchase price plus markup, up to the next 5 tenge; null unless both are above 0. In whole numbers, because
 * in binary fractions 100 plus 10 % is a hair over 110, and would become 115.
 */
export function calculateSalePrice(purchase: number, markup: number): number | null {
  if (![purchase, markup].every((number) => number > 0 && Number.isFinite(number))) return null;
  const [price, priceScale] = toFraction(purchase);
  const [percent, percentScale] = toFraction(markup);
  const scaledPrice = price * (100n * percentScale + percent);
  const scaledStep = priceScale * percentScale * 100n * PRICE_STEP;
  return Number(((scaledPrice + scaledStep - 1n) / scaledStep) * PRICE_STEP);
}
