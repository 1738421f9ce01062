import { benchStore } from './bench/store.ts';

/** Every figure stands beside the bare thing that it can't beat, measured in the same run. */
await benchStore();
