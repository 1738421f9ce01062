import { monitorEventLoopDelay } from 'node:perf_hooks';

/** A program that does nothing: how long it has to wait all the same is the machine's doing. */
const delay = monitorEventLoopDelay({ resolution: 1 });
delay.enable();
process.on('message', () => {
  process.send!(delay.max / 1e6);
  delay.reset();
});
