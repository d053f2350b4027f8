/*
 * Plays one simulated hospital day against test servers and checks in the evening what the parts
 * promise. `begin` opens a desk for each person and stores the morning's records, `step` makes one
 * chance event happen, `end` settles what is open and questions the promises, and `close` comes
 * last. Acts stay in `#underWay` while they are unfinished, so the work of several people
 * overlaps. Their writes go into `#deeds`, where `told` says what the person was led to believe,
 * and `story` keeps the events in words for the report of a failure.
 */
import { device } from '#core/offline/testing/device';
import { diceOf } from '#core/offline/testing/dice';
import {
  type Fault,
  openWorld,
  type ServerName,
  type SignedIn,
  type TestWorld,
} from '#servers/kit/testWorld';
import type { Act, Deed, Evening, Person } from './dayPart';
import { type Desk, openDesk, serverOf } from './desks';

/** Thrown in the evening; the steps before it can be left out one by one. */
export class BrokenPromise extends Error {
  /**
   * `promise` is the bare name, which the search for a shorter day compares; the problems go into
   * the message and the story stays apart.
   */
  constructor(
    readonly promise: string,
    readonly problems: readonly string[],
    readonly story: readonly string[],
  ) {
    super(`${promise}:\n${problems.map(each => `  ${each}`).join('\n')}`);
  }
}

/** An act that has begun: it stands still while its person thinks. */
interface UnderWay {
  /**
   * Set while the act stands at `think`, and taken away when it is resumed.
   */
  goOn?: () => void;
  /** Settled when the person thinks, or is done. */
  halt: Promise<void>;
}

/** Whoever was told that something is done must find it there, whoever was not must not find it twice. */
function notOnce(deeds: readonly Deed[], marks: readonly unknown[]): string[] {
  return deeds.flatMap(({ mark, what, by, told }) => {
    const count = marks.filter(each => each === mark).length;
    // "waits" is wrong whatever the count, since by evening nothing may be waiting any more.
    // "unclear" allows none or one: the answer was lost, but the write may have arrived.
    const isRight = { done: count === 1, waits: false, refused: count === 0, unclear: count < 2 }[told];
    return isRight ? [] : [`${what} ${mark} of ${by}, told "${told}", is there ${count} times`];
  });
}

function tableOf(name: string): [server: ServerName, table: string] {
  // Reversed, so that the table comes first and the server may be missing: "lis:orders" gives lis
  // and orders, "patients" gives ehr and patients.
  const [table = '', server = 'ehr'] = name.split(':').reverse();
  return [server as ServerName, table];
}

const wait = (ms: number) => new Promise<void>(done => setTimeout(done, ms));

const PATIENCE_MS = 120_000;

/** One day of a small hospital. The seed and the steps say what happens: each step has chance of its own. */
export class Day {
  readonly #desks = new Map<string, Desk>();
  readonly #acts = new Map<string, [name: string, act: Act][]>();
  /**
   * Holds at most one act for each person: `#work` resumes what it finds here before it begins
   * anything new.
   */
  readonly #underWay = new Map<string, UnderWay>();
  /**
   * The deeds are changed in place: `told` is rewritten after each attempt, and once more in the
   * evening for what was waiting.
   */
  readonly #deeds: Deed[] = [];
  readonly story: string[] = [];
  #world!: TestWorld;

  constructor(readonly seed: number) {}

  async begin(): Promise<void> {
    this.#world = await openWorld();
    // The front desk opens first, because its parts name the people for whom the other desks are
    // opened.
    const first = await this.#open('frontdesk');
    const parts = Object.values(first.parts);
    const everybody = new Set(parts.flatMap(({ acts = {} }) => Object.values(acts).map(({ by }) => by)));
    for (const name of everybody) if (name !== 'frontdesk') await this.#open(name);
    // Each person gets the acts from the parts of their own desk, not from those of the front
    // desk.
    for (const [name, desk] of this.#desks) {
      const acts = Object.values(desk.parts).flatMap(part => Object.entries(part.acts ?? {}));
      this.#acts.set(
        name,
        acts.filter(([, { by }]) => by === name),
      );
    }
    // The morning's records may refer to people, so they are made after everybody has signed in.
    const people = Object.fromEntries([...this.#desks].map(([name, { user }]) => [name, user]));
    for (const { morning } of parts)
      for (const [table, rows] of Object.entries(
        morning?.({ facilityId: first.user.facilityId, people }) ?? {},
      ))
        await this.#world.put(...tableOf(table), rows);
  }

  async #open(name: string): Promise<Desk> {
    const user: SignedIn = await this.#world.signIn(name, serverOf(name));
    const desk = await openDesk(this.#world, name, user);
    this.#desks.set(name, desk);
    return desk;
  }

  #tell(step: number, text: string): void {
    this.story.push(`${step}. ${text}`);
  }

  /** Whatever hangs is a fault like any other. */
  async #inTime(work: Promise<unknown>, what: string): Promise<void> {
    // `wait` yields undefined, so a falsy result means that the 120 seconds ran out first. If the
    // work itself fails in time, its own error is passed on.
    const isDone = await Promise.race([work.then(() => true), wait(PATIENCE_MS)]);
    if (!isDone) throw new BrokenPromise('nothing hangs', [what], this.story);
  }

  async #press<Answer>(
    desk: Desk,
    step: number,
    dice: Person['dice'],
    what: string,
    write: (mark: string) => Promise<Answer>,
    facts: Record<string, unknown> = {},
  ): Promise<Answer | undefined> {
    // The number of deeds so far keeps marks apart within a step: with four deeds written, step 12
    // gives m12x4.
    const mark = `m${step}x${this.#deeds.length}`;
    const deed: Deed = { mark, what, by: desk.role, facts, told: 'unclear' };
    this.#deeds.push(deed);
    // Each attempt sends the same mark, so a write that arrived twice is counted twice in the
    // evening. After the third attempt the person gives up, or earlier by chance.
    for (let again = 0; ; again++) {
      try {
        const { value, waits } = await desk.watchQueuedWrites(() => write(mark));
        deed.told = waits ? 'waits' : 'done';
        this.#tell(step, `${desk.role}: ${what} ${mark} ${JSON.stringify(facts)}: ${deed.told}`);
        return value;
      } catch (error) {
        // An error without a status counts as 0 and so as unclear. A first 422 is a refusal and
        // ends the press; a 422 after a 503 stays unclear.
        const { status = 0, code } = error as { status?: number; code?: string };
        // Refused once more after an unclear failure, the first attempt may have arrived all the same.
        const isRefused = again === 0 && ((status >= 400 && status < 500) || code === 'CHANGED_MEANWHILE');
        deed.told = isRefused ? 'refused' : 'unclear';
        deed.error = `${status} ${(error as Error).message}`;
        this.#tell(step, `${desk.role}: ${what} ${mark} ${JSON.stringify(facts)}: ${deed.error}`);
        // Who reads that it has changed looks again, and doesn't press the same once more.
        const looksAgain = isRefused || code === 'CHANGED_MEANWHILE';
        if (looksAgain || again > 1 || dice.chance(0.3)) return undefined;
      }
    }
  }

  /** Begins an act of the person, or lets them go on with the one they were thinking about. */
  async #work(step: number, name: string, dice: Person['dice']): Promise<void> {
    const desk = this.#desks.get(name)!;
    const before = this.#underWay.get(name);
    if (before) {
      // Without `goOn` the act is still busy, perhaps with a silent server; the step then just
      // waits for its next halt, for three seconds at most.
      const goOn = before.goOn;
      before.goOn = undefined;
      goOn?.();
      return Promise.race([before.halt, wait(3000)]);
    }
    // Repeats an entry as often as its weight says: with `often` at 3, an act is three times as
    // likely as one without it.
    const acts = this.#acts.get(name)!.flatMap(entry => Array<typeof entry>(entry[1].often ?? 1).fill(entry));
    const [what, { act }] = dice.pick(acts);
    let halted = () => {};
    const underWay: UnderWay = {
      halt: new Promise(done => {
        halted = done;
      }),
    };
    const person: Person = {
      user: desk.user,
      colleague: other => this.#desks.get(other)!.user.user,
      dice,
      pick: rows => (rows.length > 0 ? dice.pick(rows) : undefined),
      think: () =>
        new Promise(done => {
          // The old halt is settled last, when the next one and `goOn` are in place. Whoever
          // resumes the act can therefore wait for its next stop.
          const halt = halted;
          underWay.halt = new Promise(next => {
            halted = next;
          });
          underWay.goOn = done;
          halt();
        }),
      press: (deed, write, facts) => this.#press(desk, step, dice, deed, write, facts),
    };
    this.#underWay.set(name, underWay);
    // An act that throws leaves a line in the story and doesn't end the day. However it ends, its
    // entry goes and the waiting step is released.
    const done = desk
      .at(() => act(person))
      .catch(error => this.#tell(step, `${name}: ${what}: ${(error as Error).message}`))
      .finally(() => {
        this.#underWay.delete(name);
        halted();
      });
    // What hangs on a silent server goes on beside all others.
    await Promise.race([underWay.halt, done, wait(3000)]);
  }

  async step(number: number): Promise<void> {
    // The dice depend on nothing but the seed and the step's number, so leaving out step 40
    // doesn't change the rolls of step 41.
    const dice = diceOf(this.seed * 7919 + number * 104_729);
    const people = [...this.#desks.values()];
    // Of 100 values, 78 let somebody work, 10 concern a line, 5 send what waits, 3 heal the
    // servers and 4 make them fail. An 80 concerns a line.
    const event = dice.below(100);
    if (event < 78) return this.#work(number, dice.pick(people).role, dice);
    if (event < 88) {
      // People with a dead line are preferred at times, so that lines come back; a dead line that
      // is picked is always mended.
      const cutOff = people.filter(({ device: { isLineDead } }) => isLineDead);
      const { device: own, role } = dice.pick(cutOff.length > 0 && dice.chance(0.6) ? cutOff : people);
      if (own.isLineDead || dice.chance(0.4)) {
        own.isLineDead = !own.isLineDead;
        return this.#tell(number, `the line of ${role} ${own.isLineDead ? 'is dead' : 'works again'}`);
      }
      own.answersToLose = 1 + dice.below(3);
      return this.#tell(number, `${role} gets no answer to the next ${own.answersToLose}`);
    }
    if (event < 93) {
      const desk = dice.pick(people);
      // Told before the sending starts, so that the story of a hang includes it. A sending that
      // fails is ignored here, since the evening sends again.
      this.#tell(number, `${desk.role}: what waits is sent`);
      return this.#inTime(
        desk.sync().catch(() => {}),
        `${desk.role} sends what waits`,
      );
    }
    if (event < 96) return void (await this.#world.heal());
    const fault: Fault = {
      mode: dice.pick(['cut', 'status', 'nonsense']),
      status: dice.pick([500, 503]),
      times: 1 + dice.below(3),
    };
    this.#tell(number, `servers: ${fault.mode} ${fault.status}, ${fault.times} times`);
    await this.#world.fail(fault);
  }

  /** Everybody finishes what they are at, all lines work, and everything is sent. */
  async #settle(): Promise<void> {
    await this.#world.heal();
    for (const { device: own } of this.#desks.values())
      Object.assign(own, { isLineDead: false, answersToLose: 0 });
    // Each round takes an open act to its next halt, so one that thinks three times needs several.
    // The limit keeps an act that never ends from holding up the evening.
    for (let round = 0; round < 20 && this.#underWay.size > 0; round++)
      for (const name of [...this.#underWay.keys()]) await this.#work(-1, name, diceOf(round));
    for (const desk of this.#desks.values()) {
      await this.#inTime(desk.sendAll(), `${desk.role} sends everything in the evening`);
      // Now the waiting deeds are decided: a mark among those not saved was refused, the others
      // must be found exactly once.
      const notSaved = desk.notSaved();
      for (const deed of this.#deeds)
        if (deed.by === desk.role && deed.told === 'waits')
          deed.told = notSaved.includes(deed.mark) ? 'refused' : 'done';
    }
  }

  async end(): Promise<void> {
    await this.#settle();
    const evening: Evening = {
      records: (table, server = 'ehr') => this.#world.records(server, table),
      deeds: what => this.#deeds.filter(deed => deed.what === what),
      once: notOnce,
    };
    // The first desk opened, that of the front desk, supplies the list of promises and stands in
    // where `on` names no open desk.
    const [any] = this.#desks.values();
    for (const file of Object.keys(any!.parts))
      for (const [name, { on }] of Object.entries(any!.parts[file]!.promises ?? {})) {
        const desk = this.#desks.get(on ?? '') ?? any!;
        // Taken from the chosen desk's own parts and run at that desk. The first broken promise
        // ends the day, and later ones aren't asked.
        const promise = desk.parts[file]!.promises![name]!;
        const problems = await desk.at(() => promise.broken(evening));
        if (problems.length > 0) throw new BrokenPromise(name, problems, this.story);
      }
  }

  async close(): Promise<void> {
    // The desks close before the device is cleared and the world they were opened on goes.
    for (const desk of this.#desks.values()) desk.close();
    await device.clear();
    await this.#world.close();
  }

  /**
   * Counts presses, not attempts: a write that was tried three times is one, and refused ones
   * count as well.
   */
  get written(): number {
    return this.#deeds.length;
  }
}
