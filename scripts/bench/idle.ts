import { monitorEventLoopDelay } from 'node:perf_hooks';

/**
 * A program that does nothing. If it is delayed like the till, the computer is the cause, and not the till.
 */
const delay = monitorEventLoopDelay({ resolution: 1 });
delay.enable();
process.on('message', () => {
  process.send!(delay.max / 1e6);
  delay.reset();
});
