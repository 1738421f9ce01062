import { expect, test } from 'vitest';
import { applyAmountKey, groupDigits } from './typed-amount.ts';

const typeKeys = (keys: string[]) => groupDigits(keys.reduce(applyAmountKey, ''));

test.each([
  [['0', '5'], '5'],
  [['1', '5', '0', '0'], '1 500'],
  [['5', '000'], '5 000'],
  [['5', '000', 'backspace'], '500'],
  [['5', 'clear'], ''],
  // A scan that went into this field by mistake, and a button that would make the amount too long.
  [[...'4870004110251'], '487 000 411'],
  [[...'1234567', '000'], '1 234 567'],
])('the buttons %j make the amount "%s"', (keys, text) => {
  expect(typeKeys(keys).replaceAll('\u00a0', ' ')).toBe(text);
});
