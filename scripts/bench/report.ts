/** The median of the times. It ignores single moments in which the computer was busy with other work. */
export function median(times: number[]): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!;
}

export function percentile(times: number[], fraction: number): number {
  return times.toSorted((a, b) => a - b)[Math.ceil(times.length * fraction) - 1]!;
}

export async function measureTime(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * Prints one result: the till's time, the time of the same work without the till, their ratio, and the aim.
 */
export function reportRatio(what: string, ours: number, bare: number, aim: number): void {
  const ratio = ours / bare;
  const times = `${formatMilliseconds(ours)} against ${formatMilliseconds(bare)}`;
  console.log(`${aimMark(ratio <= aim)} ${what}: ${ratio.toFixed(2)}× (${times}), aim ${aim}×`);
}

export function reportTime(what: string, time: number, aim: number): void {
  console.log(`${aimMark(time <= aim)} ${what}: ${formatMilliseconds(time)}, aim ${aim} ms`);
}

const aimMark = (reached: boolean) => (reached ? '✓' : '✗');

const formatMilliseconds = (time: number) => `${time < 100 ? time.toPrecision(3) : Math.round(time)} ms`;
