/** A queue: each task begins when the one before it has ended, well or not. */
export function inTurn(): <Answer>(task: () => Promise<Answer>) => Promise<Answer> {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const answer = last.then(task);
    last = answer.catch(() => {});
    return answer;
  };
}
