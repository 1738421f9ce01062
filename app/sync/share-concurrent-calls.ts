/** Prevents parallel runs: a call during a run gets the result of this run. */
export function shareConcurrentCalls<Answer>(run: () => Promise<Answer>): () => Promise<Answer> {
  let running: Promise<Answer> | null = null;
  return () => {
    running ??= run().finally(() => {
      running = null;
    });
    return running;
  };
}
