/** The two letters of a cashier's avatar: "Айгерим Сулейменова" → "АС", "Ерлан" → "ЕР". */
export function getInitials(name: string | null | undefined): string {
  const words = (name ?? '').split(/\s+/).filter(Boolean);
  const letters = words.length > 1 ? words.slice(0, 2).map((word) => [...word][0]) : [...(words[0] ?? '?')];
  return letters.slice(0, 2).join('').toUpperCase();
}
