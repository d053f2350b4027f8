import { expect, test } from 'vitest';
import { type Held, openWorld, type TestWorld } from '#servers/kit/testWorld';
import { device, openPage, type Page, type PageUser } from './testing/device';

/**
 * People work on while everything around them goes wrong, in random schedules. Whatever the application has
 * confirmed to them must be on the server afterwards: once, in order, under the name of its author.
 *
 * VELTO_SYNC_SEED repeats one schedule, VELTO_SYNC_SECONDS runs new ones for so long.
 */
const only = process.env.VELTO_SYNC_SEED;
const seconds = Number(process.env.VELTO_SYNC_SECONDS ?? 8);
const firstSeed = only ? Number(only) : Math.floor(Math.random() * 2 ** 31);

function diceOf(seed: number) {
  let state = seed;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  return {
    below: (limit: number) => Math.floor(next() * limit),
    chance: (share: number) => next() < share,
    pick: <T>(from: readonly T[]): T => from[Math.floor(next() * from.length)]!,
  };
}

interface Write {
  number: number;
  kind: 'patient' | 'change' | 'note';
  author: PageUser;
  /** What the person was told; nothing when the page was closed before. */
  told?: 'done' | 'failed';
}

/** A patient of the schedule. The next write to it begins when its author has heard of the last one. */
interface Subject {
  id?: string;
  writes: Write[];
  busyOn?: Page;
}

const someone = { firstName: 'Ana', gender: 'female', dateOfBirth: '1990-04-02' };
const wait = (ms: number) => new Promise(done => setTimeout(done, ms));

class Schedule {
  readonly dice;
  readonly subjects: Subject[] = [];
  readonly refusals: unknown[] = [];
  readonly people: PageUser[] = [];
  pages: Page[] = [];
  written = 0;
  underWay = new Set<Promise<unknown>>();

  constructor(
    readonly seed: number,
    readonly world: TestWorld,
  ) {
    this.dice = diceOf(seed);
  }

  async open(): Promise<void> {
    const page = await openPage(this.world.settings);
    page.signIn(this.dice.pick(this.people));
    page.listen('velto:sync-refused', detail => this.refusals.push(detail));
    this.pages.push(page);
  }

  close(page: Page): void {
    page.close();
    this.pages = this.pages.filter(other => other !== page);
    for (const subject of this.subjects) if (subject.busyOn === page) subject.busyOn = undefined;
  }

  write(): void {
    const page = this.dice.pick(this.pages);
    const author = page.user()!;
    const free = this.subjects.filter(subject => subject.id && !subject.busyOn);
    const isNew = free.length === 0 || this.dice.chance(0.25);
    const subject: Subject = isNew ? { writes: [] } : this.dice.pick(free);
    const kind = isNew ? 'patient' : this.dice.chance(0.6) ? 'change' : 'note';
    const number = ++this.written;
    const write: Write = { number, kind, author };
    if (isNew) this.subjects.push(subject);
    subject.writes.push(write);
    subject.busyOn = page;

    const timeoutMs = this.dice.chance(0.3) ? 10 : undefined;
    const needsServer = kind === 'note' && this.dice.chance(0.4);
    const { apiClient } = page;
    const send = (): Promise<unknown> => {
      if (kind === 'patient') {
        const patient = { ...someone, lastName: `w${number}` };
        return apiClient.post('/patients', patient, { timeoutMs });
      }
      if (kind === 'note') {
        const options = { timeoutMs, noOffline: needsServer };
        return apiClient.post(`/patients/${subject.id}/notes`, { note: `w${number}` }, options);
      }
      return apiClient.patch(`/patients/${subject.id}`, { [`w${number}`]: true, last: number });
    };
    // Who is told that it failed tries the very same once more.
    const sendTwice = () =>
      send().catch(error => {
        if (needsServer && !page.isClosed() && page.user() === author) return send();
        throw error;
      });
    const call = page
      .in(sendTwice)
      .then(
        answer => {
          // The store may still finish what a closed page had begun, but nobody hears of it.
          if (page.isClosed()) return;
          write.told = 'done';
          const record = answer as Held & { data?: Held };
          if (kind === 'patient') subject.id = record._id ?? record.data?._id;
        },
        () => {
          if (!page.isClosed()) write.told = 'failed';
        },
      )
      .finally(() => {
        if (!page.isClosed()) subject.busyOn = undefined;
        this.underWay.delete(call);
      });
    this.underWay.add(call);
  }

  async step(): Promise<void> {
    const { dice, world } = this;
    const event = dice.below(100);
    if (event < 50) this.write();
    else if (event < 65) {
      const page = dice.pick(this.pages);
      const pass = page.in(() => page.processSyncQueue({ force: dice.chance(0.7) })).catch(() => {});
      if (dice.chance(0.5)) await Promise.race([pass, wait(dice.below(20))]);
    } else if (event < 72) await world.heal();
    else if (event < 82) {
      const mode = dice.pick(['down', 'cut', 'status', 'slow', 'nonsense'] as const);
      const status = dice.pick([500, 502, 503, 504, 429, 408]);
      const times = dice.chance(0.5) ? 1 + dice.below(4) : undefined;
      await world.fail({ server: 'ehr', mode, status, times, ms: dice.below(20) });
    } else if (event < 86) {
      this.close(dice.pick(this.pages));
      if (this.pages.length === 0) await this.open();
    } else if (event < 89) {
      if (this.pages.length < 3) await this.open();
    } else if (event < 93) {
      dice.pick(this.pages).signIn(dice.pick(this.people));
    } else if (event < 95) device.fill(dice.pick(['enough', 'cached copies', 'none']));
    else if (event < 98) device.pass(dice.below(90_000));
    else await wait(dice.below(10));
  }

  /** Everything works again and everybody comes back to work. */
  async settle(): Promise<void> {
    device.fill('enough');
    await this.world.heal();
    const answered = () => [...this.underWay].length === 0 || this.subjects.every(({ busyOn }) => !busyOn);
    while (!answered()) await wait(2);
    for (const page of this.pages) this.close(page);
    await this.open();
    const [page] = this.pages as [Page];
    for (let round = 0; round < 12 && (await page.db.syncQueue.count()) > 0; round++) {
      page.signIn(this.people[round % this.people.length]);
      device.pass(400_000);
      await page.in(() => page.processSyncQueue({ force: true }));
    }
    expect(await page.db.syncQueue.toArray(), 'writes that never left the queue').toEqual([]);
    expect(this.refusals, 'refused writes').toEqual([]);
  }

  async check(): Promise<void> {
    const patients = await this.world.records('ehr', 'patients');
    const notes = await this.world.records('ehr', 'patient-notes');
    const asked = await this.world.requests('ehr');
    for (const { writes } of this.subjects) {
      const [first, ...later] = writes as [Write, ...Write[]];
      const found = patients.filter(({ lastName }) => lastName === `w${first.number}`);
      const [patient] = found;
      if (first.told === 'done') expect(found, `patient ${first.number}`).toHaveLength(1);
      else expect(found.length, `patient ${first.number}`).toBeLessThan(2);
      if (patient) expect(patient.createdBy).toBe(first.author.user.id);

      for (const write of later.filter(({ kind }) => kind === 'note')) {
        const own = notes.filter(({ note }) => note === `w${write.number}`);
        if (write.told === 'done') expect(own, `note ${write.number}`).toHaveLength(1);
        else expect(own.length, `note ${write.number}`).toBeLessThan(2);
        const [note] = own;
        if (note) expect(note).toMatchObject({ patientId: patient!._id, authorId: write.author.user.id });
      }

      const changes = later.filter(({ kind, told }) => kind === 'change' && told === 'done');
      const taken = changes.map(({ number, author }) => {
        expect(patient, `change ${number}`).toHaveProperty(`w${number}`, true);
        const place = asked.findIndex(
          ({ body, status }) => (body as Held)?.last === number && status === 200,
        );
        expect(asked[place]?.user, `author of change ${number}`).toBe(author.user.username);
        return place;
      });
      expect(taken, `order of changes ${changes.map(({ number }) => number)}`).toEqual(
        taken.toSorted((a, b) => a - b),
      );
      const lastDone = changes.at(-1)?.number;
      const uncertain = later.filter(({ told }) => told !== 'done').map(({ number }) => number);
      if (lastDone && !uncertain.includes(patient?.last as number)) expect(patient?.last).toBe(lastDone);
    }
  }
}

async function runSchedule(seed: number): Promise<number> {
  const world = await openWorld();
  const schedule = new Schedule(seed, world);
  schedule.people.push(await world.signIn('nurse'), await world.signIn('doctor'));
  await schedule.open();
  const steps = 20 + schedule.dice.below(80);
  for (let step = 0; step < steps; step++) await schedule.step();
  await schedule.settle();
  await schedule.check();
  for (const page of schedule.pages) page.close();
  await device.clear();
  await world.close();
  return schedule.written;
}

test('what the application has confirmed is on the server once, in order and under its author', {
  timeout: (seconds + 60) * 1000,
}, async () => {
  const end = performance.now() + seconds * 1000;
  let seed = firstSeed;
  let writes = 0;
  do {
    try {
      writes += await runSchedule(seed);
    } catch (error) {
      console.error(`Repeat with VELTO_SYNC_SEED=${seed}`);
      throw error;
    }
    seed++;
  } while (!only && performance.now() < end);
  console.info(`${seed - firstSeed} schedules from seed ${firstSeed}, ${writes} writes`);
});
