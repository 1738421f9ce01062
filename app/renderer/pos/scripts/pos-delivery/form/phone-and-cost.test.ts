/*
 * Checks how typed phone numbers and delivery costs are read, including incomplete and unreadable
 * input.
 */
import { expect, test } from 'vitest';
import { formatPhone, parseCost } from './phone-and-cost.ts';

test.each([
  ['8 701 123 45 67', '+7 (701) 123-45-67'],
  ['+7 701 123 4567', '+7 (701) 123-45-67'],
  ['701 123 45 67', '+7 (701) 123-45-67'],
  ['+7 701 123 45 6', '+7 (701) 123-45-6'],
  ['916 123 45 67', '+7 (916) 123-45-67'],
  ['8 701 123 45 67 89', '+7 (701) 123-45-67'],
  ['123 45 67', '+7 (123) 456-7'],
  ['123', '+7 (123)'],
  ['870', '+7 (70'],
  ['нет', ''],
])('the phone number %j becomes %j, and stays unchanged when it is formatted again', (typed, masked) => {
  // The second check matters because a field that already holds a formatted number can be
  // formatted again.
  expect(formatPhone(typed)).toBe(masked);
  expect(formatPhone(masked)).toBe(masked);
});

test('the delivery cost is the first number in the typed text', () => {
  // The minus sign is dropped, and "1,5,6" ends at its second comma.
  expect(['1 500,50', 'abc', '-300', '1,5,6'].map(parseCost)).toEqual([1500.5, 0, 300, 1.5]);
});
