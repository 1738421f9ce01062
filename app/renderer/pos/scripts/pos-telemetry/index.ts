/** Sends events about the till to the shop's support. */
import { startTracker } from './tracker.ts';

const tracker = startTracker();

/** Reports a suspicious situation to the shop's support. It never throws and never waits. */
export const posDebugTrack = tracker.track;
/** Sends the events that were kept while the till was offline. */
export const posDebugFlush = tracker.flush;
