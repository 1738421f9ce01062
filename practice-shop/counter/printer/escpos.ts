/**
 * Reads ESC/POS commands like a cheap receipt printer. It has its own tables, because tables shared with the
 * till would hide the till's mistakes.
 */
import type { Picture } from '../../../app/printing/picture.ts';
import { ean13Shape, qrShape } from './code-shapes.ts';
import { createPrintHead, letterShape, type Shape, type TapeWidth } from './print-head.ts';

export interface PrintedPaper extends Picture {
  /** The lines that were printed in the printer's own font. */
  text: string[];
  /**
   * True if a cut command ended this piece, false if the bytes ran out first.
   */
  isCut: boolean;
}

/**
 * Character tables, by their numbers on most printers from China. The table that has Russian letters on other
 * printers (17) is Greek here.
 */
const CODE_TABLES = new Map(
  Object.entries({ 0: 'macintosh', 6: 'windows-1251', 7: 'ibm866', 17: 'windows-1253' }).map(
    ([number, name]) => [Number(number), new TextDecoder(name)],
  ),
);

const COMMAND_PREFIXES: Record<number, string> = { 27: 'ESC', 28: 'FS', 29: 'GS' };
/**
 * The least height of a text line. A letter of 24 dots leaves 6 blank rows below it, and one of
 * double height, 48 dots, leaves none.
 */
const LINE_HEIGHT_DOTS = 30;

/**
 * Makes a new object on each call, because `changeState` writes into the state in place. With one
 * shared object, `ESC @` would reset nothing.
 */
const initialState = () => ({
  ...{ font: 0, wide: 1, high: 1, bold: false, underline: false, reverse: false },
  ...{
    align: 0,
    table: CODE_TABLES.get(0)!,
    qrModule: 3,
    qrData: new Uint8Array(),
    barModule: 3,
    barHeight: 162,
  },
});

/**
 * Goes through the bytes once. `position` is the cursor that each command moves past its own
 * arguments. Letters gather in `line` until it is printed, and `text` keeps the printed lines
 * until a paper is finished.
 */
export function readEscpos(
  bytes: Uint8Array,
  tapeWidth: TapeWidth,
): { papers: PrintedPaper[]; drawerPulses: number } {
  const head = createPrintHead(tapeWidth);
  const result = { papers: [] as PrintedPaper[], drawerPulses: 0 };
  const text: string[] = [];
  let line: (Shape & { letter: string })[] = [];
  const state = initialState();
  let position = 0;

  // Past the end it gives 0, so a command that is cut short still finishes, and so does the loop
  // in `printBarcode`.
  const nextByte = () => bytes[position++] ?? 0;
  // The low byte comes first: 0x80 0x01 is 128 + 1 * 256 = 384.
  const nextTwoBytes = () => nextByte() + nextByte() * 256;
  const changeState = (change: Partial<typeof state>) => Object.assign(state, change);

  // The cursor moves by the full count even if fewer bytes are left. The result is then shorter,
  // which `printRaster` allows for.
  function takeBytes(count: number) {
    position += count;
    return Uint8Array.from(bytes.subarray(position - count, position));
  }

  // An empty line still feeds 30 rows, but adds nothing to `text`.
  function printLine(): void {
    head.print(line, state.align, LINE_HEIGHT_DOTS);
    if (line.length > 0) text.push(line.map(({ letter }) => letter).join(''));
    line = [];
  }

  function addLetter(letter: string): void {
    const shape = letterShape(letter, state);
    // The sum includes the new letter. On 384 dots, 32 letters of 12 dots fit, and the 33rd begins
    // a new line.
    if (line.reduce((sum, { width }) => sum + width, shape.width) > head.dots) printLine();
    line.push({ ...shape, letter });
  }

  function finishPaper(isCut: boolean): void {
    const picture = head.tearOff();
    if (picture) result.papers.push({ ...picture, text: text.splice(0), isCut });
  }

  function printRaster(): void {
    takeBytes(2);
    const [stride, height] = [nextTwoBytes(), nextTwoBytes()];
    const dots = takeBytes(stride * height);
    const isBlack = (x: number, y: number) => Boolean(dots[y * stride + (x >> 3)]! & (0x80 >> (x & 7)));
    // Rows that did not arrive are left out: 100 bytes with a stride of 48 make 3 rows. A stride
    // of 0 gives NaN, which becomes 0.
    head.print(
      [{ width: stride * 8, height: Math.min(height, Math.ceil(dots.length / stride) || 0), isBlack }],
      state.align,
    );
  }

  // A QR code takes several commands: the module size and the data are kept in the state until the
  // step 0x51 draws them. Other steps are skipped by their length.
  function handleQrCommand(): void {
    nextByte();
    const step = takeBytes(nextTwoBytes());
    if (step[1] === 0x43) changeState({ qrModule: step[2] });
    if (step[1] === 0x50) changeState({ qrData: step.slice(3) });
    if (step[1] === 0x51) head.print(qrShape(state.qrData, state.qrModule), state.align);
  }

  // The data ends at a zero byte. It is read even if the system is not 2, so that it is not
  // printed as text.
  function printBarcode(): void {
    const system = nextByte();
    let data = '';
    for (let byte = nextByte(); byte; byte = nextByte()) data += String.fromCharCode(byte);
    const code = system === 2 && ean13Shape(data, state.barModule, state.barHeight);
    if (!code) return;
    const small = { ...initialState(), font: 1 };
    head.print([code.bars], state.align);
    head.print(
      [...code.digits].map((digit) => letterShape(digit, small)),
      state.align,
    );
  }

  const commands: Record<string, () => unknown> = {
    'ESC @': () => changeState(initialState()),
    'ESC t': () => changeState({ table: CODE_TABLES.get(nextByte()) ?? state.table }),
    'ESC M': () => changeState({ font: nextByte() & 1 }),
    'ESC a': () => changeState({ align: nextByte() % 3 }),
    'ESC E': () => changeState({ bold: nextByte() > 0 }),
    'ESC -': () => changeState({ underline: nextByte() > 0 }),
    'GS B': () => changeState({ reverse: nextByte() > 0 }),
    'GS !': () => changeState({ wide: (bytes[position]! >> 4) + 1, high: (nextByte() & 15) + 1 }),
    'GS h': () => changeState({ barHeight: nextByte() }),
    'GS w': () => changeState({ barModule: nextByte() }),
    'GS v': printRaster,
    'GS (': handleQrCommand,
    'GS k': printBarcode,
    'ESC d': () => head.feed(nextByte() * LINE_HEIGHT_DOTS),
    'ESC p': () => {
      takeBytes(3);
      result.drawerPulses++;
    },
    'GS V': () => {
      // A mode above 64 has one more argument, which is skipped here so that it is not read as a
      // letter or command.
      if (nextByte() > 64) nextByte();
      finishPaper(true);
    },
    // These commands have one argument. It changes nothing on this printer.
    ...Object.fromEntries(['ESC R', 'ESC 9', 'FS C', 'GS H', 'GS f'].map((name) => [name, nextByte])),
  };

  while (position < bytes.length) {
    const byte = nextByte();
    if (COMMAND_PREFIXES[byte]) commands[`${COMMAND_PREFIXES[byte]} ${String.fromCharCode(nextByte())}`]?.();
    else if (byte === 0x0a) printLine();
    else if (byte >= 0x20) addLetter(state.table.decode(Uint8Array.of(byte)));
  }
  finishPaper(false);
  return result;
}
