import { startTracker } from './tracker.ts';

const tracker = startTracker();

/** Reports a suspicious situation to the shop's support. Never throws, never waits. */
export const posDebugTrack = tracker.track;
/** Sends what was held back while the link was down. */
export const posDebugFlush = tracker.flush;
