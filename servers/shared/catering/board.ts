import type { MealTotals } from '#areas/catering/services/cateringRecords';
import { CATERING_MEALS } from '#areas/catering/services/cateringWords';
import { mealInHand } from '#areas/catering/services/mealInHand';
import { type FoodAllergen, foodAllergyOf } from '#core/clinical/foodAllergens';
import { addDaysIso, formatOpsDateShort } from '#core/display/facilityTime';
import type { Call } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import { countFor, type Told } from './counts';
import { clockOf, servedWards, settingsOf, type WardHere } from './kitchen';
import {
  amendmentsFor,
  countOf,
  deliveriesOf,
  deliveryId,
  findingFor,
  followWard,
  formerStatement,
  isSigned,
  mealFor,
  type ServedLine,
  type StoredDelivery,
  type StoredStatement,
  servedMeals,
  statementOf,
  trayToFollow,
  wardNow,
} from './wards';

/**
 * What the kitchen knows of a ward that signs. Of a meal whose count was approved without the ward's list that is what was
 * approved: whatever differs by now becomes an amendment.
 */
export function toldOnSigning(call: Call, ward: WardHere, date: string, signed: Told = {}): Told {
  const told = structuredClone(signed);
  for (const meal of CATERING_MEALS) {
    const approved = countFor(call, date, meal)?.unsigned?.[ward._id]?.beds;
    if (!approved || deliveriesOf(call).get(deliveryId(ward._id, date, meal))?.receivedAt) continue;
    for (const { meals } of Object.values(told)) delete meals[meal];
    for (const [patientId, bed] of Object.entries(approved)) {
      const meals = { ...told[patientId]?.meals, ...bed.meals };
      told[patientId] = { ...bed, meals };
    }
  }
  return told;
}

const NOBODY: MealTotals = {
  patients: 0,
  meals: 0,
  normal: 0,
  soft: 0,
  special: 0,
  fasting: 0,
  specialByType: {},
};

export function sumOf(all: readonly MealTotals[]): MealTotals {
  const sum = structuredClone(NOBODY) as MealTotals & Record<string, number>;
  for (const each of all) {
    for (const name of ['patients', 'meals', 'normal', 'soft', 'special', 'fasting'])
      sum[name] = Number(sum[name]) + Number((each as Fields)[name] ?? 0);
    for (const [diet, count] of Object.entries(each.specialByType ?? {}))
      sum.specialByType[diet] = (sum.specialByType[diet] ?? 0) + count;
  }
  return sum;
}

const alertOf = (
  line: ServedLine,
  finding: { flag: string; allergens: string[]; dish: string },
  watched: readonly FoodAllergen[],
) => ({
  patientId: line.patientId,
  bedLabel: line.bedLabel,
  patientName: line.patientName,
  flag: finding.flag,
  allergens: finding.allergens,
  dish: finding.dish,
  allergies: line.allergies,
  // What aspirin does to somebody says nothing of milk. Of two foods the rash of one must not hide the collapse of the other.
  reaction: [
    ...new Set(
      line.entries.flatMap(({ allergen, reaction }) =>
        reaction && foodAllergyOf(allergen, watched) ? reaction : [],
      ),
    ),
  ].join(', '),
});

const fastOf = (line: ServedLine, isNew: boolean) => ({
  patientId: line.patientId,
  bedLabel: line.bedLabel,
  patientName: line.patientName,
  isNew,
  fastingFrom: line.fastingFrom,
  fastingUntil: line.fastingUntil,
  fastingReason: line.fastingReason,
  fastingUntilMode: line.fastingUntilMode,
  theatreAt: line.theatre?.at,
  allergies: line.checks.some(({ flag }) => flag) ? line.allergies : [],
});

/**
 * Who fasts now gets no tray of an earlier count either, and who fasted on that day eats again. What was counted by hand may
 * know of fasts that nobody has entered: those stay.
 */
function asTheyFastNow(former: MealTotals, { fasting }: MealTotals, isByHand: boolean): MealTotals {
  const change = fasting - former.fasting;
  const more = change < 0 && isByHand ? 0 : Math.min(change, former.normal);
  const { meals, normal } = former;
  return { ...former, meals: meals - more, normal: normal - more, fasting: former.fasting + more };
}

/** A count by hand has one name for all special diets of a ward: what was known of them then tells the others. */
function withMixedDiets(paper: MealTotals, known: MealTotals): MealTotals {
  const specialByType = { ...paper.specialByType };
  const [named] = Object.keys(specialByType);
  if (!named) return paper;
  for (const [diet, count] of Object.entries(known.specialByType)) {
    const spare = specialByType[named]! - Math.max(1, known.specialByType[named] ?? 0);
    const others = Math.min(count, spare);
    if (diet === named || others <= 0) continue;
    specialByType[named]! -= others;
    specialByType[diet] = (specialByType[diet] ?? 0) + others;
  }
  return { ...paper, specialByType };
}

/** A count by hand names nobody: it follows who has come to the ward since, and who has left. */
function asTheyComeAndGo(
  { paper, counted }: Pick<StoredStatement, 'paper' | 'counted'>,
  lines: readonly ServedLine[],
  meal: string,
): MealTotals | undefined {
  if (!paper || !counted) return paper;
  const known = sumOf(Object.values(counted).flatMap(({ [meal]: had }) => had ?? []));
  /** A fast that begins or ends takes or brings the tray of this very patient. One that nobody had entered was counted. */
  const isAsCounted = (line: ServedLine) => {
    const had = counted[line.patientId]?.[meal];
    const fasts = countOf([line], meal).fasting > 0;
    return had
      ? had.fasting > 0 === fasts || (fasts && paper.fasting > known.fasting)
      : counted[line.patientId] !== undefined;
  };
  const stay = new Set(lines.filter(isAsCounted).map(({ patientId }) => patientId));
  const come = lines.filter(({ patientId }) => !stay.has(patientId));
  const count = sumOf([withMixedDiets(paper, known), countOf(come, meal)]);
  for (const [patientId, { [meal]: had }] of Object.entries(counted)) {
    if (!had || stay.has(patientId)) continue;
    // Babies on milk are in no count by hand.
    if (had.meals + had.fasting === 0) continue;
    const kind = (['fasting', 'soft', 'special'] as const).find(each => had[each] > 0 && count[each] > 0);
    if (!kind && count.normal === 0) continue;
    count.patients = Math.max(0, (count.patients ?? 0) - 1);
    count[kind ?? 'normal'] -= 1;
    if (kind !== 'fasting') count.meals -= 1;
    const [diet] = kind === 'special' ? Object.keys(had.specialByType) : [];
    if (diet && count.specialByType[diet]) count.specialByType[diet] -= 1;
  }
  return count;
}

/** A diet that is known needs its tray, whatever was counted by hand. */
function withKnownDiets(byHand: MealTotals, now: MealTotals): MealTotals {
  const count = { ...byHand, specialByType: { ...byHand.specialByType } };
  const byType = count.specialByType;
  const missing = (known: number, counted = 0) => Math.max(0, Math.min(known - counted, count.normal));
  for (const [diet, known] of Object.entries(now.specialByType)) {
    const more = missing(known, byType[diet]);
    count.normal -= more;
    count.special += more;
    if (more > 0) byType[diet] = (byType[diet] ?? 0) + more;
  }
  const soft = missing(now.soft, count.soft);
  return { ...count, soft: count.soft + soft, normal: count.normal - soft };
}

/** "Contact precautions: MW-03, MW-07" */
const isolationNotes = (lines: readonly ServedLine[]): string[] =>
  [...new Set(lines.map(({ isolation }) => isolation))].filter(Boolean).map(isolation => {
    const beds = lines.filter(each => each.isolation === isolation).map(({ bedLabel }) => bedLabel);
    return `${isolation}: ${beds.join(', ')}`;
  });

/** A ward for one meal. Who must not eat is always asked of now, also where an earlier count stands in. */
export function wardRowOf(
  call: Call,
  ward: WardHere,
  date: string,
  meal: string,
  slots = servedMeals(call, date),
): Fields & { totals: MealTotals } {
  const isToday = date === clockOf(call).date;
  const now = isToday ? wardNow(call, ward, slots) : { meals: slots, lines: [] };
  if (isToday) followWard(call, ward, undefined, now);
  const { lines } = now;
  const watched = settingsOf(call).allergens;
  const statement = statementOf(call, ward, date);
  const former = isSigned(statement) ? undefined : formerStatement(call, ward, date);
  const slot = isToday ? slots.find(each => each.meal === meal) : undefined;
  const amendments = amendmentsFor(call, ward._id, date)
    .filter(each => each.meals.includes(meal))
    .map(each =>
      Object.assign(each, {
        follows: slot && !each.line ? trayToFollow(call, each.patientId, slot, slots) : undefined,
      }),
    );
  // What was counted by hand, or on another day, knows nothing of whoever fasts by now.
  const standing = (count: MealTotals | undefined, isByHand: boolean) =>
    count && isToday ? asTheyFastNow(count, countOf(lines, meal), isByHand) : count;
  const byHand = isToday && statement ? asTheyComeAndGo(statement, lines, meal) : statement?.paper;
  const counted =
    standing(byHand && isToday ? withKnownDiets(byHand, countOf(lines, meal)) : byHand, true) ??
    (isToday ? countOf(lines, meal) : statement?.totals?.[meal]);
  const standIn = standing(former?.paper, true) ?? standing(former?.totals?.[meal], false);
  const delivery = deliveriesOf(call).get(deliveryId(ward._id, date, meal));
  const totals = delivery?.sent ?? (isSigned(statement) ? counted : standIn);
  // What has left stays as it was, whoever dies or moves afterwards. Deliveries of the sample left with what is here first.
  if (isToday && delivery?.dispatchedAt && !delivery.sent && totals)
    deliveriesOf(call).update(delivery._id, { sent: totals });
  const using = statement ?? former;
  return {
    wardId: ward._id,
    wardName: ward.name,
    totals: totals ?? NOBODY,
    provisional: !statement && Boolean(former),
    approvedTrays: countFor(call, date, meal)?.unsigned?.[ward._id]?.trays,
    // An earlier count knows nobody who has come since.
    neededTrays:
      isToday && !isSigned(statement) && !delivery?.dispatchedAt ? countOf(lines, meal).meals : undefined,
    statement: {
      status: statement?.status ?? 'missing',
      date: using?.date,
      signedAt: statement?.signedAt,
      signedByName: statement?.signedByName,
    },
    alerts: lines.flatMap(line => {
      const finding = findingFor(line, meal);
      return finding?.flag && mealFor(line, meal).serve !== 'none' ? alertOf(line, finding, watched) : [];
    }),
    fastingBeds: lines
      .filter(line => mealFor(line, meal).serve === 'none')
      .map(line =>
        fastOf(
          line,
          amendments.some(each => each.patientId === line.patientId && !each.acknowledgedAt),
        ),
      ),
    notes: [
      ...lines.flatMap(({ note, bedLabel }) => (note ? `${bedLabel}: ${note}` : [])),
      ...isolationNotes(lines),
    ],
    amendments,
    pendingAmendments: amendments.filter(each => !each.acknowledgedAt).length,
    delivery,
  };
}

/**
 * Yesterday's trolleys for which nobody has signed, until today's breakfast leaves: a dinner that comes late is eaten, and
 * signed for, after midnight.
 */
export function lateTrolleys(call: Call): (StoredDelivery & { wardName: string })[] {
  const { date: today } = clockOf(call);
  const yesterday = addDaysIso(today, -1);
  const of = (date: string, wardId: string) =>
    CATERING_MEALS.flatMap(meal => deliveriesOf(call).get(deliveryId(wardId, date, meal)) ?? []);
  return servedWards(call).flatMap(({ _id, name }) => {
    if (of(today, _id).some(({ dispatchedAt }) => dispatchedAt)) return [];
    const last = of(yesterday, _id).findLast(({ dispatchedAt }) => dispatchedAt);
    return last && !last.receivedAt ? [Object.assign({ wardName: name }, last)] : [];
  });
}

/** The first meal that has not reached every ward, or a later one that is closed already. */
export function openMeal(call: Call, date: string): string {
  const wards = servedWards(call);
  const meals = servedMeals(call, date);
  // No trolley goes to a ward where nobody eats.
  const isOpen = ({ meal }: { meal: string }) =>
    wards.some(
      ward =>
        !deliveriesOf(call).get(deliveryId(ward._id, date, meal))?.receivedAt &&
        wardRowOf(call, ward, date, meal, meals).totals.meals > 0,
    );
  return mealInHand(meals, (meals.find(isOpen) ?? meals.at(-1))?.meal ?? 'breakfast');
}

const unsigned = (rows: readonly (Fields & { totals: MealTotals })[]) =>
  rows
    .filter(row => !['signed', 'paper'].includes(String((row.statement as Fields).status)))
    .map(row => {
      const { date } = row.statement as { date?: string };
      return {
        wardName: row.wardName,
        using: date && formatOpsDateShort(date),
        meals: row.totals.meals,
        neededTrays: row.neededTrays,
      };
    });

const bedsIn = (rows: readonly Fields[], name: string, flag?: string): string =>
  rows
    .flatMap(row => row[name] as { bedLabel: string; flag?: string }[])
    .filter(each => !flag || each.flag === flag)
    .map(each => each.bedLabel)
    .join(', ');

export function countNow(call: Call, date: string, meal: string) {
  const slots = servedMeals(call, date);
  const wards = servedWards(call).map(ward => wardRowOf(call, ward, date, meal, slots));
  const unsignedWards = unsigned(wards);
  return {
    date,
    meal,
    wards,
    unsignedWards,
    totals: sumOf(wards.map(({ totals }) => totals)),
    totalWards: wards.length,
    signedWards: wards.length - unsignedWards.length,
    alerts: wards.flatMap(({ alerts }) => alerts as object[]).length,
    menuPublished: slots.some(each => each.meal === meal && each.dishes.length > 0),
    approvedAt: countFor(call, date, meal)?.approvedAt,
    noMealBeds: bedsIn(wards, 'fastingBeds'),
    safeMealBeds: bedsIn(wards, 'alerts', 'clash'),
  };
}
