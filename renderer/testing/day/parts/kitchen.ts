/*
 * Nurses change diets, caterers approve counts and send trolleys, and a head nurse signs for what
 * arrives. The acts read the wards or the meals of today, pause, and then write what they saw, so
 * several people can act on the same meal. Two ways of checking follow from this. A stored diet
 * leads back to its deed through the mark in its note, while counts and trolleys are compared by
 * meal and ward with what people were told about their press.
 */
import { cateringService, type DietBody } from '#areas/catering/services/cateringService';
import { settledMeals, unsentDiets } from '#areas/catering/services/unsentDiets';
import type { Act, DayPart, Deed, Evening } from '../dayPart';

/**
 * The note holds the mark of the change that wrote it, which is how the promise finds the deed.
 */
interface Diet {
  patientId: string;
  note: string | null;
  fasting: boolean;
}

const MEALS = ['breakfast', 'lunch', 'dinner'];
/**
 * Spells out the fasting fields as null, so a change without a fast sends them empty and does not
 * leave them out.
 */
const NORMAL: DietBody = {
  diet: 'normal',
  specialDiet: null,
  recommendedBy: null,
  note: null,
  confirmed: true,
  fasting: false,
  fastingFrom: null,
  fastingUntilMode: null,
  fastingUntil: null,
  fastingReason: null,
  theatreBookingId: null,
};

const wardsNow = async () => (await cateringService.bootstrap()).wards;
const mealsOf = async (wardId: string) => {
  // Unsent diets are read before the ward's meals. The other way round, a diet that is sent
  // between the two reads could be missing from both.
  const unsent = await unsentDiets();
  return settledMeals(await cateringService.wardMeals(wardId), unsent);
};

/**
 * Two roles share this act, so a nurse and a head nurse can change the diet of the same patient.
 */
const changesDiet = (by: string): Act => ({
  by,
  often: 3,
  async act({ pick, press, think, dice }) {
    const ward = pick(await wardsNow());
    const line = ward && pick((await mealsOf(ward._id)).lines);
    if (!line) return;
    await think();
    // When the chance fails, spreading false adds nothing and the nulls of NORMAL stay. When it
    // succeeds, the three fields of fast replace them, and fastingUntil remains null beside the
    // mode 'open'.
    const fasting = dice.chance(0.5);
    const fast = {
      fastingFrom: new Date().toISOString(),
      fastingUntilMode: 'open',
      fastingReason: 'Before a test',
    };
    await press(
      'change a diet',
      note =>
        cateringService.setDiet(
          line.patientId,
          { ...NORMAL, note, fasting, ...(fasting && fast) },
          note,
          line,
        ),
      { patientId: line.patientId, fasting },
    );
  },
});

/** More people were told that they did it than there were times. */
async function twice({ deeds, records }: Evening, what: string, table: string, field: string) {
  // Only 'done' claims a place in the table. An 'unclear' press may or may not have been stored,
  // so it can explain a record but needs none.
  const done = deeds(what).filter(({ told }) => told === 'done');
  const unclear = deeds(what).filter(({ told }) => told === 'unclear');
  const held = (await records<Record<string, unknown>>(table)).filter(each => each[field]);
  // A count is pressed with a meal and no ward, so its place is 'lunch ' with a trailing space. A
  // record without a ward gives the same text.
  const placeOf = ({ facts }: Deed) => `${facts.meal} ${facts.wardId ?? ''}`;
  const places = held.map(each => `${each.meal} ${each.wardId ?? ''}`);
  // First come people who were told 'done' although an earlier one has the same place or no record
  // exists; then records that nobody's press explains. Two 'done' for 'lunch w1' with one record
  // yield one line, for the second of them.
  return [
    ...done.map(placeOf).filter((place, at, all) => all.indexOf(place) < at || !places.includes(place)),
    ...places.filter(place => ![...done, ...unclear].some(deed => placeOf(deed) === place)),
  ].map(place => `${what}: ${place}`);
}

export default {
  morning: ({ facilityId }) => ({
    // Closed and still to come, whatever the hour is.
    'catering-settings': [
      {
        _id: facilityId,
        facilityId,
        liveAt: new Date().toISOString(),
        mealTimes: MEALS.map(meal => ({ meal, serveAt: '23:59', cutoffAt: '00:00' })),
      },
    ],
  }),

  acts: {
    'changes a diet': changesDiet('headnurse'),
    'changes a diet as well': changesDiet('nurse'),
    'approves a count': {
      by: 'catering',
      async act({ dice, press, think }) {
        const meal = dice.pick(MEALS);
        const { date } = await cateringService.today({ meal });
        const count = await cateringService.countPreview(date, meal);
        await think();
        // The preview was read before the pause, and it goes along with the approval, so what is
        // approved are the numbers seen then.
        const { totals, wards } = count;
        await press(
          'approve a count',
          mark => {
            const byWard = wards.map(ward => ({ wardId: ward.wardId, totals: ward.totals, mark }));
            return cateringService.approveCount({ date, meal, totals, byWard }, mark, count);
          },
          { meal },
        );
      },
    },
    'sends a trolley': {
      by: 'catering',
      often: 3,
      async act({ dice, pick, press, think }) {
        const meal = dice.pick(MEALS);
        const { date, wards } = await cateringService.today({ meal });
        const wardId = pick(wards)?.wardId;
        if (!wardId) return;
        await think();
        const send = (mark: string) => {
          const trolley = { date, meal, wardId, mark };
          return cateringService.markDispatched(trolley, mark);
        };
        await press('send a trolley', send, { meal, wardId });
      },
    },
    'signs for a trolley': {
      by: 'headnurse',
      often: 2,
      async act({ dice, pick, press, think }) {
        const wardId = pick(await wardsNow())?._id;
        if (!wardId) return;
        const { date, meals } = await mealsOf(wardId);
        // Whether a trolley has left for this meal is not looked at here; that is left to the
        // service.
        const meal = dice.pick(meals).meal;
        await think();
        await press(
          'sign for a trolley',
          note => cateringService.receiveDelivery({ date, meal, wardId, outcome: 'correct', note }, note),
          { meal, wardId },
        );
      },
    },
  },

  promises: {
    'diet and fast of a patient are what one nurse said, and not what was refused': {
      async broken({ records, deeds }) {
        const said = new Map(deeds('change a diet').map(deed => [deed.mark, deed]));
        return (await records<Diet>('patient-diets')).flatMap(({ patientId, note, fasting }) => {
          const deed = said.get(String(note));
          // Asked before the comparison below, because a refused change that was stored anyway
          // would agree with its own deed and pass.
          if (deed?.told === 'refused') return [`${patientId} has the diet ${note}, which was refused`];
          // Patient and fast must both match the deed that the note points to. A note that belongs
          // to no deed, null included, is reported as well.
          const isWhole = deed?.facts.patientId === patientId && deed.facts.fasting === fasting;
          return isWhole ? [] : [`${patientId} fasts: ${fasting}, with the note ${note}`];
        });
      },
    },
    'a count is approved once, and a trolley leaves and is signed for once': {
      // Sending and signing share one table and are told apart by the time field that is set.
      broken: async evening => [
        ...(await twice(evening, 'approve a count', 'meal-counts', 'approvedAt')),
        ...(await twice(evening, 'send a trolley', 'meal-deliveries', 'dispatchedAt')),
        ...(await twice(evening, 'sign for a trolley', 'meal-deliveries', 'receivedAt')),
      ],
    },
  },
} satisfies DayPart;
