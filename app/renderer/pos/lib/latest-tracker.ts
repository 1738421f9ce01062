/**
 * Answers may overtake each other, and only that to the last question counts. Call the result when asking; what it
 * returns tells later whether nothing was asked since. A call without a question drops the answers under way.
 */
export function createLatestTracker(): () => () => boolean {
  let lastNumber = 0;
  return () => {
    const ownNumber = ++lastNumber;
    return () => ownNumber === lastNumber;
  };
}
