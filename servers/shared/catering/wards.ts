import { compareWithMeal } from '#areas/catering/services/allergyCheck';
import {
  type BedMeal,
  checkOf,
  countWardMeals,
  eatenAt,
  fastsAt,
  isFastOn,
  mealOfLine,
  mealsToCome,
} from '#areas/catering/services/bedMeal';
import type { MealDish, MealTotals, WardBedLine } from '#areas/catering/services/cateringRecords';
import { CATERING_MEALS, dietLabel, mealWord } from '#areas/catering/services/cateringWords';
import { addDaysIso, weekStartIso } from '#core/display/facilityTime';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { Encounter } from '#servers/sample/encounters';
import type { Patient } from '#servers/sample/patients';
import type { SampleBooking } from '#servers/sample/theatre';
import { presentAwareness } from '../awareness';
import { type FormerBed, type Stay, waitingFor } from '../beds';
import { isolationNow } from '../isolation';
import { everyAllergyOf } from '../namesakes';
import { notify } from '../notifications';
import { type KnownAllergy, presentEncounter } from '../patientNow';
import { wardsOfStay } from '../wardsOfStay';
import { awayNow, wardWithoutBed } from '../whereNow';
import { approvedWithout, keepToldOfApproved, type Told, toldOfApproved } from './counts';
import {
  clockOf,
  type MealTimes,
  mealsOf,
  servedWards,
  settingsOf,
  tellSupervisors,
  type WardHere,
  wardsHere,
} from './kitchen';

export interface StoredDiet {
  patientId: string;
  encounterId?: string;
  diet: string;
  specialDiet: string | null;
  recommendedBy: string | null;
  note: string | null;
  dietConfirmed: boolean;
  fasting: boolean;
  fastingFrom?: string | null;
  fastingUntil?: string | null;
  fastingUntilMode?: string | null;
  fastingReason?: string | null;
}

export const dietsOf = (call: Call) => call.table<StoredDiet>('ehr:patient-diets');

const NO_FAST = {
  fasting: false,
  fastingFrom: null,
  fastingUntil: null,
  fastingUntilMode: null,
  fastingReason: null,
};
const NO_DIET: Omit<StoredDiet, 'patientId'> = {
  diet: 'normal',
  specialDiet: null,
  recommendedBy: null,
  note: null,
  dietConfirmed: false,
  ...NO_FAST,
};

/** What somebody eats now. A diet is that of a stay: at the next one somebody has to ask again, and no old fast goes on. */
export function dietNow(call: Call, patientId: string, encounterId?: string): StoredDiet {
  const diet = dietOfStay(call, patientId, encounterId);
  // A fast that has ended is none: the next one has to be asked for.
  return isFastOn(diet, Date.now()) ? diet : { ...diet, ...NO_FAST };
}

function dietOfStay(call: Call, patientId: string, encounterId?: string): StoredDiet {
  const stored = dietsOf(call).get(patientId);
  const isOfNow = stored && (!stored.encounterId || !encounterId || stored.encounterId === encounterId);
  return isOfNow ? stored : { ...NO_DIET, patientId };
}

export interface StoredDish extends MealDish {
  weekStart?: string;
  cycleWeek?: number;
  dayIndex: number;
  meal: string;
  costPerServe: number | null;
  note: string | null;
  facilityId: string;
}
export interface StoredWeek {
  weekStart: string;
  status: string;
  facilityId: string;
  source?: string;
  cycleWeek?: number;
  publishedAt?: string;
  publishedByName?: string;
}

export const dishesTable = (call: Call) => call.table<StoredDish>('ehr:menu-items');
export const weeksTable = (call: Call) => call.table<StoredWeek>('ehr:menu-weeks');

export const weekOf = (call: Call, weekStart: string): (StoredWeek & Row) | undefined =>
  weeksTable(call)
    .by('weekStart', weekStart)
    .find(each => each.facilityId === call.facilityId);

/** What the wards see of a day: nothing of a draft. */
function dishesOn(call: Call, date: string): (StoredDish & Row)[] {
  const weekStart = weekStartIso(date);
  if (weekOf(call, weekStart)?.status !== 'published') return [];
  return dishesTable(call)
    .by('weekStart', weekStart)
    .filter(each => each.facilityId === call.facilityId && addDaysIso(weekStart, each.dayIndex) === date);
}

interface PlannedOperation {
  id: string;
  at: string;
  endedAt?: string;
  /** It has not begun, whatever its time was. */
  waits: boolean;
}

/** The operation that a fast is for: the next one, or the last that is over. */
function theatreOf(call: Call, patientId: string): PlannedOperation | undefined {
  const bookings = call.table<SampleBooking>('ehr:theatre-bookings').by('patientId', patientId);
  const [from, to] = [Date.now() - 72 * 3_600_000, Date.now() + 48 * 3_600_000];
  const near = bookings
    .filter(each => Date.parse(each.scheduledStart) > from && Date.parse(each.scheduledStart) < to)
    .sort((a, b) => a.scheduledStart.localeCompare(b.scheduledStart));
  const isDone = ({ status }: SampleBooking) => ['completed', 'aborted'].includes(status);
  // One that nobody has closed since yesterday must not hide that of today.
  const isAhead = ({ status, scheduledStart }: SampleBooking) =>
    status === 'in_progress' ||
    (['scheduled', 'confirmed'].includes(status) && Date.parse(scheduledStart) > Date.now() - 12 * 3_600_000);
  const found = near.find(isAhead) ?? near.findLast(isDone);
  return (
    found && {
      id: found._id,
      at: found.scheduledStart,
      endedAt: found.actualEndTime,
      waits: ['scheduled', 'confirmed'].includes(found.status),
    }
  );
}

export interface ServedLine extends StoredDiet {
  patientName: string;
  mrn: string;
  dateOfBirth: string;
  bedLabel: string;
  /** What whoever carries the tray has to do. */
  isolation: string;
  allergies: string[];
  entries: KnownAllergy[];
  checks: {
    meal: string;
    flag: string;
    allergens: string[];
    dish: string;
    fasting: boolean;
    missed: boolean;
  }[];
  theatre?: PlannedOperation;
  theatreNeedsFasting: boolean;
  /** Whoever is hardly awake would breathe in what they are fed. */
  isHardlyAwake: boolean;
}

type Asked = MealTimes & { dishes: (StoredDish & Row)[] };

/** The meals of a day with what is served. */
export function servedMeals(call: Call, date: string): Asked[] {
  const dishes = dishesOn(call, date);
  return mealsOf(call, date).map(meal => ({
    ...meal,
    dishes: dishes.filter(each => each.meal === meal.meal),
  }));
}

/** When a ward eats each meal. */
function eatenOn(call: Call, ward: WardHere, meals: readonly Asked[]): number[] {
  // Also where one meal alone is asked about, the later ones of its day tell whether it is over.
  const trolleyOf = (date: string, meal: string) => deliveriesOf(call).get(deliveryId(ward._id, date, meal));
  return meals.map(({ date, meal, servedAt }) => {
    const later = CATERING_MEALS.slice(CATERING_MEALS.findIndex(each => each === meal) + 1);
    const trolleys = later.map(each => trolleyOf(date, each));
    return eatenAt(servedAt, trolleyOf(date, meal), Date.now(), trolleys);
  });
}

const NO_BED = 'No bed';

/** Who eats in a ward now: also whoever was admitted to it and still waits for a bed. */
const eatersOf = (call: Call, ward: WardHere): Stay[] => [
  ...call
    .table<Encounter>('ehr:encounters')
    .by('wardId', ward._id)
    .filter(stay => stay.status === 'active' && stay.type !== 'OPD' && stay.bedNumber),
  ...waitingFor(call, new Set([ward._id])).filter(stay => !stay.bedNumber),
];

/** Whoever came after the ward's trolley has had no tray of it, unless they had theirs on the ward they came from. */
function hasMissed(call: Call, ward: WardHere, stay: Stay, { date, meal }: MealTimes): boolean {
  const receivedOn = (wardId = '') =>
    deliveriesOf(call).get(deliveryId(wardId, date, meal))?.receivedAt ?? '';
  const here = receivedOn(ward._id);
  const wards = wardsOfStay(stay);
  const former = wards.slice(0, -1);
  // Another bed of the same ward is no arrival.
  const [firstBed] = (stay.formerBeds as FormerBed[] | undefined) ?? [];
  const arrived = firstBed?.allocatedAt ?? String(stay.bedSince ?? stay.startedAt);
  const since = former.length > 0 ? wards.at(-1)!.since : arrived;
  if (!here || since <= here) return false;
  return !former.some(({ ward: name, since: from }, at) => {
    const eaten = receivedOn(wardsHere(call).find(each => each.name === name)?._id);
    return eaten >= from && eaten < (former[at + 1]?.since ?? since);
  });
}

/** Who lies in a ward now, with what they eat: never a copy of the morning. */
export function linesOf(call: Call, ward: WardHere, meals: readonly Asked[]): ServedLine[] {
  const patients = call.table<Patient>('ehr:patients');
  const soon = new Date(Date.now() + 24 * 3_600_000).toISOString();
  const watched = settingsOf(call).allergens;
  const moments = eatenOn(call, ward, meals);
  return eatersOf(call, ward)
    .flatMap(stay => {
      const patient = patients.get(stay.patientId);
      if (!patient || patient.isDeceased) return [];
      const entries = everyAllergyOf(call, patient);
      const stored = dietOfStay(call, patient._id, stay._id);
      const diet = isFastOn(stored, Date.now()) ? stored : { ...stored, ...NO_FAST };
      const theatre = theatreOf(call, patient._id);
      // Whoever has to wait for an emergency does not eat meanwhile, nor whoever lies on the table.
      const isAhead = (theatre?.waits && theatre.at < soon) || awayNow(call, patient._id)?.kind === 'theatre';
      const line = {
        ...diet,
        patientId: patient._id,
        patientName: patient.fullName,
        mrn: patient.mrn,
        dateOfBirth: patient.dateOfBirth,
        // Two may wait, and one of them fasts.
        bedLabel: String(stay.bedNumber ?? `${NO_BED} (${patient.lastName || patient.fullName})`),
        isolation: isolationNow(call, patient._id),
        theatre,
        entries,
        allergies: entries.map(({ allergen }) => allergen),
        theatreNeedsFasting: Boolean(isAhead) && !diet.fasting,
        isHardlyAwake: !diet.fasting && presentAwareness(call, patient._id)?.isGrave === true,
      };
      const checks = meals.map((slot, at) => {
        const found = compareWithMeal(line.allergies, slot.dishes, watched);
        // Also of a fast that has ended since: the meals before its end stay as they were.
        const check = {
          meal: slot.meal,
          ...found,
          fasting: fastsAt(stored, moments[at]!),
          missed: hasMissed(call, ward, stay, slot),
        };
        return checkOf(asLine({ ...line, checks: [check] }), slot, moments[at]!);
      });
      return { ...line, checks };
    })
    .sort((a, b) => a.bedLabel.localeCompare(b.bedLabel, 'en', { numeric: true }));
}

const asLine = (line: ServedLine) => line as unknown as WardBedLine;
export const mealFor = (line: ServedLine, meal: string): BedMeal => mealOfLine(asLine(line), meal);
export const countOf = (lines: readonly ServedLine[], meal: string): MealTotals =>
  countWardMeals(lines.map(asLine), meal);
export const findingFor = (line: ServedLine, meal: string) => line.checks.find(each => each.meal === meal);

export interface StoredStatement {
  wardId: string;
  date: string;
  status: string;
  source: string;
  signedAt: string;
  signedBy?: string;
  signedByName: string;
  signedOffline?: boolean;
  facilityId: string;
  lines?: Fields[];
  /** What each patient gets at each meal, as the kitchen has been told last. */
  told?: Told;
  totals?: Record<string, MealTotals>;
  /** Counted by hand. */
  paper?: MealTotals;
  /** Whom a count by hand holds, and what each had at each meal: who comes or leaves afterwards changes it. */
  counted?: Record<string, Record<string, MealTotals>>;
}
export type Statement = StoredStatement & Row;

export const statementsOf = (call: Call) => call.table<StoredStatement>('ehr:bed-statements');

export interface StoredAmendment {
  wardId: string;
  date: string;
  patientId: string;
  bedLabel: string;
  /** The first meal that is another one by now. */
  meal: string;
  /** All of them: each trolley has to know. */
  meals: string[];
  summary: string;
  createdAt: string;
  createdBy?: string;
  createdByName: string;
  afterCutoff: boolean;
  acknowledgedAt?: string;
  acknowledgedByName?: string;
  reply?: string;
  line: Fields | null;
  facilityId: string;
}
export const amendmentsOf = (call: Call) => call.table<StoredAmendment>('ehr:meal-amendments');

export const amendmentsFor = (call: Call, wardId: string, date: string): (StoredAmendment & Row)[] =>
  amendmentsOf(call)
    .by('wardId', wardId)
    .filter(each => each.date === date)
    .sort((a, b) => a.createdAt.localeCompare(b.createdAt))
    .map(each => ({
      ...each,
      patientName: call.table<Patient>('ehr:patients').get(each.patientId)?.fullName,
    }));

export interface StoredDelivery {
  wardId: string;
  date: string;
  meal: string;
  dispatchedAt?: string;
  /** The trays that left the kitchen. */
  sent?: MealTotals;
  receivedAt?: string;
  facilityId: string;
  [more: string]: unknown;
}
export const deliveriesOf = (call: Call) => call.table<StoredDelivery>('ehr:meal-deliveries');
export const deliveryId = (wardId: string, date: string, meal: string): string => `${wardId}.${date}.${meal}`;

function mealText({ serve, diet, specialDiet, without }: BedMeal): string {
  if (serve === 'milk') return 'milk only, no tray';
  const kind = diet === 'normal' ? '' : dietLabel(diet, specialDiet).toLowerCase();
  if (serve === 'safe') return `safe meal without ${without.join(', ').toLowerCase()}${kind && ` (${kind})`}`;
  const tray = kind || 'normal tray';
  return serve === 'tray' ? tray : `${tray}, allergy to check`;
}

/**
 * What a tray is, in the words in which a change of it is told. The note belongs to it: that somebody can swallow nothing but
 * pureed food stands nowhere else.
 */
function trayText(line: ServedLine, meal: string): string {
  const served = mealFor(line, meal);
  if (served.serve === 'none') return 'fasting, no tray';
  return [mealText(served), line.note && `“${line.note}”`].filter(Boolean).join(', ');
}

export const toldOf = (lines: readonly ServedLine[], meals: readonly Asked[]): Told =>
  Object.fromEntries(
    lines.map(line => [
      line.patientId,
      {
        bedLabel: line.bedLabel,
        patientName: line.patientName,
        meals: Object.fromEntries(meals.map(({ meal }) => [meal, trayText(line, meal)])),
      },
    ]),
  );

/** What a signature holds is what the kitchen has been told by it. */
export function signedFields(
  lines: readonly ServedLine[],
  meals: readonly Asked[],
): Partial<StoredStatement> {
  return {
    told: toldOf(lines, meals),
    totals: Object.fromEntries(meals.map(({ meal }) => [meal, countOf(lines, meal)])),
    lines: lines.map(({ checks, theatre, theatreNeedsFasting, isHardlyAwake, entries, ...line }) => ({
      ...line,
    })),
  };
}

export const countedByHand = (
  lines: readonly ServedLine[],
  meals: readonly Asked[],
): StoredStatement['counted'] =>
  Object.fromEntries(
    lines.map(line => [
      line.patientId,
      Object.fromEntries(meals.map(({ meal }) => [meal, countOf([line], meal)])),
    ]),
  );

export function statementOf(call: Call, ward: WardHere, date: string): Statement | undefined {
  const found = statementsOf(call).get(`${ward._id}.${date}`) as Statement | undefined;
  // Those of the sample are signed for what the ward held when somebody first looks.
  if (!found || found.told) return found;
  const meals = servedMeals(call, date);
  const lines = linesOf(call, ward, meals);
  const { told, ...signed } = signedFields(lines, meals);
  // What was counted by hand stays; who gets what is known all the same.
  const fields = found.paper ? { counted: countedByHand(lines, meals) } : signed;
  return statementsOf(call).update(found._id, { told, ...fields }) as Statement;
}

interface WardNow {
  meals: readonly Asked[];
  lines: readonly ServedLine[];
}

/** Who lies in a ward and what today brings them; worked out once for all that an answer needs of it. */
export function wardNow(call: Call, ward: WardHere, meals?: readonly Asked[]): WardNow {
  const served = meals ?? servedMeals(call, clockOf(call).date);
  return { meals: served, lines: linesOf(call, ward, served) };
}

/**
 * Where the tray of somebody has to follow them who has gone on to a ward that had this meal before they came: no trolley
 * goes there any more, and they would get nothing.
 */
export function trayToFollow(
  call: Call,
  patientId: string,
  { date, meal }: MealTimes,
  meals: readonly Asked[],
): { place: string; serve: string; tray: string } | undefined {
  const stay = presentEncounter(call, patientId);
  const wardId = stay && (stay.bedId ? stay.wardId : wardWithoutBed(call, stay));
  const ward = servedWards(call).find(({ _id }) => _id === wardId);
  if (!ward || !deliveriesOf(call).get(deliveryId(ward._id, date, meal))?.receivedAt) return undefined;
  const line = linesOf(call, ward, meals).find(each => each.patientId === patientId);
  if (!line?.checks.some(each => each.meal === meal && each.missed) || fastsAt(line, Date.now()))
    return undefined;
  const { serve } = mealFor(line, meal);
  if (serve === 'none' || serve === 'milk') return undefined;
  return { place: `${line.bedLabel}, ${ward.name}`, serve, tray: trayText(line, meal) };
}

/**
 * Tells the kitchen what has changed on a ward since it signed, or since a count was approved without its list, whatever
 * changed it: a diet, a fast, a bed, a death, an allergy, a dish. It is worked out from what the kitchen was told last, so
 * that no place that changes something has to think of it.
 */
export function followWard(
  call: Call,
  ward: WardHere,
  by?: { _id: string; name: string },
  now: WardNow = wardNow(call, ward),
): StoredAmendment[] {
  const { date } = clockOf(call);
  const statement = statementOf(call, ward, date);
  const approved = statement ? undefined : approvedWithout(call, ward._id, date);
  if (approved?.length === 0) return [];
  const known = statement?.told ?? toldOfApproved(call, ward._id, date);
  const { meals, lines } = now;
  const trolleyOf = ({ meal, servedAt }: MealTimes) => {
    const delivery = deliveriesOf(call).get(deliveryId(ward._id, date, meal));
    return { servedAt, dispatchedAt: delivery?.dispatchedAt, receivedAt: delivery?.receivedAt };
  };
  const open = mealsToCome(meals, trolleyOf, Date.now()).filter(
    ({ meal }) => approved?.includes(meal) ?? true,
  );
  const told = { ...known };
  const made: StoredAmendment[] = [];
  const add = (
    patientId: string,
    bedLabel: string,
    concerned: readonly MealTimes[],
    summary: string,
    line: Fields | null,
  ) => {
    const slot = concerned[0]!;
    const amendment = amendmentsOf(call).add({
      wardId: ward._id,
      date,
      patientId,
      bedLabel,
      summary,
      line,
      meal: slot.meal,
      meals: concerned.map(({ meal }) => meal),
      createdAt: new Date().toISOString(),
      createdBy: by?._id,
      createdByName: by?.name ?? 'the hospital’s records',
      afterCutoff: slot.cutoffPassed,
      facilityId: call.facilityId,
    });
    made.push(amendment);
    if (slot.cutoffPassed) tellSupervisors(call, `${ward.name}, after the cut off`, `${summary}.`, 'meals');
  };
  for (const line of lines) {
    const { patientId, bedLabel, patientName } = line;
    const before = told[patientId];
    const changed = open.filter(slot => before?.meals[slot.meal] !== trayText(line, slot.meal));
    const isMoved = before && before.bedLabel !== bedLabel;
    if (changed.length === 0 && !isMoved) continue;
    const concerned = isMoved ? open : changed;
    const [slot] = concerned;
    told[patientId] = toldOf([line], meals)[patientId]!;
    if (!slot) continue;
    const text = trayText(line, slot.meal);
    const summary = !before
      ? `${bedLabel} ${patientName} has come: ${text}`
      : isMoved
        ? `${patientName} is ${bedLabel.startsWith(NO_BED) ? 'without a bed' : `in ${bedLabel}`} now, not ${before.bedLabel}: ${text}`
        : `${bedLabel} ${patientName}: ${text} (before: ${before.meals[slot.meal] ?? 'not on the list'})`;
    const { diet, specialDiet, dateOfBirth, note } = line;
    const { serve, without } = mealFor(line, slot.meal);
    add(patientId, bedLabel, concerned, summary, {
      diet,
      specialDiet,
      dateOfBirth,
      note,
      fasting: serve === 'none',
      serve,
      without,
    });
  }
  for (const [patientId, { bedLabel, patientName, meals: trays }] of Object.entries(known)) {
    if (lines.some(line => line.patientId === patientId)) continue;
    delete told[patientId];
    const missed = open.filter(({ meal }) => meal in trays);
    if (missed.length === 0) continue;
    const [where = 'has left the ward: no tray'] = missed.flatMap(slot => {
      const { place, tray } = trayToFollow(call, patientId, slot, meals) ?? {};
      return place
        ? `is in ${place}, now, where ${mealWord(slot.meal)} has been: take the tray there (${tray})`
        : [];
    });
    add(patientId, bedLabel, missed, `${bedLabel} ${patientName} ${where}`, null);
  }
  if (JSON.stringify(told) === JSON.stringify(known)) return made;
  if (statement) statementsOf(call).update(statement._id, { told });
  else keepToldOfApproved(call, ward._id, date, told);
  return made;
}

export const isSigned = (statement: StoredStatement | undefined): boolean =>
  ['signed', 'paper'].includes(statement?.status ?? '');

/** The last statement before a day: its count stands in as long as a ward has not signed. */
export const formerStatement = (call: Call, ward: WardHere, date: string): Statement | undefined => {
  const earlier = statementsOf(call)
    .by('wardId', ward._id)
    .filter(each => each.date < date)
    .sort((a, b) => b.date.localeCompare(a.date))[0];
  return earlier && statementOf(call, ward, earlier.date);
};

/** Whoever told the kitchen hears what became of it. */
export function answerAmendment(call: Call, amendment: StoredAmendment, byName: string): void {
  if (!amendment.createdBy) return;
  const said = amendment.reply ? ` ${amendment.reply}` : '';
  const message = `${amendment.summary}. Confirmed by ${byName}.${said}`;
  notify(call, amendment.createdBy, { title: 'The kitchen has seen your change', message, type: 'meals' });
}
