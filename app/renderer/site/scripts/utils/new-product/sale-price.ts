const PRICE_STEP = 5n;

/** Turns a positive number into the fraction that was typed: 10.5 becomes 105 / 10. */
function toFraction(number: number): [bigint, bigint] {
  const [mantissa = '', exponent] = number.toExponential().split('e');
  const digits = mantissa.replace('.', '');
  const shift = BigInt(Number(exponent) - digits.length + 1);
  return shift < 0 ? [BigInt(digits), 10n ** -shift] : [BigInt(digits) * 10n ** shift, 1n];
}

/**
 * Purchase price plus markup, rounded up to the next 5 tenge. Null unless both are above 0. It calculates
 * with whole numbers: with binary fractions, 100 plus 10 % is slightly more than 110, and would become 115.
 */
export function calculateSalePrice(purchase: number, markup: number): number | null {
  if (![purchase, markup].every((number) => number > 0 && Number.isFinite(number))) return null;
  const [price, priceScale] = toFraction(purchase);
  const [percent, percentScale] = toFraction(markup);
  const scaledPrice = price * (100n * percentScale + percent);
  const scaledStep = priceScale * percentScale * 100n * PRICE_STEP;
  return Number(((scaledPrice + scaledStep - 1n) / scaledStep) * PRICE_STEP);
}
