const MAX_TASK_MS = 4;

/** A timer would wait 4 ms, and a second in a window that is covered. */
export function waitForNextTask(): Promise<unknown> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = resolve;
    port2.postMessage(0);
  }).finally(() => port1.close());
}

/** The next customer's goods are scanned while a receipt is drawn. Await the result between two steps of the work. */
export function createInputYield(): () => Promise<void> {
  let taskStart = performance.now();
  return async () => {
    if (performance.now() - taskStart < MAX_TASK_MS) return;
    await waitForNextTask();
    taskStart = performance.now();
  };
}
