/** Something a person waits for, measured by `npm run bench` wherever a file `*.bench.ts` exports it. */
export interface Measure {
  /** What is measured, in words. */
  name: string;
  /** One run. Timed from outside, unless it gives back what it counted itself. */
  run: () => Work;
  /** What it counts; milliseconds unless told. */
  unit?: string;
  /** The same job done by the plainest means, measured in turns with `run`. */
  reference?: () => Work;
  /** With a reference: the most times its duration that is fine. Without one: in its unit. */
  limit: number;
  /** How often; the median counts. 7 unless told. */
  runs?: number;
  /** Runs once before the first and after the last. */
  before?: () => unknown;
  after?: () => unknown;
}

type Work = Promise<number | undefined> | Promise<void> | number | undefined | void;

export interface Outcome {
  name: string;
  unit: string;
  value: number;
  reference?: number;
  limit: number;
  within: boolean;
}

export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  const middle = sorted.length >> 1;
  return sorted.length % 2 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2;
}

async function time(work: () => Work): Promise<number> {
  const start = performance.now();
  const counted = await work();
  return typeof counted === 'number' ? counted : performance.now() - start;
}

export async function take(measure: Measure): Promise<Outcome> {
  const { name, run, reference, limit, runs = 7, unit = 'ms' } = measure;
  await measure.before?.();
  const own: number[] = [];
  const other: number[] = [];
  try {
    // One run of each for warming up; then in turns, so that a busy moment meets both.
    for (let round = -1; round < runs; round++) {
      const compared = reference && (await time(reference));
      const taken = await time(run);
      if (round < 0) continue;
      own.push(taken);
      if (compared !== undefined) other.push(compared);
    }
  } finally {
    await measure.after?.();
  }
  const value = median(own);
  if (!reference) return { name, unit, value, limit, within: value <= limit };
  const compared = median(other);
  return { name, unit, value, reference: compared, limit, within: value <= compared * limit };
}

const isMeasure = (value: unknown): value is Measure =>
  typeof value === 'object' && value !== null && 'run' in value && 'limit' in value && 'name' in value;

/** The measures that a file exports, alone or as lists. */
export const measuresOf = (file: object): Measure[] => Object.values(file).flat().filter(isMeasure);
