/**
 * Cashiers type on Russian keyboards. So the search treats a Kazakh letter like the Russian letter that looks
 * similar.
 */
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

/** The form in which texts are compared: in lower case, and with one letter in place of similar ones. */
export function toSearchText(text: string): string {
  return text.toLowerCase().replace(/[әғқңөұүһіё]/g, (letter) => SIMILAR_RUSSIAN_LETTER[letter]!);
}

/** The words that a text must contain to be found, in any order. */
export function searchWordsOf(query: string): string[] {
  return toSearchText(query).split(/\s+/).filter(Boolean);
}

const RUSSIAN_KEYS = 'йцукенгшщзхъфывапролджэячсмитьбю';
const ENGLISH_KEYS = "qwertyuiop[]asdfghjkl;'zxcvbnm,.";

/**
 * The text that the same keys type in the other keyboard layout: "vjkjrj" becomes "молоко", and "сщдф"
 * becomes "cola".
 */
export function inOtherKeyboardLayout(text: string): string {
  const [from, to] = /[а-я]/.test(text) ? [RUSSIAN_KEYS, ENGLISH_KEYS] : [ENGLISH_KEYS, RUSSIAN_KEYS];
  return [...text].map((key) => to[from.indexOf(key)] ?? key).join('');
}

/**
 * The last ten digits of a phone number. They are the same, whether it begins with +7 or with 8. Null for a
 * shorter number.
 */
export function lastTenDigits(text: string | null | undefined): string | null {
  const digits = (text ?? '').replace(/\D/g, '');
  return digits.length >= 10 ? digits.slice(-10) : null;
}
