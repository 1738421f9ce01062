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
export type Role =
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

export type Line = Block & { as?: Role };

type Look = Omit<TextBlock, 't' | 'v'> & { as?: Role };

export const text = (v: string, look: Look = {}): Line => ({ t: 'text', v, ...look });
export const centred = (v: string, look: Look = {}): Line => text(v, { align: 'center', ...look });
export const row = (l: string, r: string, look: Pick<Look, 'bold' | 'as'> = {}): Line => ({
  t: 'row',
  l,
  r,
  ...look,
});
export const rule = (): Line => ({ t: 'sep' });
export const heavyRule = (): Line => ({ t: 'sep', ch: '=' });

/** Twice as wide and twice as high. */
export const double = { bold: true, w: 2, h: 2 } as const;

/** `...when(change > 0, row('Сдача:', money(change)))` */
export const when = (condition: unknown, ...lines: Line[]): Line[] => (condition ? lines : []);

/** The lines as a printer's own letters need them: without their roles. */
export const plain = (lines: Line[]): BlockDoc => lines.map(({ as: _role, ...block }) => block);
