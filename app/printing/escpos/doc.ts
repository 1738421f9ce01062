import { charsPerLine } from '../../receipts/wrap.ts';
import { type Bytes, CMD, joinBytes, LF } from './commands.ts';
import {
  type Encoding,
  encodeText,
  type ReplacedLetters,
  replaceControlCharacters,
} from './text-encoding.ts';

export interface EscposSheet extends ReplacedLetters {
  buffer: Uint8Array;
}

/** Collects the bytes of one paper, line by line. It neither wraps nor pads the lines. */
export class Doc {
  readonly parts: ArrayLike<number>[] = [];
  readonly missing: string[] = [];
  readonly translit: string[] = [];
  readonly cp: Encoding;
  readonly width: number;

  constructor(options: { codepage?: Encoding; paperWidth?: unknown; font?: unknown } = {}) {
    this.cp = options.codepage ?? 'cp866';
    this.width = charsPerLine(options.paperWidth, options.font);
  }

  raw(...parts: ArrayLike<number>[]): this {
    this.parts.push(...parts);
    return this;
  }

  text(line: unknown, encoding = this.cp): this {
    const { buf, missing, translit } = encodeText(replaceControlCharacters(line), encoding);
    this.missing.push(...missing.filter((letter) => !this.missing.includes(letter)));
    this.translit.push(...translit.filter((letter) => !this.translit.includes(letter)));
    return this.bytes(buf);
  }

  bytes(line: ArrayLike<number>): this {
    return this.raw(line, CMD.lf);
  }

  sep(character = '-'): this {
    return this.text(character.repeat(this.width));
  }

  blank(lines = 1): this {
    return this.raw(new Uint8Array(lines).fill(LF));
  }

  build(): Uint8Array {
    return joinBytes(this.parts);
  }

  toSheet(): EscposSheet {
    return { buffer: this.build(), missing: this.missing, translit: this.translit };
  }
}

export const fontNumber = (font: unknown) => (Number(font) === 1 ? 1 : 0);

/** The number under which most printers keep code page 866, a table with Russian letters. */
export const USUAL_CP866_TABLE = 7;

/** Resets the settings that an earlier paper may have left in the printer. */
export const resetCommands = (font: number, table: number): Bytes =>
  [
    CMD.init,
    CMD.kanjiOff,
    CMD.lineSpacingDefault,
    CMD.intlCharset(0),
    CMD.font(font),
    CMD.codepage(table),
  ].flat();
