/*
 * Lets nurses, a head nurse and an admin offer, take, give, swap and drop the shifts of one ward,
 * and then tests whether the roster still agrees with itself. The morning publishes twelve open
 * shifts over four days. Most acts choose from a fresh list, pause, and press with what they
 * chose, so that two people can act on the same shift. The promises set the stored shifts against
 * offers, leaves, covers and swaps, against what people were told, and against what the roster
 * service shows them. Going back to draft and publishing again changes what those lists should
 * show, which is why some promises first ask whether the roster is live.
 */
import { nurseWardAssignmentService } from '#areas/nursing/services/nurseWardAssignmentService';
import type { ShiftType } from '#areas/nursing/services/shifts';
import { rosterService } from '#areas/staff/services/rosterService';
import { addDays, today } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { getCurrentUser } from '#core/session/sessionStore';
import type { DayPart, Evening, Person } from '../dayPart';

const WARD = '5b1f1a52-0000-4000-8000-000000000000';
const BEDS = ['roster bed 1', 'roster bed 2', 'roster bed 3'];
/** Fewer than two people want: they have to meet at the same shift. */
const DAYS = 4;

/** A long day and a night overlap each other, and three shifts of the ward's own clock. */
const SHIFTS = [
  { code: 'AM', label: 'Morning', from: 6, hours: 8 },
  { code: 'D12', label: 'Long day', from: 7, hours: 12 },
  { code: 'N', label: 'Night', from: 22, hours: 8 },
];
const HOUR = 3_600_000;

/**
 * The nurse is named by the id of the staff record, not by the id of the account. The start and
 * end are full times in UTC, while the date is the local day on which the shift begins.
 */
interface Place {
  _id: string;
  shiftDate: string;
  shiftStart: string;
  shiftEnd: string;
  status: string;
  rosterPeriodId: string;
  assignedNurseId?: string | null;
  overrideReason?: string | null;
}
interface Offer {
  _id: string;
  slotId: string;
  status: string;
}
/**
 * Both dates belong to the leave, so one sick day has the same start and end. The reason holds the
 * mark of the press.
 */
interface Leave {
  staffId: string;
  startDate: string;
  endDate: string;
  reason?: string;
}
/**
 * A cover without an end time is still running. Its shift type follows the ward's own clock and
 * not the codes of the roster.
 */
interface Cover {
  nurseId: string;
  wardId: string;
  shiftDate: string;
  shiftType: string;
  bedIds: string[];
  endedAt?: string;
}

/**
 * A function and not a constant, so that today is read at each call. The seeded shifts lie two to
 * five days ahead, well within the fourteen days.
 */
const range = () => ({ from: today(), to: addDays(today(), 14) });

/**
 * The offer is not read again after the pause, so somebody else may have taken the shift by then.
 * The facts keep the offer id, by which a promise finds out whether two people were told that they
 * have it.
 */
async function takeOpenShift({ pick, press, think, user }: Person) {
  const offer = pick(await rosterService.getMyOpenShifts());
  if (!offer) return;
  await think();
  await press('take shift', () => rosterService.acceptOpenShift(offer.offerId), {
    offer: offer.offerId,
    by: user.user.id,
  });
}

/**
 * Reports one whole day, that of a shift the person holds. The mark goes in as the reason and is
 * looked for in the leave requests later.
 */
async function callInSick({ pick, press, think }: Person) {
  const shift = pick(await rosterService.getMyRoster(range()));
  if (!shift) return;
  await think();
  const { shiftDate } = shift;
  await press(
    'sick',
    reason =>
      rosterService.reportOwnUnavailability({
        type: 'sick',
        startDate: shiftDate,
        endDate: shiftDate,
        wholeDay: true,
        reason,
      }),
    { shiftDate },
  );
}

/** Against a rule too, with a reason, as on a bad day. */
async function giveShift({ pick, press, think }: Person) {
  // Slots are not filtered, so one that already has a nurse can be picked and given to another.
  // The slot as read here goes along with the press, and its nurse is kept in the facts.
  const slot = pick(await rosterService.getSlots({ unitId: WARD, ...range() }));
  if (!slot) return;
  const candidate = pick(await rosterService.getCandidates(slot._id));
  if (!candidate) return;
  await think();
  await press(
    'give shift',
    reason =>
      rosterService.assignSlot(slot._id, { nurseId: candidate.nurseId, override: true, reason }, slot),
    { slot: slot._id, to: candidate.nurseId, from: slot.assignedNurseId },
  );
}

/**
 * The person offers one of their own shifts to the colleague with the given name. Nothing is asked
 * if they hold no shift.
 */
async function askForSwap({ pick, press, think, colleague, dice }: Person, name: string) {
  const shift = pick(await rosterService.getMyRoster(range()));
  if (!shift) return;
  const counterpartyId = colleague(name).id;
  const slots = await rosterService.getSlots({ unitId: WARD, ...range() });
  // Empty shifts and the asker's own are left out. If nothing remains, or the dice say no, the
  // request only gives a shift away and wants none back.
  const wanted = pick(
    slots.filter(each => each.assignedNurseId && each.assignedNurseId !== shift.assignedNurseId),
  );
  await think();
  await press('ask for a swap', reason =>
    rosterService.proposeSwap({
      requesterSlotId: shift._id,
      counterpartyId,
      // Often one shift for another.
      ...(wanted && dice.chance(0.6) && { counterpartySlotId: wanted._id }),
      reason,
    }),
  );
}

/**
 * Agrees to one request that still waits for this person's answer. There is no pause here, and
 * without a waiting request nothing is pressed.
 */
async function answerSwap({ pick, press }: Person) {
  const asked = pick(
    (await rosterService.getMySwaps()).filter(({ status }) => status === 'pending_counterparty'),
  );
  if (asked) await press('agree', () => rosterService.answerSwap(asked._id, { agree: true }));
}

/** Shifts with somebody, by their person. */
function heldBy(places: readonly Place[]): Map<string, Place[]> {
  const held = new Map<string, Place[]>();
  // A cancelled shift is nobody's, even if it still names a nurse. Somebody without a shift has no
  // entry at all, so callers need a fallback.
  for (const place of places)
    if (place.assignedNurseId && place.status !== 'cancelled')
      held.set(place.assignedNurseId, [...(held.get(place.assignedNurseId) ?? []), place]);
  return held;
}

/**
 * Makes lists from different sources comparable as text: rows b and a give "a, b", whatever order
 * they came in. The sort works on the new list from map and leaves the caller's rows as they are.
 */
const idsOf = (rows: readonly { _id: string }[]) =>
  rows
    .map(({ _id }) => _id)
    .sort()
    .join(', ');

/** Until it is published, a roster is for those who plan it. */
const isLive = async ({ records }: Evening) =>
  (await records<{ status: string }>('roster-periods'))[0]?.status === 'published';

/** What somebody's own page and the server say of the same shifts. */
const ownShifts = (name: string) => ({
  on: name,
  // Runs in the session of the named person, because the roster service and the session store
  // answer for whoever is signed in there.
  async broken(evening: Evening) {
    const [places, staff, mine] = await Promise.all([
      evening.records<Place>('roster-shifts'),
      evening.records('staff'),
      rosterService.getMyRoster(range()),
    ]);
    // Two ids are at work: the session knows the account, while shifts name the staff record. The
    // staff record has to exist, since its id is read without a test once the roster is live.
    const me = staff.find(({ userId }) => userId === getCurrentUser()?.id);
    // While the roster is a draft, the person's own page has to be empty, even if shifts are
    // already theirs.
    const held = (await isLive(evening)) ? (heldBy(places).get(me!._id) ?? []) : [];
    return idsOf(held) === idsOf(mine) ? [] : [`${name} reads ${idsOf(mine)}, and has ${idsOf(held)}`];
  },
});

export default {
  morning: ({ facilityId }) => ({
    'roster-periods': [
      {
        _id: 'period',
        unitId: WARD,
        unitType: 'ward',
        startDate: today(),
        endDate: addDays(today(), 14),
        status: 'published',
        facilityId,
      },
    ],
    'roster-shifts': Array.from({ length: DAYS * SHIFTS.length }, (_, at) => {
      // Counts through the shifts of a day before going to the next day. Number 4 is the second
      // shift, the long day, and lies 4 / 3 rounded down plus 2, so three days from today.
      const { code, label, from, hours } = SHIFTS[at % SHIFTS.length]!;
      // Two digits keep the ids equally long, which holds up to 99 shifts.
      const _id = `5b1f1a52-0000-4000-a000-0000000000${twoDigits(at)}`;
      const shiftDate = addDays(today(), Math.floor(at / SHIFTS.length) + 2);
      // A time without a zone is read as local time, so the morning begins at six on the clock of
      // the machine. The end is counted in hours from there, which takes the night from 22:00 to
      // 06:00 on the next day.
      const start = new Date(`${shiftDate}T${twoDigits(from)}:00`).getTime();
      return {
        _id,
        id: _id,
        rosterPeriodId: 'period',
        unitId: WARD,
        unitType: 'ward',
        shiftDate,
        facilityId,
        shiftStart: new Date(start).toISOString(),
        shiftEnd: new Date(start + hours * HOUR).toISOString(),
        shiftDefinitionId: code,
        shiftDefinition: { code, label, isNight: code === 'N' },
        roleRequired: 'Nurse',
        status: 'open',
        assignedNurseId: null,
      };
    }),
  }),

  acts: {
    'offers an open shift': {
      by: 'headnurse',
      often: 2,
      // The list of uncovered shifts is asked for fourteen days, as long as the roster runs. The
      // offer itself carries no mark; promises find it by its shift.
      async act({ pick, press }) {
        const gap = pick(await rosterService.getUncovered({ withinDays: 14 }));
        if (gap) await press('offer shift', () => rosterService.offerShift(gap.slotId, {}));
      },
    },
    'takes an open shift': { by: 'nurse', often: 2, act: takeOpenShift },
    'takes an open shift too': { by: 'headnurse', act: takeOpenShift },
    'gives somebody a shift': { by: 'headnurse', act: giveShift },
    'gives somebody a shift at the same time': { by: 'admin', act: giveShift },
    'takes somebody off a shift': {
      by: 'headnurse',
      // Only a shift that has somebody can be picked. The slot goes along as it was before the
      // pause, when another nurse may have held it.
      async act({ pick, press, think }) {
        const slots = await rosterService.getSlots({ unitId: WARD, ...range() });
        const slot = pick(slots.filter(({ assignedNurseId }) => assignedNurseId));
        if (!slot) return;
        await think();
        await press('take off', reason => rosterService.vacateSlot(slot._id, { reason }, slot), {
          slot: slot._id,
          from: slot.assignedNurseId,
        });
      },
    },
    'gives out beds': {
      by: 'headnurse',
      async act({ pick, press }) {
        const slots = await rosterService.getSlots({ unitId: WARD, ...range() });
        const slot = pick(slots.filter(({ assignedNurseId }) => assignedNurseId));
        const bed = pick(BEDS);
        if (!slot || !bed) return;
        // Both the morning and the long day count as morning here. A long day runs from 7 to 19
        // and so goes on after the morning, and a promise below looks for the same bed in the
        // afternoon covers.
        const shiftType = (slot.shiftDefinition.code === 'N' ? 'night' : 'morning') as ShiftType;
        const { assignedNurseId: nurseId, shiftDate } = slot;
        await press('give a bed', () =>
          nurseWardAssignmentService.assign({ nurseId, wardId: WARD, shiftDate, shiftType, bedIds: [bed] }),
        );
      },
    },
    'works on a published roster again': {
      by: 'admin',
      // Between the two presses the roster is a draft for everybody else. If the second one fails
      // it stays a draft, and the promises have to allow for that. Gaps are allowed, since shifts
      // may well be open at that time.
      async act({ press, think }) {
        await press('back to draft', reason =>
          rosterService.changeStatus('period', { status: 'draft', reason }),
        );
        await think();
        await press('publish', () => rosterService.publish('period', { allowGaps: true }));
      },
    },
    'calls in sick': { by: 'nurse', act: callInSick },
    'asks a colleague to take a shift': { by: 'nurse', act: person => askForSwap(person, 'headnurse') },
    'asks a nurse to take a shift': { by: 'headnurse', act: person => askForSwap(person, 'nurse') },
    'answers a colleague': { by: 'nurse', act: answerSwap },
    'answers a colleague and decides': {
      by: 'headnurse',
      // Answers a request of their own first and then approves one that both sides have agreed to.
      // The two are independent: without a request to answer, the approval is still tried.
      async act(person) {
        const { pick, press, think } = person;
        await answerSwap(person);
        const agreed = pick(await rosterService.getSwapsPendingApproval());
        if (!agreed) return;
        await think();
        await press('approve', notes =>
          rosterService.decideSwap(agreed._id, { approve: true, override: true, notes }),
        );
      },
    },
  },

  promises: {
    'nobody has two shifts at once': {
      async broken({ records }) {
        const held = heldBy(await records<Place>('roster-shifts'));
        // Two shifts overlap if each starts before the other ends. Morning 6 to 14 and long day 7
        // to 19 do, while a shift that starts just when another ends does not. Comparing the ids
        // leaves out a shift paired with itself and reports each pair once. Times in this one
        // format sort correctly as text.
        return [...held].flatMap(([person, places]) =>
          places.flatMap(one =>
            places
              .filter(
                other =>
                  one._id < other._id && one.shiftStart < other.shiftEnd && other.shiftStart < one.shiftEnd,
              )
              .map(other => `${person} has ${one._id} and ${other._id}`),
          ),
        );
      },
    },
    'a shift of a live roster has somebody, or is seen to have nobody': {
      on: 'headnurse',
      // Says nothing about a draft, whose gaps need not be shown.
      async broken(evening) {
        if (!(await isLive(evening))) return [];
        const [places, gaps] = await Promise.all([
          evening.records<Place>('roster-shifts'),
          rosterService.getUncovered({ withinDays: 28 }),
        ]);
        // Cancelled shifts need nobody, so they are not expected in the list. The list is asked
        // for 28 days, longer than the roster runs, so that no shift is missing merely because of
        // its date.
        const open = idsOf(places.filter(each => !each.assignedNurseId && each.status !== 'cancelled'));
        // Gaps name their shift in another field, so they are reshaped for the comparison.
        const shown = idsOf(gaps.map(({ slotId }) => ({ _id: slotId })));
        return open === shown ? [] : [`Open are ${open}; the list shows ${shown}`];
      },
    },
    'a nurse reads her own shifts': ownShifts('nurse'),
    'a head nurse reads her own shifts': ownShifts('headnurse'),
    'beds keep their nurse to the end of a long day': {
      async broken({ records }) {
        const [places, covers] = await Promise.all([
          records<Place>('roster-shifts'),
          records<Cover>('nurse-ward-assignments'),
        ]);
        // Beds of the running covers of this ward for one day and shift type. Without a nurse, the
        // covers of everybody count.
        const bedsOf = (shiftDate: string, shiftType: string, nurseId?: string) =>
          covers
            .filter(each => each.wardId === WARD && !each.endedAt && (!nurseId || each.nurseId === nurseId))
            .filter(each => each.shiftDate === shiftDate && each.shiftType === shiftType)
            .flatMap(({ bedIds }) => bedIds);
        return places
          .filter(
            each =>
              each.assignedNurseId && Date.parse(each.shiftEnd) - Date.parse(each.shiftStart) > 8 * HOUR,
          )
          .flatMap(({ _id, shiftDate, assignedNurseId }) => {
            // Anybody may have the bed in the afternoon, but only the morning beds of the nurse on
            // the long shift are looked at. If she has bed 2 in the morning and no afternoon cover
            // names it, bed 2 is reported. Shifts of exactly eight hours are not long.
            const later = bedsOf(shiftDate, 'afternoon');
            return bedsOf(shiftDate, 'morning', assignedNurseId!)
              .filter(bed => !later.includes(bed))
              .map(bed => `${bed} has nobody after the morning of ${_id}`);
          });
      },
    },
    'an open shift goes to one person, and is offered to nobody after that': {
      async broken({ records, deeds }) {
        const [offers, places] = await Promise.all([
          records<Offer>('roster-offers'),
          records<Place>('roster-shifts'),
        ]);
        // Only a taker who was told that it worked counts, as the others know that they do not
        // have the shift.
        const told = deeds('take shift').filter(deed => deed.told === 'done');
        const holder = new Map(places.map(place => [place._id, place.assignedNurseId]));
        return offers.flatMap(({ _id, slotId, status }) => {
          // A set, so that one person who was told twice is not taken for two.
          const people = new Set(told.filter(({ facts }) => facts.offer === _id).map(({ by }) => by));
          return [
            ...(people.size > 1
              ? [`${[...people].join(' and ')} were both told that ${slotId} is theirs`]
              : []),
            ...(status === 'open' && holder.get(slotId) ? [`${slotId} is taken and still offered`] : []),
          ];
        });
      },
    },
    'whoever called in sick has done so once, and has a shift on that day only against the rule': {
      async broken({ records, deeds, once }) {
        const [leaves, places] = await Promise.all([
          records<Leave>('leave-requests'),
          records<Place>('roster-shifts'),
        ]);
        // Dates compare as text, and both ends of the leave count. A shift with an override reason
        // is let through, since somebody gave it against the rule on purpose.
        const kept = places.filter(({ assignedNurseId, shiftDate, overrideReason }) =>
          leaves.some(
            leave =>
              !overrideReason &&
              leave.staffId === assignedNurseId &&
              leave.startDate <= shiftDate &&
              leave.endDate >= shiftDate,
          ),
        );
        return [
          ...once(
            deeds('sick'),
            leaves.map(({ reason }) => reason),
          ),
          ...kept.map(({ _id, assignedNurseId }) => `${assignedNurseId} is away and still has ${_id}`),
        ];
      },
    },
    'a request to swap is there once': {
      // The mark is the reason of the request, so a request that was sent again and stored twice
      // shows up as a repeat.
      async broken({ records, deeds, once }) {
        const swaps = await records<{ reason?: string }>('roster-swaps');
        return once(
          deeds('ask for a swap'),
          swaps.map(({ reason }) => reason),
        );
      },
    },
  },
} satisfies DayPart;
