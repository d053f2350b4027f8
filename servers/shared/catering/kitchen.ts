/*
 * Holds the ground rules of a hospital's kitchen: who may act, its settings, its clock, its meal
 * times and the wards it serves. Settings are stored per facility and laid over defaults on every
 * read, and the clock, the meal times and the ward list are all worked out from that merged
 * result. The guards refuse the call instead of returning a verdict, so they have to run before
 * anything is changed.
 */
import { CATERING_MEALS } from '#areas/catering/services/cateringWords';
import { FOOD_ALLERGENS, type FoodAllergen } from '#core/clinical/foodAllergens';
import { accountsOf, hasRole, isMember } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import { wallTime } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import { facilities } from '#servers/sample/facilities';
import type { Ward } from '#servers/sample/places';
import { hospitalClock } from '#servers/shared/roster/hospitalClock';
import { hourOf, zoneOf } from '../../kit/wallClock';
import { notify } from '../notifications';

const SUPERVISORS = ['catering supervisor'];
/**
 * Includes the supervisors, so whoever passes needSupervisor passes needKitchen as well.
 */
const KITCHEN = [...SUPERVISORS, 'catering staff'];
const WARD = ['nurse', 'registered nurse', 'head nurse', 'midwife', 'doctor', 'nurse unit manager'];

export const isSupervisor = (call: Call): boolean => hasRole(call.user, SUPERVISORS);
export const now = (): string => new Date().toISOString();

const needRole = (call: Call, roles: readonly string[], message: string) => {
  if (!hasRole(call.user, roles)) refuse(403, message, { code: 'NO_CATERING_RIGHT' });
};
/** What dishes cost, and what is only planned, is for those who cook and those who pay. */
export const isKitchen = (call: Call): boolean => hasRole(call.user, KITCHEN);
export const needKitchen = (call: Call): void =>
  needRole(call, KITCHEN, 'Only the kitchen’s staff may do this');
export const needSupervisor = (call: Call): void =>
  needRole(call, SUPERVISORS, 'Only the Catering Supervisor may do this');
export const needWardStaff = (call: Call): void =>
  needRole(call, WARD, 'Only the ward’s nurses and doctors may do this');

/** Everybody who decides in this kitchen hears of it; notices of the type "meals" lead to the day's trays. */
export function tellSupervisors(call: Call, title: string, message: string, type = 'catering'): void {
  // The accounts cover more than this hospital, so membership is tested before the role. The dot
  // in the pattern stands for one character of any kind: "Catering Supervisor" and
  // "catering_supervisor" both match.
  for (const account of accountsOf(call.world).all())
    if (isMember(account, call.facilityId) && account.roles.some(role => /^catering.supervisor$/i.test(role)))
      notify(call, account._id, { title, message, type, priority: 'high', data: { subtype: 'kitchen' } });
}

export interface Settings {
  /**
   * Empty until the kitchen goes live; needLive tests nothing else.
   */
  liveAt: string;
  timeZone: string;
  currency: string;
  mealTimes: { meal: string; serveAt: string; cutoffAt: string }[];
  specialDiets: string[];
  allergens: readonly FoodAllergen[];
  excludedWardIds: string[];
  wardOrder: string[];
  emails: { accounts: string; nurseManagers: string[] };
  printing: { header: string; signatures: string[] };
  cycleWeeks: number;
  cycleStart: string;
  cycleAutoFill: boolean;
  cycleAutoPublish: boolean;
  /** Steps of the set-up that somebody has been through. */
  stepsDone: string[];
}

const MEAL_TIMES = [
  { meal: 'breakfast', serveAt: '07:00', cutoffAt: '06:00' },
  { meal: 'lunch', serveAt: '12:00', cutoffAt: '10:00' },
  { meal: 'dinner', serveAt: '18:00', cutoffAt: '16:00' },
];

const settingsTable = (call: Call) => call.table<Settings>('catering-settings');

/** A hospital whose kitchen nobody has set up yet begins with usual values, and is not live. */
export function settingsOf(call: Call): Settings {
  const stored = settingsTable(call).get(call.facilityId);
  // The merge is shallow: a stored emails or printing object replaces the whole default, so it has
  // to be saved complete.
  return {
    liveAt: '',
    currency: 'K',
    mealTimes: MEAL_TIMES,
    specialDiets: ['Diabetic', 'Low salt', 'Renal'],
    allergens: FOOD_ALLERGENS,
    excludedWardIds: [],
    wardOrder: [],
    stepsDone: [],
    emails: { accounts: '', nurseManagers: [] },
    printing: { header: '', signatures: [] },
    cycleWeeks: 4,
    cycleStart: '',
    cycleAutoFill: false,
    cycleAutoPublish: false,
    ...stored,
    // Wards go by the clock on their wall.
    timeZone: stored?.timeZone || zoneOf(hospitalClock(call)),
  };
}

export function changeSettings(call: Call, changes: Partial<Settings>): void {
  const { facilityId } = call;
  // The facility's id is also the row's id, which keeps one row per hospital. Only the changed
  // fields are written, so whatever was never set goes on following the defaults of settingsOf.
  if (settingsTable(call).get(facilityId)) settingsTable(call).update(facilityId, changes);
  else settingsTable(call).add({ _id: facilityId, facilityId, ...changes });
}

/** Before its supervisor opens it to the wards, nobody cooks by what is entered here. */
export function needLive(call: Call): void {
  if (!settingsOf(call).liveAt)
    refuse(409, 'The kitchen does not work with Velto yet. Phone it for now.', { code: 'NOT_LIVE' });
}

/** The kitchen's day and minute. */
export function clockOf(call: Call): { date: string; time: string; minutes: number } {
  const [date = '', clock = ''] = wallTime(new Date(), settingsOf(call).timeZone).split(' ');
  // Minutes count from midnight there: 14:35 gives 14 * 60 + 35 = 875.
  const [hours = 0, minutes = 0] = clock.split(':').map(Number);
  return { date, time: clock.slice(0, 5), minutes: hours * 60 + minutes };
}

/** A time of a day there, as a moment. */
export function momentOf(call: Call, date: string, time: string): number {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  // The zone decides when the full hour falls, and the minutes are added in milliseconds: 06:30 is
  // the moment of 6 o'clock plus 1,800,000.
  return hourOf(date, hours, settingsOf(call).timeZone) + minutes * 60_000;
}

/**
 * serveAt and cutoffAt are wall times as text; servedAt is the same serving time as a moment in
 * milliseconds, fit for comparing with Date.now().
 */
export interface MealTimes {
  date: string;
  meal: string;
  serveAt: string;
  cutoffAt: string;
  servedAt: number;
  cutoffPassed: boolean;
}

export const mealsOf = (call: Call, date: string): MealTimes[] =>
  CATERING_MEALS.flatMap(meal => {
    const times = settingsOf(call).mealTimes.find(each => each.meal === meal);
    // A meal without times in the settings is left out of the day, so callers may get fewer meals
    // than CATERING_MEALS names.
    if (!times) return [];
    const { serveAt, cutoffAt } = times;
    // The cutoff minute itself already counts as passed.
    const cutoffPassed = momentOf(call, date, cutoffAt) <= Date.now();
    return { date, meal, serveAt, cutoffAt, servedAt: momentOf(call, date, serveAt), cutoffPassed };
  });

export type WardHere = Ward & Row;

export function wardsHere(call: Call): (WardHere & { served: boolean })[] {
  const { excludedWardIds, wardOrder } = settingsOf(call);
  // Wards missing from the order all get the place after the last listed one, 3 when three are
  // listed. The sort is stable, so they keep their order from the table.
  const place = ({ _id }: Ward) => (wardOrder.includes(_id) ? wardOrder.indexOf(_id) : wardOrder.length);
  return (call.table<Ward>('wards').by('facilityId', call.facilityId) as WardHere[])
    .filter(({ isActive }) => isActive !== false)
    .map(ward => ({ ...ward, served: !excludedWardIds.includes(ward._id) }))
    .sort((a, b) => place(a) - place(b));
}

export const servedWards = (call: Call): WardHere[] => wardsHere(call).filter(({ served }) => served);

export function needWard(call: Call, id: string): WardHere {
  // Wards the kitchen does not serve are found too, with served false; inactive ones and those of
  // other facilities end in the 404.
  return wardsHere(call).find(({ _id }) => _id === id) ?? refuse(404, 'This ward does not exist here');
}

export const facilityNameOf = (call: Call): string =>
  String(
    call.table('facilities').get(call.facilityId)?.name ??
      facilities.find(({ _id }) => _id === call.facilityId)?.name ??
      'Hospital',
  );

/** Of a meal's name in an address: its day and which it is. */
export function dayAndMeal(name: string): { date: string; meal: string } {
  const [date = '', meal = ''] = name.split('.');
  // Both halves are checked here, so "2025-03-04.lunch" passes, while an unknown meal or a missing
  // day is refused with 400.
  if (!/^\d{4}-\d\d-\d\d$/.test(date) || !(CATERING_MEALS as readonly string[]).includes(meal))
    refuse(400, 'Which meal of which day?');
  return { date, meal };
}

/** The next number of a register: "CR-0119". */
export function nextNumber(rows: readonly Fields[], prefix: string, digits = 4): string {
  // Counts on from the highest number, not from how many rows there are, so gaps do no harm:
  // CR-0119 leads to CR-0120. Numbers that cannot be read count as 0, and an empty register starts
  // at 0001. The prefix of the rows is not compared, so pass the rows of one register only.
  const last = Math.max(0, ...rows.map(({ number }) => Number(String(number).split('-').at(-1)) || 0));
  return `${prefix}-${String(last + 1).padStart(digits, '0')}`;
}
