const MAX_TASK_MS = 4;

/** Faster than a timer, which would wait 4 ms, or even a second while the window is covered. */
export function waitForNextTask(): Promise<unknown> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = resolve;
    port2.postMessage(0);
  }).finally(() => port1.close());
}

/**
 * Returns a function to await between two steps of long work. It lets the page handle keys, because the next
 * customer's goods are scanned while a receipt is drawn.
 */
export function createInputYield(): () => Promise<void> {
  let taskStart = performance.now();
  return async () => {
    if (performance.now() - taskStart < MAX_TASK_MS) return;
    await waitForNextTask();
    taskStart = performance.now();
  };
}
