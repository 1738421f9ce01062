/**
 * Returns 1 if the first version is later, -1 if the second one is, and 0 if they are equal. A part that is
 * not a plain number, such as "4-beta", counts as 0.
 */
export function compareVersions(first: string, second: string): number {
  const [a = [], b = []] = [first, second].map((text) => text.split('.').map((part) => Number(part) || 0));
  for (let at = 0; at < Math.max(a.length, b.length); at++) {
    const difference = (a[at] ?? 0) - (b[at] ?? 0);
    if (difference) return Math.sign(difference);
  }
  return 0;
}
