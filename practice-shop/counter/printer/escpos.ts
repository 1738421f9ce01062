/** Reads ESC/POS as a cheap printer does. It shares no table with the till, so that it shows the till's mistakes. */
import type { Picture } from '../../../app/printing/picture.ts';
import { ean13, qrShape } from './code-shapes.ts';
import { createHead, letterShape, type Shape, type TapeWidth } from './print-head.ts';

export interface Printout extends Picture {
  /** The lines that were printed in the printer's own letters. */
  text: string[];
  isCut: boolean;
}

/** Numbered as on most printers from China: the table that has Russian letters on others is Greek here. */
const TABLES = new Map(
  Object.entries({ 0: 'macintosh', 6: 'windows-1251', 7: 'ibm866', 17: 'windows-1253' }).map(
    ([number, name]) => [Number(number), new TextDecoder(name)],
  ),
);

const PREFIXES: Record<number, string> = { 27: 'ESC', 28: 'FS', 29: 'GS' };
const LINE_DOTS = 30;

const afterReset = () => ({
  ...{ font: 0, wide: 1, high: 1, bold: false, underline: false, reverse: false },
  ...{ align: 0, table: TABLES.get(0)!, qrModule: 3, qrData: new Uint8Array(), barModule: 3, barHeight: 162 },
});

export function readEscpos(bytes: Uint8Array, tape: TapeWidth): { papers: Printout[]; drawerPulses: number } {
  const head = createHead(tape);
  const result = { papers: [] as Printout[], drawerPulses: 0 };
  const text: string[] = [];
  let line: (Shape & { letter: string })[] = [];
  const state = afterReset();
  let at = 0;

  const next = () => bytes[at++] ?? 0;
  const twoBytes = () => next() + next() * 256;
  const set = (change: Partial<typeof state>) => Object.assign(state, change);

  function take(count: number) {
    at += count;
    return Uint8Array.from(bytes.subarray(at - count, at));
  }

  function endLine(): void {
    head.print(line, state.align, LINE_DOTS);
    if (line.length > 0) text.push(line.map(({ letter }) => letter).join(''));
    line = [];
  }

  function write(letter: string): void {
    const shape = letterShape(letter, state);
    if (line.reduce((sum, { width }) => sum + width, shape.width) > head.dots) endLine();
    line.push({ ...shape, letter });
  }

  function endPaper(isCut: boolean): void {
    const picture = head.tearOff();
    if (picture) result.papers.push({ ...picture, text: text.splice(0), isCut });
  }

  function band(): void {
    take(2);
    const [stride, height] = [twoBytes(), twoBytes()];
    const dots = take(stride * height);
    const isBlack = (x: number, y: number) => Boolean(dots[y * stride + (x >> 3)]! & (0x80 >> (x & 7)));
    head.print(
      [{ width: stride * 8, height: Math.min(height, Math.ceil(dots.length / stride) || 0), isBlack }],
      state.align,
    );
  }

  function qr(): void {
    next();
    const step = take(twoBytes());
    if (step[1] === 0x43) set({ qrModule: step[2] });
    if (step[1] === 0x50) set({ qrData: step.slice(3) });
    if (step[1] === 0x51) head.print(qrShape(state.qrData, state.qrModule), state.align);
  }

  function barcode(): void {
    const system = next();
    let data = '';
    for (let byte = next(); byte; byte = next()) data += String.fromCharCode(byte);
    const code = system === 2 && ean13(data, state.barModule, state.barHeight);
    if (!code) return;
    const small = { ...afterReset(), font: 1 };
    head.print([code.bars], state.align);
    head.print(
      [...code.digits].map((digit) => letterShape(digit, small)),
      state.align,
    );
  }

  const commands: Record<string, () => unknown> = {
    'ESC @': () => set(afterReset()),
    'ESC t': () => set({ table: TABLES.get(next()) ?? state.table }),
    'ESC M': () => set({ font: next() & 1 }),
    'ESC a': () => set({ align: next() % 3 }),
    'ESC E': () => set({ bold: next() > 0 }),
    'ESC -': () => set({ underline: next() > 0 }),
    'GS B': () => set({ reverse: next() > 0 }),
    'GS !': () => set({ wide: (bytes[at]! >> 4) + 1, high: (next() & 15) + 1 }),
    'GS h': () => set({ barHeight: next() }),
    'GS w': () => set({ barModule: next() }),
    'GS v': band,
    'GS (': qr,
    'GS k': barcode,
    'ESC d': () => head.feed(next() * LINE_DOTS),
    'ESC p': () => {
      take(3);
      result.drawerPulses++;
    },
    'GS V': () => {
      if (next() > 64) next();
      endPaper(true);
    },
    // Their argument changes nothing here.
    ...Object.fromEntries(['ESC R', 'ESC 9', 'FS C', 'GS H', 'GS f'].map((name) => [name, next])),
  };

  while (at < bytes.length) {
    const byte = next();
    if (PREFIXES[byte]) commands[`${PREFIXES[byte]} ${String.fromCharCode(next())}`]?.();
    else if (byte === 0x0a) endLine();
    else if (byte >= 0x20) write(state.table.decode(Uint8Array.of(byte)));
  }
  endPaper(false);
  return result;
}
