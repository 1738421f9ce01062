/** Returns a function that runs tasks one after the other. A task that fails does not stop the next one. */
export function createTaskQueue(): <Answer>(task: () => Promise<Answer>) => Promise<Answer> {
  let lastTask: Promise<unknown> = Promise.resolve();
  return (task) => {
    const answer = lastTask.then(task);
    lastTask = answer.catch(() => {});
    return answer;
  };
}
