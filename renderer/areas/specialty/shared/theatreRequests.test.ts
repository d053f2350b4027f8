/*
 * Runs the booking of operations against a test world of servers, to show that a waitlist entry
 * ends with no more than one planned theatre request. Two fixed cases cover a race and a
 * postponement; the last test mixes seeded random acts of two people with failing requests. The
 * tests share one world and one department, and a helper gives each run a new patient with one
 * entry, through which both people act.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { departmentWorkspaceService as clinic } from '#areas/departments/services/departmentWorkspaceService';
import { operatingTheatresService as theatre } from '#areas/theatre/services/operatingTheatresService';
import type { Fields } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { bookAndLink, linkOrWithdraw, WITHDRAWALS, withdrawFor } from './theatreRequests';

let world: TestWorld;
let facilityId = '';
let department = '';

beforeAll(async () => {
  ({ world, facilityId } = await startWork('department'));
  const rows = await world.records<Fields>('ehr', 'departments');
  department = String(
    rows.find(each => each.facilityId === facilityId && each.specialtyModule === 'surgery')?._id,
  );
});
afterAll(() => world.close());

const PROCEDURE = 'Hernia repair · Left';
/**
 * Shared by the tests and raised with each booking, so that no two requests ask for the same
 * start.
 */
let day = 0;

/** Somebody new who waits for an operation, as one of two people sees and changes it. */
async function listed() {
  // A new patient each time keeps the runs apart in the shared world, since planned bookings are
  // counted by patient.
  const [patient] = await world.put('ehr', 'patients', [
    {
      firstName: 'Moses',
      lastName: 'Hiri',
      fullName: 'Moses Hiri',
      dateOfBirth: '1978-08-03',
      gender: 'male',
      facilityId,
      currentFacilityIds: [facilityId],
      isActive: true,
      isDeceased: false,
    },
  ]);
  const patientId = String(patient!._id);
  const { _id: enrolment } = await clinic.enrol(department, { patientId, sourceType: 'walk_in' });
  const at = [department, enrolment] as const;
  const catalogue = (await clinic.surgeryCatalogue(department)).procedures as Fields[];
  // The entry below names a side, so the procedure has to be one that has sides.
  const procedure = catalogue.find(({ hasSides }) => hasSides)!.code;
  const { _id: id } = await clinic.addToSurgeryWaitlist(...at, { procedure, side: 'left', urgency: 'soon' });
  const entryId = String(id);
  const update = (body: object) => clinic.updateSurgeryWaitlist(...at, entryId, body);
  const book = async () => {
    day += 1;
    const scheduledStart = new Date(Date.now() + day * 86_400_000).toISOString();
    const { booking } = await theatre.requestBooking({
      patientId,
      procedureNameSnapshot: PROCEDURE,
      scheduledStart,
      durationMinutes: 60,
    });
    return booking._id;
  };
  return {
    entryId,
    update,
    book,
    // A snapshot of the entry, which goes stale as soon as somebody else changes it. An entry
    // without a booking gives an empty text, so callers can test the identifier for truth.
    seen: async () => {
      const { entries } = await clinic.surgeryPatientWaitlist(...at);
      const { theatreBookingId, status } = (entries as Fields[])[0]!;
      return { _id: entryId, theatreBookingId: String(theatreBookingId ?? ''), status: String(status) };
    },
    // Read from the stored records rather than through the entry, so a booking that the entry no
    // longer points to is found as well. Postponed ones count, too.
    planned: async () =>
      (await world.records<Fields>('ehr', 'theatre-bookings')).filter(
        each => each.patientId === patientId && each.status !== 'cancelled',
      ),
  };
}

const link = (of: Awaited<ReturnType<typeof listed>>) =>
  linkOrWithdraw((_, theatreBookingId) => of.update({ theatreBookingId }));

test('two people who ask for the same operation at once leave one request', async () => {
  const of = await listed();
  const mine = async () => {
    const own = await of.book();
    // The colleague's booking is linked after one's own is made but before it can be linked, which
    // is the moment at which two requests could remain.
    await of.update({ theatreBookingId: await of.book() });
    return own;
  };
  await expect(bookAndLink(await of.seen(), { by: 'me' }, mine, link(of))).rejects.toThrow('already');
  // One's own booking must be cancelled by the failed attempt; otherwise two would be found here.
  expect(await of.planned()).toHaveLength(1);
});

test('whoever asks anew after a postponement is not operated on twice', async () => {
  const of = await listed();
  await bookAndLink(await of.seen(), {}, of.book, link(of));
  const [old] = await of.planned();
  await world.put('ehr', 'theatre-bookings', [{ ...old, status: 'postponed' }]);
  await bookAndLink(await of.seen(), {}, of.book, link(of));
  // The list must match in length, so the postponed booking has to be cancelled, not merely
  // replaced in the entry.
  expect(await of.planned()).toMatchObject([{ status: 'requested' }]);
});

/** The same numbers each time. */
const dice = (seed: number) => () => {
  // The product stays below 2^53 and is therefore exact. A seed of 7919 becomes 382258049, which
  // gives a first roll of about 0.178.
  seed = (seed * 48_271) % 2_147_483_647;
  return seed / 2_147_483_647;
};

test.each([1, 2, 3, 4, 5, 6])(
  'whatever two people and a bad line do, one operation is planned once (%i)',
  async seed => {
    // The sequence depends on the seed alone, so the rolls of a failing run can be repeated by its
    // number.
    const roll = dice(seed * 7_919);
    const of = await listed();
    let known = await of.seen();
    const colleague = async () => {
      const now = await of.seen();
      // With a booking linked, the colleague postpones it in about six of ten cases and otherwise
      // does nothing; without one, they book and link their own.
      if (now.theatreBookingId && roll() < 0.6) {
        const booking = (await of.planned()).find(({ _id }) => _id === now.theatreBookingId);
        if (booking) await world.put('ehr', 'theatre-bookings', [{ ...booking, status: 'postponed' }]);
      } else if (!now.theatreBookingId) {
        const theatreBookingId = await of.book();
        // If the link fails, the colleague takes back the booking just made, as nothing else would
        // point to it.
        await of
          .update({ theatreBookingId })
          .catch(() => theatre.cancelBooking(theatreBookingId, WITHDRAWALS.withdrawn));
      }
    };
    const ask = () =>
      bookAndLink(
        known,
        { wish: Math.floor(roll() * 2) },
        async () => {
          const own = await of.book();
          // Lets the colleague step in between booking and linking, the same gap as in the first
          // test, now at random.
          if (roll() < 0.3) await colleague();
          return own;
        },
        link(of),
      );
    const withdraw = async () => {
      // The booking goes first: if clearing the link then fails, the entry points to a cancelled
      // booking, which counts as free for a new request.
      await withdrawFor(of.entryId, known.theatreBookingId, WITHDRAWALS.withdrawn);
      await of.update({ clearTheatreBooking: true });
    };
    const isFree = async () =>
      !known.theatreBookingId ||
      ['postponed', 'cancelled'].includes((await theatre.getBookingById(known.theatreBookingId)).status);
    for (let act = 0; act < 10; act += 1) {
      // Read before the colleague can act, so what is known may be out of date by the time it is
      // used.
      known = await of.seen();
      // In about three of ten acts one change to the waitlist is set to fail, either cut off or
      // answered with status 500.
      if (roll() < 0.3)
        await world.fail({
          server: 'ehr',
          path: '/surgery',
          method: 'PATCH',
          times: 1,
          ...(roll() < 0.5 ? { mode: 'cut' } : { mode: 'status', status: 500 }),
        });
      // One roll chooses the act: below 0.2 the colleague, below 0.7 a request if the entry is
      // free, else a withdrawal if a booking is known. Errors are swallowed because the bookings
      // left at the end are what is tested.
      const next = roll();
      if (next < 0.2) await colleague().catch(() => {});
      else if (next < 0.7) (await isFree()) && (await ask().catch(() => {}));
      else if (known.theatreBookingId) await withdraw().catch(() => {});
      // A failure that no request has used up must not reach the next act or the final steps.
      await world.heal();
    }
    // What is half done is finished or taken back by whoever began it.
    known = await of.seen();
    await withdrawFor(of.entryId, known.theatreBookingId, WITHDRAWALS.withdrawn);
    await of.update({ status: 'removed', removedReason: 'Went elsewhere' });
    // A request left over from one of the ten acts, even a postponed one, would show here.
    expect(await of.planned()).toEqual([]);
  },
);
