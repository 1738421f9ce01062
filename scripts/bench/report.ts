/** Median of the times: one moment in which the machine was busy elsewhere does not count. */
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

/** One line of the bench: what was measured, and how it stands to the bare thing and to its aim. */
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
