/** A queue: each task begins when the one before it has ended, well or not. */
export function createTaskQueue(): <Answer>(task: () => Promise<Answer>) => Promise<Answer> {
  let lastTask: Promise<unknown> = Promise.resolve();
  return (task) => {
    const answer = lastTask.then(task);
    lastTask = answer.catch(() => {});
    return answer;
  };
}
