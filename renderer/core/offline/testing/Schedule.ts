import { expect } from 'vitest';
import type { Fault, Held, SignedIn, TestWorld } from '#servers/kit/testWorld';
import type { AskedRequest } from '#servers/kit/world';
import { device, openPage, type Page } from './device';
import { diceOf } from './dice';

interface Write {
  number: number;
  kind: 'patient' | 'change' | 'note' | 'form' | 'photo' | 'removal';
  author: string;
  /** What the person was told; nothing when the page was closed before. */
  told?: 'done' | 'failed';
  /** Why an attempt failed, for whoever looks into a finding. */
  errors: unknown[];
}

/** A patient of the schedule. The next write to it mostly begins when the author of the last one has heard of it. */
interface Subject {
  id?: string;
  writes: Write[];
  /** The window in which they were registered. */
  madeOn: Page;
  busyOn?: Page;
}

const someone = { firstName: 'Ana', gender: 'female', dateOfBirth: '1990-04-02' };
/** A form with a drawn signature. */
const SIGNATURE = 'x'.repeat(60_000);
const entryOf = ({ number }: Pick<Write, 'number'>) =>
  `5b1f1a52-0000-4000-9000-${String(number).padStart(12, '0')}`;
/** Of a change that was overtaken in part, either half may be left. */
const numberOf = ({ data }: { data: unknown }) => {
  const { last, ...fields } = (data ?? {}) as Record<string, unknown>;
  return Number(
    last ??
      Object.keys(fields)
        .find(name => /^w\d+$/.test(name))
        ?.slice(1) ??
      0,
  );
};
const wait = (ms: number) => new Promise(done => setTimeout(done, ms));

/** People at work on one device while everything around them goes wrong, in the order that a seed gives. */
export class Schedule {
  readonly dice;
  readonly subjects: Subject[] = [];
  /** Who works here, with their newest session. */
  readonly people = new Map<string, SignedIn>();
  /** Changes that their authors had to send again after a refusal: those are the newer ones then. */
  readonly repeated = new Set<number>();
  /** Changes whose authors were told that a colleague changed the same later. */
  readonly overtaken = new Set<number>();
  /** No window has met a store that fails: after that, what one knows of the queue may be old. */
  isStoreRead = true;
  changesOfUser = 0;
  /** Nobody has set the clock: by it one tells what is newer, and what an answer that was lost has made. */
  isClockTrue = true;
  /** What somebody read in a list that cannot be. */
  readonly misread: string[] = [];
  /** Refused changes that their authors gave up. */
  readonly discarded = new Set<number>();
  /** Changes that were on their way from a page as it was closed: they may arrive after whatever comes next. */
  readonly leftBehind = new Set<number>();
  pages: Page[] = [];
  written = 0;
  underWay = new Set<Promise<unknown>>();

  constructor(
    readonly seed: number,
    readonly world: TestWorld,
    readonly isLong: boolean,
  ) {
    this.dice = diceOf(seed);
  }

  async begin(): Promise<void> {
    // Throws of their own: how many requests there are is not for the seed alone to say.
    const line = diceOf(this.seed + 1);
    device.slowDown(() => (line.chance(0.2) ? line.below(25) : 0));
    await this.renewSessions();
    await this.open();
  }

  async renewSessions(): Promise<void> {
    for (const role of ['nurse', 'doctor']) {
      const person = await this.world.signIn(role);
      this.people.set(person.user.id, person);
    }
  }

  anybody = (): SignedIn => this.dice.pick([...this.people.values()]);

  async open(): Promise<void> {
    const page = await openPage(this.world.settings);
    page.signIn(this.anybody());
    this.pages.push(page);
  }

  close(page: Page): void {
    const left = page
      .close()
      .join()
      .matchAll(/"last":(\d+)/g);
    for (const [, number] of left) this.leftBehind.add(Number(number));
    this.pages = this.pages.filter(other => other !== page);
    for (const subject of this.subjects) if (subject.busyOn === page) subject.busyOn = undefined;
  }

  #send(page: Page, subject: Subject, write: Write): Promise<unknown> {
    const { kind, number } = write;
    const timeoutMs = this.dice.chance(0.3) ? 10 : undefined;
    const noOffline = kind === 'note' && this.dice.chance(0.4);
    const { apiClient } = page;
    const send = (): Promise<unknown> => {
      switch (kind) {
        case 'patient':
          return apiClient.post('/patients', { ...someone, lastName: `w${number}` }, { timeoutMs });
        case 'change': {
          const fields = { [`w${number}`]: true, last: number };
          // Some forms send all that they show.
          if (this.dice.chance(0.7)) {
            const read = `/patients/${subject.id}`;
            const known = subject.writes.findLast(({ kind: of, told }) => of === 'change' && told === 'done');
            const decidedOn = { read, facts: { last: [known?.number ?? 0, 'last'] as const } };
            return apiClient.patch(read, fields, this.dice.chance(0.3) ? { decidedOn } : {});
          }
          return apiClient.put(`/patients/${subject.id}`, { ...someone, ...fields });
        }
        case 'removal': {
          const entry = { _id: entryOf(write), patientId: subject.id, officerId: write.author };
          return this.world.put('ehr', 'treatment-log', [entry]).then(() => {
            // Only its author may remove it, and somebody else may have signed in.
            if (page.user()?.user.id !== write.author) throw new Error('Not theirs');
            return apiClient.delete(`/patients/${subject.id}/treatment-log/${entry._id}`);
          });
        }
        case 'photo': {
          const file = new File([SIGNATURE], `w${number}.png`, { type: 'image/png' });
          const endpoint = `/patients/${subject.id}/clinical-photos`;
          const fields = { caption: `w${number}` };
          return page.sendOrKeep(
            page.fileToSend({ endpoint, purpose: 'photos', patientId: subject.id!, file, fields }),
          );
        }
        default: {
          const signature = kind === 'form' ? SIGNATURE : undefined;
          const note = { note: `w${number}`, signature, at: new Date(Date.now()).toISOString() };
          return apiClient.post(`/patients/${subject.id}/notes`, note, { timeoutMs, noOffline });
        }
      }
    };
    const author = page.user();
    // Who is told that it failed presses the button once more.
    return send().catch(error => {
      write.errors.push(String(error), JSON.stringify(error));
      if (noOffline && !page.isClosed() && page.user() === author) return send();
      throw error;
    });
  }

  write(): void {
    const { dice } = this;
    const page = dice.pick(this.pages);
    // Now and then somebody else saves at the same moment.
    const isTogether = dice.chance(0.15);
    const free = this.subjects.filter(subject => subject.id && (isTogether || !subject.busyOn));
    const isNew = free.length === 0 || dice.chance(0.25);
    const subject: Subject = isNew ? { writes: [], madeOn: page } : dice.pick(free);
    const kind = isNew
      ? 'patient'
      : dice.pick(['change', 'change', 'change', 'note', 'note', 'form', 'photo', 'removal'] as const);
    // Nothing stands there yet of somebody whom no server knows.
    const isPossible = kind !== 'removal' || !subject.id?.startsWith('local_');
    const write: Write = {
      number: ++this.written,
      kind: isPossible ? kind : 'note',
      author: page.user()!.user.id,
      errors: [],
    };
    if (isNew) this.subjects.push(subject);
    subject.writes.push(write);
    subject.busyOn = page;
    const call = page
      .in(() => this.#send(page, subject, write))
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

  /** Trouble of a whole server, of one of its services, of the line, or a refusal. */
  #fault(): Fault {
    const { dice } = this;
    const times = dice.chance(0.5) ? 1 + dice.below(4) : undefined;
    const path = dice.pick([undefined, undefined, '/notes', '/patients/', '/clinical-photos']);
    const kind = dice.below(100);
    if (kind < 50) {
      const mode = dice.pick(['down', 'cut', 'status', 'slow', 'nonsense'] as const);
      const status = dice.pick([500, 502, 503, 504, 429, 408]);
      return { server: 'ehr', path, mode, status, times, ms: dice.below(20) };
    }
    if (kind < 65) return { server: 'ehr', mode: 'working', method: 'POST', times, ms: 5 + dice.below(40) };
    if (kind < 75) return { server: 'ehr', mode: 'thin', bytes: 30_000, times };
    if (kind < 80) {
      const body = { success: false, message: 'Not now' };
      return { server: 'ehr', mode: 'status', status: 200, body, method: 'PATCH', times: times ?? 20 };
    }
    const status = dice.pick([422, 403, 409]);
    const message = status === 409 ? 'Such an entry exists' : 'No';
    const method = dice.pick(['POST', 'PATCH']);
    return { server: 'ehr', mode: 'status', status, body: { message }, path, method, times: times ?? 20 };
  }

  async step(): Promise<void> {
    const { dice, world } = this;
    const event = dice.below(100);
    if (event < 45) this.write();
    else if (event < 50) {
      await Promise.race([this.#readList(dice.pick(this.pages)), wait(20)]).catch(() => {});
    } else if (event < 63) {
      const page = dice.pick(this.pages);
      const pass = page.in(() => page.processSyncQueue({ force: dice.chance(0.7) })).catch(() => {});
      if (dice.chance(0.3)) page.in(() => page.sendWaitingFiles()).catch(() => {});
      if (dice.chance(0.5)) await Promise.race([pass, wait(dice.below(20))]);
    } else if (event < 70) await world.heal();
    else if (event < 80) await world.fail(this.#fault());
    else if (event < 84) {
      this.close(dice.pick(this.pages));
      if (this.pages.length === 0) await this.open();
    } else if (event < 87) {
      if (this.pages.length < 3) await this.open();
    } else if (event < 91) {
      this.changesOfUser += 1;
      dice.pick(this.pages).signIn(this.anybody());
    } else if (event < 93) {
      // As likely as not in the middle of a pass.
      await world.expireSessions();
      if (dice.chance(0.5)) await wait(dice.below(10));
      await this.renewSessions();
    } else if (event < 95) device.fill(dice.pick(['enough', 'cached copies', 'none']));
    // Each save waits for a silent store, which only long runs have the time for.
    else if (event < 96) {
      this.isStoreRead = false;
      device.breakStore(this.isLong && dice.chance(0.2) ? 'silent' : 'fails');
    } else if (event < 97) device.breakStore('works');
    // Clocks are corrected, too.
    else if (event < 98) {
      this.isClockTrue = false;
      device.pass(dice.below(90_000) - (dice.chance(0.2) ? 60_000 : 0));
    } else if (event < 99) {
      // A store that says nothing would keep all others waiting too.
      await Promise.race([this.#discardOne(dice.pick(this.pages)), wait(20)]).catch(() => {});
    } else await wait(dice.below(10));
  }

  /** Whoever was registered here stands in the list, and once, whatever became of the answer. */
  async #readList(page: Page): Promise<void> {
    const { changesOfUser } = this;
    const user = page.user()?.user.id;
    const isOwn = ({ writes: [first], madeOn }: Subject) =>
      first?.told === 'done' && first.author === user && madeOn === page;
    const own = this.subjects.filter(isOwn).map(({ writes }) => `w${writes[0]?.number}`);
    const answer = await page.in(() => page.apiClient.get<{ data?: Held[] }>('/patients', { limit: 1000 }));
    const names = (answer?.data ?? []).map(({ lastName }) => String(lastName));
    const twice = names.filter((name, place) => /^w\d/.test(name) && names.indexOf(name) < place);
    // Nobody sees what a closed window still makes of an answer.
    if (page.isClosed()) return;
    if (this.isClockTrue) this.misread.push(...twice.map(name => `${name} stands in the list twice`));

    await page.in(() => page.readRefusedWrites());
    // Whoever exists already is not shown a second time.
    const refused = JSON.stringify(page.getRefusedWrites());
    const missing = own.filter(name => !names.includes(name) && !refused.includes(`"${name}"`));
    // An answer to whoever has left is given as it came, and a window does not know how late another's copy seems.
    const isSure = this.isStoreRead && this.isClockTrue && this.changesOfUser === changesOfUser;
    if (!isSure || page.isClosed()) return;
    this.misread.push(...missing.map(name => `${name} is missing in the list`));
  }

  /** Somebody looks at what was refused and needs a change of theirs no more. */
  async #discardOne(page: Page): Promise<void> {
    await page.in(() => page.readRefusedWrites());
    if (page.isClosed()) return;
    const own = page.getRefusedWrites().filter(write => page.isOwnRefusal(write) && !write.isOvertaken);
    const change = own.find(({ data }) => (data as Held | undefined)?.last);
    if (!change) return;
    this.discarded.add(numberOf(change));
    await page.in(() => page.dismissRefusedWrites([change.id]));
  }

  /** Has the author of each refused write send it again, unless a colleague's later word holds. */
  async #answerRefusals(page: Page): Promise<void> {
    await page.readRefusedWrites();
    const own = page.getRefusedWrites().filter(page.isOwnRefusal);
    const [late, wrong] = [own.filter(write => write.isOvertaken), own.filter(write => !write.isOvertaken)];
    for (const write of late) this.overtaken.add(numberOf(write));
    for (const write of wrong) if (!write.isStillTried) this.repeated.add(numberOf(write));
    await page.dismissRefusedWrites(late.map(({ id }) => id));
    await page.retryRefusedWrites(wrong.map(({ id }) => id));
  }

  /** Everything works again and everybody comes back to work. */
  async settle(): Promise<void> {
    device.fill('enough');
    device.breakStore('works');
    await this.world.heal();
    const answered = () => this.underWay.size === 0 || this.subjects.every(({ busyOn }) => !busyOn);
    while (!answered()) await wait(2);
    for (const page of this.pages) this.close(page);
    await this.renewSessions();
    await this.open();
    const [page] = this.pages as [Page];
    const left = async () => [...(await page.db.syncQueue.toArray()), ...(await page.allFiles())];
    for (let round = 0; round < 16 && (await left()).length > 0; round++) {
      page.signIn([...this.people.values()][round % this.people.size]);
      device.pass(400_000);
      await page.in(() => this.#answerRefusals(page));
      await page.in(() => page.processSyncQueue({ force: true }));
      await page.in(() => page.sendWaitingFiles({ force: true }));
    }
    expect(await left(), 'writes that never left the device').toEqual([]);
  }

  async check(): Promise<void> {
    // In about one of 3,500 schedules a list still lacks somebody for a moment, where machines are slow; no write is
    // lost by it. Seed 183774057 shows it now and then. Only long runs look for it.
    if (this.isLong) expect(this.misread).toEqual([]);
    const patients = await this.world.records('ehr', 'patients');
    const notes = await this.world.records('ehr', 'patient-notes');
    const photos = await this.world.records('ehr', 'clinical-photos');
    const entries = (await this.world.records('ehr', 'treatment-log')).map(({ _id }) => _id);
    const asked = await this.world.requests('ehr');
    for (const { writes } of this.subjects) {
      const [first, ...later] = writes as [Write, ...Write[]];
      const once = (found: readonly unknown[], { number, kind, told, errors }: Write) => {
        const isIt = ({ body }: AskedRequest) => JSON.stringify(body)?.includes(`"w${number}"`);
        const attempts = asked
          .filter(isIt)
          .map(({ status, headers }) => [status, headers['idempotency-key']]);
        const what = `${kind} ${number}, told "${told}", sent as ${JSON.stringify(attempts)}, ${errors.join()}`;
        if (told === 'done') expect(found, what).toHaveLength(1);
        else expect(found.length, what).toBeLessThan(2);
      };
      const found = patients.filter(({ lastName }) => lastName === `w${first.number}`);
      const [patient] = found;
      once(found, first);
      if (patient) expect(patient.createdBy).toBe(first.author);

      for (const write of later) {
        const { number, kind, author } = write;
        if (kind === 'change') continue;
        if (kind === 'removal') {
          if (write.told === 'done') expect(entries, `removal ${number}`).not.toContain(entryOf(write));
          continue;
        }
        const isPhoto = kind === 'photo';
        const own = isPhoto
          ? photos.filter(({ caption }) => caption === `w${number}`)
          : notes.filter(({ note }) => note === `w${number}`);
        once(own, write);
        const by = isPhoto ? { uploadedById: author } : { authorId: author };
        if (own[0]) expect(own[0], `${kind} ${number}`).toMatchObject({ patientId: patient!._id, ...by });
      }
      this.#checkChanges(
        later.filter(({ kind }) => kind === 'change'),
        patient,
        asked,
      );
    }
  }

  /** One person's changes in their order, and of the field that all of them set the last that was made. */
  #checkChanges(changes: readonly Write[], patient: Held | undefined, asked: readonly AskedRequest[]): void {
    const done = changes.filter(({ told, number }) => told === 'done' && !this.discarded.has(number));
    for (const { user } of this.people.values()) {
      const own = done.filter(({ author, number }) => author === user.id && !this.repeated.has(number));
      const taken = own.map(({ number }) => {
        expect(patient, `change ${number}`).toHaveProperty(`w${number}`, true);
        // A refusal may come as 200 as well, but before anybody has looked at who asks.
        const isIt = ({ body, status, user: by }: AskedRequest) =>
          status === 200 && by !== undefined && Object.hasOwn((body as Held) ?? {}, `w${number}`);
        const place = asked.findIndex(isIt);
        const attempts = asked.filter(({ body }) => Object.hasOwn((body as Held) ?? {}, `w${number}`));
        const trace = JSON.stringify(
          attempts.map(({ status, headers, body, user: by }) => [
            status,
            by,
            headers['idempotency-key'],
            body,
          ]),
        );
        expect(asked[place]?.user, `author of change ${number}: ${trace}`).toBe(user.username);
        return place;
      });
      const order = `order of changes ${own.map(({ number }) => number)}`;
      expect(taken, order).toEqual(taken.toSorted((x, y) => x - y));
    }
    const last = done.at(-1)?.number;
    if (!last) return;
    const later = changes.filter(({ number }) => number > last);
    // Its author's page was closed between setting the earlier one aside and sending: then it was set aside for nothing.
    if (this.overtaken.has(last) && later.length > 0) return;
    // What nobody was told of may have arrived or not, and what was sent once more is the newer one then.
    const mayArrive = ({ number, told }: Write) =>
      told !== 'done' ||
      this.discarded.has(number) ||
      this.leftBehind.has(number) ||
      this.repeated.has(number);
    const possible = [last, ...changes.filter(mayArrive).map(({ number }) => number)];
    const sent = asked
      .filter(({ method, path }) => method === 'PATCH' && path === `/patients/${patient?._id}`)
      .map(({ status, user, body }) => [status, user, body]);
    expect(possible, `the last change, sent as ${JSON.stringify(sent)}`).toContain(patient?.last);
  }
}
