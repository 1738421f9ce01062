/** Cashiers type on Russian keyboards: a Kazakh letter is found by the Russian one that looks like it. */
const SIMILAR_RUSSIAN_LETTER: Record<string, string> = {
  ә: 'а',
  ғ: 'г',
  қ: 'к',
  ң: 'н',
  ө: 'о',
  ұ: 'у',
  ү: 'у',
  һ: 'х',
  і: 'и',
  ё: 'е',
};

/** The form in which texts are searched: one case, and one letter where people use several. */
export function toSearchText(text: string): string {
  return text.toLowerCase().replace(/[әғқңөұүһіё]/g, (letter) => SIMILAR_RUSSIAN_LETTER[letter]!);
}

/** The words that a found text must hold, in whatever order. */
export function searchWordsOf(query: string): string[] {
  return toSearchText(query).split(/\s+/).filter(Boolean);
}

const RUSSIAN_KEYS = 'йцукенгшщзхъфывапролджэячсмитьбю';
const ENGLISH_KEYS = "qwertyuiop[]asdfghjkl;'zxcvbnm,.";

/** What the same keys type in the other layout: "vjkjrj" is "молоко", "сщдф" is "cola". */
export function inOtherKeyboardLayout(text: string): string {
  const [from, to] = /[а-я]/.test(text) ? [RUSSIAN_KEYS, ENGLISH_KEYS] : [ENGLISH_KEYS, RUSSIAN_KEYS];
  return [...text].map((key) => to[from.indexOf(key)] ?? key).join('');
}

/** The ten digits that name a phone however it is written (+7…, 8…), or null. */
export function lastTenDigits(text: string | null | undefined): string | null {
  const digits = (text ?? '').replace(/\D/g, '');
  return digits.length >= 10 ? digits.slice(-10) : null;
}
