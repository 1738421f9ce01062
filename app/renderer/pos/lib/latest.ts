/**
 * Answers may overtake each other, and only that to the last question counts. Call the result when asking; what it
 * returns tells later whether nothing was asked since. A call without a question drops the answers under way.
 */
export function latestOnly(): () => () => boolean {
  let asked = 0;
  return () => {
    const own = ++asked;
    return () => own === asked;
  };
}
