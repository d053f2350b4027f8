/*
 * Plays seeded schedules in which nurses' pages load, offer and record doses while faults, queue
 * runs, clock jumps and closed pages cut across them. Work is started without waiting for it, and
 * the attempts, the confirmed slots and the tasks under way are shared by all pages. Afterwards
 * the server is healed, a fresh page empties the queue, and the stored rows are compared with what
 * each nurse was told.
 */
import { expect, test } from 'vitest';
import { device, openPage, type Page } from '#core/offline/testing/device';
import { diceOf } from '#core/offline/testing/dice';
import { type Fault, type Held, openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';
import { SAMPLE_PIN } from '#servers/sample/people';
import {
  administrationOf,
  arrangeDoses,
  EMPTY_ENTRY,
  hindrance,
  type MarDose,
  openDosesOf,
} from './medicationAdministrationRules';

/**
 * Nurses give medicines at one workstation while everything around them goes wrong, in the order that a seed gives.
 * No dose may be offered again once it was recorded, none may stand on the server twice, and none that was confirmed
 * may be missing there. VELTO_DOSE_SEED repeats one schedule, VELTO_DOSE_COUNT tries so many.
 */
const first = Number(process.env.VELTO_DOSE_SEED ?? 1);
const count = Number(process.env.VELTO_DOSE_COUNT ?? 4);

const PATIENT = '5b1f1a52-0000-4000-a000-000000000001';
const wait = (ms: number) => new Promise(done => setTimeout(done, ms));

/**
 * The name goes into the notes of the dose, by which its rows are found at the end. Without `told`
 * the attempt had no outcome yet, and its dose may be stored or not.
 */
interface Attempt {
  name: string;
  slotId?: string;
  told?: 'done' | 'failed';
}

async function openNursesPage(world: TestWorld, user: SignedIn) {
  const page = await openPage(world.settings);
  page.signIn(user);
  return Object.assign(page, await import('./medicationAdministrations'));
}
type NursesPage = Awaited<ReturnType<typeof openNursesPage>>;

function faultOf(dice: ReturnType<typeof diceOf>): Fault {
  const times = dice.chance(0.6) ? 1 + dice.below(4) : undefined;
  const path = dice.pick([undefined, '/administer', '/mar']);
  const mode = dice.pick(['down', 'cut', 'cut', 'status', 'slow', 'nonsense', 'working'] as const);
  const status = dice.pick([500, 502, 503, 504, 422]);
  // What answers in a server's place is a web page; a server's own word of success counts.
  const body = mode === 'nonsense' ? undefined : { message: 'No' };
  return { server: 'ehr', path, mode, status, times, ms: 5 + dice.below(30), body };
}

async function runSchedule(seed: number): Promise<number> {
  const dice = diceOf(seed);
  const world = await openWorld();
  const nurses = [await world.signIn('nurse'), await world.signIn('headnurse')];
  const second = await world.signIn('doctor');
  const { facilityId } = nurses[0]!;
  const minutes = (number: number) => new Date(Date.now() + number * 60_000).toISOString();
  await world.put('ehr', 'patients', [{ _id: PATIENT, firstName: 'Mary', lastName: 'Kila', facilityId }]);
  // Nobody is asked about their amounts or hours, however often they are given.
  const planned = [
    ['paracetamol', '1 g'],
    ['insulin', '4 units'],
    ['multivitamin', '1 tablet'],
    ['saline nebuliser', '3 mL', 'prn', 'inhalation'],
  ].map(([medicationName, dosage, frequency, route = 'oral'], at) => ({
    _id: `5b1f1a52-0000-4000-b000-00000000000${at}`,
    kind: 'medication',
    medicationName,
    frequency: frequency ?? 'custom',
    dosage,
    route,
    status: 'dispensed',
    patientId: PATIENT,
    facilityId,
    ...(!frequency && { doseTimes: [-50, -30, -10, 10].map(minutes) }),
  }));
  // Three orders carry four dose times each, from 50 minutes ago to 10 minutes ahead. The saline
  // has a frequency of its own, so it gets no times.
  await world.put('ehr', 'orders', planned);

  const attempts: Attempt[] = [];
  const recorded = new Set<string>();
  let pages: NursesPage[] = [await openNursesPage(world, nurses[0]!)];
  const underWay = new Set<Promise<unknown>>();
  const held = () => world.records<Held>('ehr', 'medication-administrations');

  // Tries one dose until it is confirmed or the tries run out. All tries share one name, so a
  // repeat that was stored beside the first shows up as two rows.
  const press = async (page: NursesPage, dose: MarDose) => {
    const attempt: Attempt = { name: `w${attempts.length}`, slotId: dose.slotId };
    attempts.push(attempt);
    const entry = {
      ...EMPTY_ENTRY,
      notes: attempt.name,
      confirmed: 'asked',
      ...(dose.row.requiresCoSign && { coSignedById: second.user.id, coSignerPin: SAMPLE_PIN }),
    };
    for (let again = 0; again < 1 + dice.below(3) && attempt.told !== 'done'; again++) {
      const body = administrationOf(dose, entry, new Date(Date.now()));
      await page.recordDose(dose, body, again > 0).then(
        () => {
          attempt.told = 'done';
          if (dose.slotId) recorded.add(dose.slotId);
        },
        () => {
          // A failure says nothing certain about the server: the row may be there although its
          // answer was lost.
          attempt.told = 'failed';
        },
      );
    }
  };

  /** Looks at the patient, and gives one of the doses that are offered. */
  const give = async (page: NursesPage) => {
    // Has to be read before the medicines are loaded. A dose that another page records during the
    // load would otherwise count as known, though this list could not have left it out.
    const known = new Set([...recorded, ...(await held()).map(({ slotId }) => slotId)]);
    const medicines = await page.loadPatientMedicines(PATIENT);
    const sources = { ...medicines.sources, noted: page.getNotedDoses() };
    const doses = arrangeDoses(medicines.orders, sources, PATIENT, Date.now());
    const offered = openDosesOf(doses).filter(dose => !dose.record && !hindrance(dose, true));
    // Doses without a slot are passed over, since nothing marks them as the same dose.
    const twice = offered.flatMap(({ slotId }) => (slotId && known.has(slotId) ? slotId : []));
    expect(twice, 'offered though it was recorded').toEqual([]);
    if (offered.length > 0) await press(page, dice.pick(offered));
  };

  // Starts work without waiting and hands back a check to call later. Faults make work fail as a
  // matter of course, so other errors are dropped and a failed expectation is kept for the check
  // to throw.
  const start = (page: NursesPage, work: () => Promise<unknown>) => {
    let problem: unknown;
    const task = page
      .in(work)
      .catch(error => {
        if ((error as Error).name === 'AssertionError') problem = error;
      })
      .finally(() => underWay.delete(task));
    underWay.add(task);
    return () => {
      if (problem) throw problem;
    };
  };

  const checks: (() => void)[] = [];
  // The limit is drawn anew before each step: 40 steps are certain, and from then on a low draw
  // ends the schedule.
  for (let step = 0; step < 40 + dice.below(40); step++) {
    // About half of the events give a dose. With three pages open, 88 to 91 fall through to the
    // next branch and close one instead of opening a fourth.
    const event = dice.below(100);
    const page = dice.pick(pages);
    if (event < 50) checks.push(start(page, () => give(page)));
    else if (event < 62) start(page, () => page.processSyncQueue({ force: true }));
    else if (event < 74) await world.fail(faultOf(dice));
    else if (event < 84) await world.heal();
    else if (event < 88) device.pass(dice.below(200_000));
    else if (event < 92 && pages.length < 3) pages.push(await openNursesPage(world, dice.pick(nurses)));
    else if (event < 95) {
      page.close();
      pages = pages.filter(each => each !== page);
      // The next step picks from this list, so it must not stay empty.
      if (pages.length === 0) pages = [await openNursesPage(world, dice.pick(nurses))];
    } else await wait(dice.below(15));
    if (dice.chance(0.5)) await wait(dice.below(12));
  }
  await world.heal();
  // Work on a closed page may not settle, so the wait has a limit. The checks come after it
  // because a problem is known only once its task has failed.
  await Promise.race([Promise.allSettled([...underWay]), wait(1_500)]);
  for (const check of checks) check();

  for (const page of pages) page.close();
  const last: Page = await openPage(world.settings);
  // The nurses take turns, because each round retries only the refused writes that belong to
  // whoever is signed in.
  for (let round = 0; round < 12 && (await last.db.syncQueue.count()) > 0; round++) {
    last.signIn(nurses[round % 2]);
    device.pass(400_000);
    await last.readRefusedWrites();
    const own = last.getRefusedWrites().filter(last.isOwnRefusal);
    await last.in(() => last.retryRefusedWrites(own.map(({ id }) => id)));
    await last.in(() => last.processSyncQueue({ force: true }));
  }
  const rows = await held();
  const stored = JSON.stringify([await last.db.syncQueue.toArray(), { ...localStorage }, rows]);
  // With its quotes the PIN matches a whole value, and not the same characters inside a longer
  // one.
  expect(stored, 'the PIN').not.toContain(`"${SAMPLE_PIN}"`);
  const slots = rows.flatMap(({ slotId }) => slotId ?? []);
  expect(slots, 'a dose that stands there twice').toHaveLength(new Set(slots).size);
  // The leading letter keeps names apart: notes that end in "w11" do not end in "w1".
  for (const { name, told } of attempts) {
    // What was given in a break of the line says so before its notes.
    const own = rows.filter(({ notes }) => String(notes).endsWith(name)).length;
    // Confirmed means exactly one row. Any other attempt may have left one or none, but not two.
    if (told === 'done') expect(own, `${name}, which was confirmed`).toBe(1);
    else expect(own, name).toBeLessThan(2);
  }
  last.close();
  await device.clear();
  await world.close();
  return attempts.length;
}

// Four schedules get 60 + 4 × 20 = 140 seconds.
test('no dose is offered twice, recorded twice or lost', { timeout: 60_000 + count * 20_000 }, async () => {
  let doses = 0;
  for (let seed = first; seed < first + count; seed++) {
    try {
      doses += await runSchedule(seed);
    } catch (error) {
      console.error(`Repeat with VELTO_DOSE_SEED=${seed} VELTO_DOSE_COUNT=1`);
      throw error;
    }
  }
  // Guards against schedules that pass because hardly a dose was tried: four of them need at least
  // five attempts together.
  expect(doses).toBeGreaterThan(count);
});
