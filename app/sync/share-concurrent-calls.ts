/** Runs one at a time: who calls while a run is under way gets that run's answer. */
export function shareConcurrentCalls<Answer>(run: () => Promise<Answer>): () => Promise<Answer> {
  let running: Promise<Answer> | null = null;
  return () => {
    running ??= run().finally(() => {
      running = null;
    });
    return running;
  };
}
