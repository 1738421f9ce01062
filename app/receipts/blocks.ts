/**
 * What a paper is made of. The fields are a contract: pages of other versions send the same blocks to the host,
 * whose readers skip what they don't know.
 */
export type Block =
  | TextBlock
  | { t: 'row'; l: string; r: string; bold?: boolean; indent?: number }
  | { t: 'sep'; ch?: string }
  /** Laid out by somebody else: neither wrapped nor cut. */
  | { t: 'lines'; v: string[]; bold?: boolean }
  | { t: 'qr'; v: string; size?: number }
  | { t: 'barcode'; v: string; type?: number }
  | { t: 'blank'; n?: number };

export interface TextBlock {
  t: 'text';
  v: string;
  bold?: boolean;
  /** How many times as wide and as high as usual. */
  w?: number;
  h?: number;
  align?: 'left' | 'center' | 'right';
  /** Blanks before the second line of a wrapped text, and before those after it. */
  indent?: number;
}

export type BlockDoc = Block[];

/** What a line is on its paper, so that a renderer can dress it. */
export type LineRole =
  | 'shop'
  | 'title'
  | 'subtitle'
  | 'number'
  | 'date'
  | 'original'
  | 'customer'
  | 'field'
  | 'address'
  | 'section'
  | 'goods'
  | 'code'
  | 'component'
  | 'price'
  | 'discount'
  | 'fee'
  | 'delivery'
  | 'total'
  | 'sum'
  | 'expected'
  | 'counted'
  | 'difference'
  | 'loyalty'
  | 'vat'
  | 'reason'
  | 'receipt'
  | 'hint'
  | 'fiscal'
  | 'autonomous'
  | 'site'
  | 'fiscal-title'
  | 'footer'
  | 'maker';

export type PaperLine = Block & { as?: LineRole };

type LineStyle = Omit<TextBlock, 't' | 'v'> & { as?: LineRole };

export const textLine = (v: string, look: LineStyle = {}): PaperLine => ({ t: 'text', v, ...look });
export const centredLine = (v: string, look: LineStyle = {}): PaperLine =>
  textLine(v, { align: 'center', ...look });
export const row = (l: string, r: string, look: Pick<LineStyle, 'bold' | 'as'> = {}): PaperLine => ({
  t: 'row',
  l,
  r,
  ...look,
});
export const separator = (): PaperLine => ({ t: 'sep' });
export const heavySeparator = (): PaperLine => ({ t: 'sep', ch: '=' });

/** Twice as wide and twice as high. */
export const doubleSize = { bold: true, w: 2, h: 2 } as const;

/** `...when(change > 0, row('Сдача:', money(change)))` */
export const linesIf = (condition: unknown, ...lines: PaperLine[]): PaperLine[] => (condition ? lines : []);

/** The lines as a printer's own letters need them: without their roles. */
export const withoutRoles = (lines: PaperLine[]): BlockDoc => lines.map(({ as: _role, ...block }) => block);
