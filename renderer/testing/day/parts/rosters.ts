import { rosterService } from '#areas/staff/services/rosterService';
import { addDays, today } from '#core/kit/dates';
import type { DayPart, Person } from '../dayPart';

const WARD = '5b1f1a52-0000-4000-8000-000000000000';
/** Fewer than two people want: they have to meet at the same shift. */
const DAYS = 5;

interface Place {
  _id: string;
  shiftDate: string;
  shiftStart: string;
  shiftEnd: string;
  status: string;
  assignedNurseId?: string | null;
}
interface Offer {
  _id: string;
  slotId: string;
  status: string;
}
interface Leave {
  staffId: string;
  startDate: string;
  endDate: string;
  reason?: string;
}

const range = () => ({ from: today(), to: addDays(today(), 14) });

async function takeOpenShift({ pick, press, think, user }: Person) {
  const offer = pick(await rosterService.getMyOpenShifts());
  if (!offer) return;
  await think();
  await press('take shift', () => rosterService.acceptOpenShift(offer.offerId), {
    offer: offer.offerId,
    by: user.user.id,
  });
}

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
    'roster-shifts': Array.from({ length: DAYS }, (_, at) => {
      const _id = `5b1f1a52-0000-4000-a000-00000000000${at}`;
      const shiftDate = addDays(today(), at + 2);
      return {
        ...{ _id, id: _id, rosterPeriodId: 'period', unitId: WARD, unitType: 'ward', shiftDate, facilityId },
        shiftStart: new Date(`${shiftDate}T06:00`).toISOString(),
        shiftEnd: new Date(`${shiftDate}T14:00`).toISOString(),
        shiftDefinitionId: 'morning',
        shiftDefinition: { code: 'AM', label: 'Morning', isNight: false },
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
      async act({ pick, press }) {
        const gap = pick(await rosterService.getUncovered({ withinDays: 14 }));
        if (gap) await press('offer shift', () => rosterService.offerShift(gap.slotId, {}));
      },
    },
    'takes an open shift': { by: 'nurse', often: 2, act: takeOpenShift },
    'takes an open shift too': { by: 'headnurse', act: takeOpenShift },
    'calls in sick': { by: 'nurse', act: callInSick },
    'asks a colleague to take a shift': {
      by: 'nurse',
      async act({ pick, press, think, colleague }) {
        const shift = pick(await rosterService.getMyRoster(range()));
        if (!shift) return;
        await think();
        await press('ask for a swap', reason =>
          rosterService.proposeSwap({
            requesterSlotId: shift._id,
            counterpartyId: colleague('headnurse').id,
            reason,
          }),
        );
      },
    },
    'answers a colleague and decides': {
      by: 'headnurse',
      async act({ pick, press, think }) {
        const asked = pick(
          (await rosterService.getMySwaps()).filter(({ status }) => status === 'pending_counterparty'),
        );
        if (asked) await press('agree', () => rosterService.answerSwap(asked._id, { agree: true }));
        const agreed = pick(await rosterService.getSwapsPendingApproval());
        if (!agreed) return;
        await think();
        await press('approve', () => rosterService.decideSwap(agreed._id, { approve: true }));
      },
    },
  },

  promises: {
    'an open shift goes to one person, and is offered to nobody after that': {
      async broken({ records, deeds }) {
        const [offers, places] = await Promise.all([
          records<Offer>('roster-offers'),
          records<Place>('roster-shifts'),
        ]);
        const told = deeds('take shift').filter(deed => deed.told === 'done');
        const holder = new Map(places.map(place => [place._id, place.assignedNurseId]));
        return offers.flatMap(({ _id, slotId, status }) => {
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
    'whoever called in sick has done so once, and has no shift on that day': {
      async broken({ records, deeds, once }) {
        const [leaves, places] = await Promise.all([
          records<Leave>('leave-requests'),
          records<Place>('roster-shifts'),
        ]);
        const kept = places.filter(({ assignedNurseId, shiftDate }) =>
          leaves.some(
            leave =>
              leave.staffId === assignedNurseId && leave.startDate <= shiftDate && leave.endDate >= shiftDate,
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
