export type Language = 'ru' | 'en' | 'kz' | 'num';

/** The rows of a layout. Spaces separate the keys of a row. */
type Rows = string[];

const digits = '1 2 3 4 5 6 7 8 9 0';
const lastRow = 'SPACE ENTER';

/** For ordinary fields: letters with a row of digits above them. */
export const keyboardLayouts: Partial<Record<Language, Rows>> = {
  ru: [
    digits,
    'й ц у к е н г ш щ з х ъ',
    'ф ы в а п р о л д ж э',
    'SHIFT я ч с м и т ь б ю BACKSPACE',
    lastRow,
  ],
  en: [digits, 'q w e r t y u i o p', 'a s d f g h j k l', 'SHIFT z x c v b n m BACKSPACE', lastRow],
  num: [digits, '- / : ; ( ) ₸ & @ "', ". , ? ! ' BACKSPACE", lastRow],
};

/** For fields where the cashier types a lot: like a computer's keyboard, with a separate block of digits. */
export const keyboardLayoutsPc: Record<Language, Rows> = {
  ru: [
    'й ц у к е н г ш щ з х ъ BACKSPACE',
    'ф ы в а п р о л д ж э ENTER',
    'SHIFT я ч с м и т ь б ю ё .',
    '- , SPACE % /',
  ],
  en: [
    'q w e r t y u i o p BACKSPACE',
    'a s d f g h j k l ENTER',
    'SHIFT z x c v b n m , .',
    "- ' SPACE % /",
  ],
  kz: [
    'ә і ң ғ ү ұ қ ө һ BACKSPACE',
    'й ц у к е н г ш щ з х ъ',
    'ф ы в а п р о л д ж э ENTER',
    'SHIFT я ч с м и т ь б ю ё .',
    '- , SPACE % /',
  ],
  num: ['- / : ; ( ) ₸ & @ " BACKSPACE', ". , ? ! ' % * + = ENTER", '# № _ « » [ ] < > ×', 'SPACE'],
};

export const keyboardNumpad = '7 8 9 BACKSPACE 4 5 6 - 1 2 3 ENTER 0 .';
