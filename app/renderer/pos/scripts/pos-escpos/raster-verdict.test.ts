/*
 * Runs `escposRasterVerdict` on a table of printers, from accepted receipt printers to refused
 * ones, and compares each answer with a short text.
 */
import { expect, test } from 'vitest';
import { escposRasterVerdict } from './raster-verdict.ts';

const usbPrinter = { port: 'USB001', driver: '' };

test.each<[Parameters<typeof escposRasterVerdict>, string]>([
  [['XP-58', usbPrinter, 'ESC/POS', 58], 'receipt'],
  [['Касса', { port: 'LPT1:', driver: 'POS-80C' }, undefined, 80], 'receipt'],
  [['', usbPrinter], 'no_printer, later'],
  [['XP-58', null], 'not_found, later'],
  [['XP-58', usbPrinter, '', 80], 'width, later'],
  [['XP-58', { ...usbPrinter, virtual: true }], 'virtual'],
  [['\\\\office\\XP-58', usbPrinter], 'share'],
  [['XP-58', { port: 'COM3:' }], 'port'],
  [['Xprinter XP-365B', usbPrinter], 'not_receipt'],
  [['XP-58', usbPrinter, 'TSPL'], 'cmd'],
  [['Generic / Text Only', usbPrinter], 'unknown_model'],
])('the check of the printer %j returns "%s"', (printer, verdict) => {
  const { ok, why, retry } = escposRasterVerdict(...printer);
  // A verdict with `retry` gets ", later": "XP-58" with paper 80 must give "width, later". `ok`
  // has to be true for "receipt" and false for the other reasons.
  expect([ok, retry ? `${why}, later` : why]).toEqual([verdict === 'receipt', verdict]);
});
