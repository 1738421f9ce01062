/**
 * Guesses what kind of printer is behind a print queue. The till knows only the names
 * of the queue and of its driver.
 */
import { USUAL_CP866_TABLE } from './doc.ts';

const joinPatterns = (...patterns: RegExp[]) =>
  new RegExp(patterns.map(({ source }) => source).join('|'), 'i');

/**
 * Some makers keep code page 866 (Russian letters) under number 17 and Greek letters under 7. For
 * others it is the other way round.
 */
const ESCPOS_MODELS = [
  { model: 'Xprinter', codepage: 17, name: /xprinter|\bxp[ -]?\d\d/i },
  { model: 'Epson', codepage: 17, name: /epson|\btm[ -]?[tmupj]?\d/i },
  { model: 'Rongta', codepage: 7, name: /rongta|\brp[ -]?\d{2,3}/i },
  { model: 'POScenter', codepage: 7, name: /pos[ -]?center|\bpoc[ -]?\d/i },
];

export function escposGuessCodepage(printerName?: string | null) {
  const known = ESCPOS_MODELS.find(({ name }) => name.test(printerName ?? ''));
  return { encoding: 'cp866', codepage: known?.codepage ?? USUAL_CP866_TABLE, model: known?.model ?? '' };
}

const OTHER_PRINTER = joinPatterns(
  /pdf|xps|onenote|fax/,
  // Office printers.
  /laser|deskjet|officejet|inkjet|\bmfp\b|canon|hewlett|\bhp\b|brother|pantum|kyocera|ricoh|xerox|lexmark/,
  /samsung ?(m|sl|scx)|epson ?(l|wf|xp|et)[ -]?\d|\bl\d{3,4}\b/,
  // Label printers.
  /zebra|\btsc\b|godex|argox|datamax|honeywell|tspl|\bzpl\b|label|этикет/,
  /xp[ -]?([34]\d\d|2\d\d[bt])/,
);

const RECEIPT_PRINTER = joinPatterns(
  /pos|receipt|thermal|чек|58|80|76/,
  /xprinter|\bxp[ -]?\d|rongta|\brp[ -]?\d|tm[ -]?[tmu]\d|star ?t?sp|\bsrp|sewoo|citizen ?ct/,
  /gprinter|mprint|атол|atol|штрих|shtrih|\bvkp/,
);

const nameAndDriver = (name?: string | null, driver?: string | null) => `${name ?? ''} ${driver ?? ''}`;

export const escposLooksNotReceipt = (name?: string | null, driver?: string | null) =>
  OTHER_PRINTER.test(nameAndDriver(name, driver));

export const looksLikeReceiptPrinter = (name?: string | null, driver?: string | null) =>
  RECEIPT_PRINTER.test(nameAndDriver(name, driver));

/** Guesses the paper width in millimetres. Returns 0 if the text names no width, or both. */
export function escposWidthHint(text: string): 0 | 58 | 80 {
  const isNarrow = /(?<!\d)5[78](?!\d)|58mm|(pos|xp)-?58/i.test(text);
  const isWide = /(?<!\d)80(?!\d)|80mm|(pos|xp)-?80|80c/i.test(text);
  if (isNarrow === isWide) return 0;
  return isNarrow ? 58 : 80;
}
