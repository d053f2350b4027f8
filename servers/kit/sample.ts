import { createHash } from 'node:crypto';
import { twoDigits } from '#core/kit/words';
import type { Row } from './table';

export type Size = 'none' | 'small' | 'large';
type Maker = (sample: Sample) => object[];

const makers = new Map<string, { make: Maker; always: boolean }>();
const made = new Map<string, Sample>();

/** Says how the sample rows of a table are made, e.g. `ehr/patients`; `always` also in worlds without a sample. */
export function sampleRows(table: string, make: Maker, always = false): void {
  makers.set(table, { make, always });
}

/** An identifier that is the same in every world and on every day: `sampleId('patient', 12)`. */
export function sampleId(kind: string, index: number | string): string {
  const hash = createHash('sha1').update(`${kind}/${index}`).digest('hex');
  return `${hash.slice(0, 8)}-${hash.slice(8, 12)}-4${hash.slice(13, 16)}-a${hash.slice(17, 20)}-${hash.slice(20, 32)}`;
}

/** Repeatable chance: the same seed always gives the same hospital. */
export class Dice {
  constructor(private state: number) {}
  next(): number {
    this.state = (this.state + 0x6d2b79f5) | 0;
    let t = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  }
  /** A whole number from low to high, both included. */
  int(low: number, high: number): number {
    return low + Math.floor(this.next() * (high - low + 1));
  }
  chance(share: number): boolean {
    return this.next() < share;
  }
  pick<T>(list: readonly T[]): T {
    return list[Math.floor(this.next() * list.length)]!;
  }
}

/** The sample hospital as the makers see it: each table's rows, made when first asked for, and days from today. */
export class Sample {
  private rowsMade = new Map<string, readonly Row[]>();

  private constructor(
    readonly size: Size,
    readonly today: Date,
  ) {}

  /** Made once for all worlds of a day. */
  static of(size: Size, now = new Date()): Sample {
    const key = `${size} ${now.toDateString()}`;
    let sample = made.get(key);
    if (!sample) {
      sample = new Sample(size, new Date(now.getFullYear(), now.getMonth(), now.getDate()));
      made.set(key, sample);
    }
    return sample;
  }

  rows<T extends object = Row>(table: string): readonly (T & Row)[] {
    let rows = this.rowsMade.get(table);
    if (!rows) {
      const maker = makers.get(table);
      const wanted = maker && (maker.always || this.size !== 'none');
      rows = (wanted ? maker.make(this) : []) as Row[];
      for (const row of rows) if (!row._id) throw new Error(`A sample row of ${table} has no _id`);
      this.rowsMade.set(table, rows);
    }
    return rows as readonly (T & Row)[];
  }

  dice(name: string): Dice {
    return new Dice(createHash('sha1').update(name).digest().readInt32LE());
  }

  /** A calendar day, e.g. `day(-3)` three days ago. */
  day(offset = 0): string {
    const date = new Date(this.today);
    date.setDate(date.getDate() + offset);
    return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
  }

  /** A moment, e.g. `time(0, 9, 30)` half past nine this morning. */
  time(offset: number, hour = 0, minute = 0): string {
    const date = new Date(this.today);
    date.setDate(date.getDate() + offset);
    date.setHours(hour, minute);
    return date.toISOString();
  }
}
