/*
 * Checks which printers may get receipts as pictures: each table row holds the arguments and the
 * expected outcome in one string.
 */
import { expect, test } from 'vitest';
import { escposRasterVerdict } from './verdict.ts';

const usb = { port: 'USB001', driver: '' };

test.each<[Parameters<typeof escposRasterVerdict>, string]>([
  [['XP-58', usb, 'ESC/POS', 58], 'receipt'],
  [['Касса', { port: 'LPT1:', driver: 'POS-80C' }, undefined, 80], 'receipt'],
  [['', usb], 'no_printer, later'],
  [['XP-58', null], 'not_found, later'],
  [['XP-58', usb, '', 80], 'width, later'],
  [['XP-58', { ...usb, virtual: true }], 'virtual'],
  [['\\\\office\\XP-58', usb], 'share'],
  [['XP-58', { port: 'COM3:' }], 'port'],
  [['Xprinter XP-365B', usb], 'not_receipt'],
  [['XP-58', usb, 'TSPL'], 'cmd'],
  [['Generic / Text Only', usb], 'unknown_model'],
])('%j is %s', (printer, verdict) => {
  const { ok, why, retry } = escposRasterVerdict(...printer);
  // The suffix makes `retry` part of the comparison: a width mismatch reads "width, later", a
  // label printer just "not_receipt". Only "receipt" expects `ok` to be true.
  expect([ok, retry ? `${why}, later` : why]).toEqual([verdict === 'receipt', verdict]);
});
