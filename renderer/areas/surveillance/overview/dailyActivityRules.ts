/*
 * Shapes what a facility did on one day into a table row, and decides which columns a tab shows
 * and how their figures are written. `dailyActivityRow` accepts several field names for the same
 * figure and keeps "not told" apart from zero, through null counts and the two flags. The column
 * lists name fields of that row, so a renamed field has to change in both places. `countText` and
 * `ratioValue` then turn stored values into display text and a plain number.
 */
import { asNumber, asText, type Fields, firstOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { isSilentDay } from '../facilities/activityRules';

type Count = string | number | null;

/** What one facility did on one day. A count that the server leaves out is unknown, not zero. */
export interface DailyActivityRow {
  id: string;
  facility: string;
  date: string;
  docs: Count;
  nurses: Count;
  staff: Count;
  admin: Count;
  dept: Count;
  visits: Count;
  referrals: Count;
  new: Count;
  appt: Count;
  ratio: string;
  /** It has told nothing of this day so far. */
  isSilent: boolean;
  /** Without it "0%" is only what stands where nobody reported. */
  isRatioTold: boolean;
  color: 'orange' | 'red' | 'blue';
  pharmacist: Count;
  dispensings: Count;
  pathologists: Count;
  labTechs: Count;
  testsDone: Count;
}

/**
 * A ratio that was sent wins over a computed one. Otherwise 7 new patients among 20 appointments
 * give "35%". Zero appointments count as untold, which also avoids dividing by zero.
 */
function ratioOf(row: Fields): string | undefined {
  const told = firstOf(row.ratio, row.newVsAppointments);
  if (told !== undefined) return asText(told);
  const [fresh, planned] = [asNumber(row.newPatients), asNumber(row.appointments)];
  return fresh !== undefined && planned ? `${Math.round((fresh / planned) * 100)}%` : undefined;
}

export function dailyActivityRow(row: Fields, at: number): DailyActivityRow {
  // Tries the names in the order given. Values that are neither number nor text, such as a nested
  // record, become null.
  const count = (...names: string[]): Count => {
    const value = firstOf(...names.map(name => row[name]));
    return typeof value === 'number' || typeof value === 'string' ? value : null;
  };
  // Without an id the position in the list stands in, so such a row's id changes when the list is
  // reordered.
  const facility = asText(firstOf(row.facilityId, row.id)) || String(at);
  const ratio = ratioOf(row);
  const date = parseMoment(asText(row.date));
  const status = asText(row.status).toLowerCase();
  // The id uses the date as it was sent, while `date` is the readable form, such as "1 May 2026",
  // or a dash when it cannot be parsed. A status other than "warning" or "critical" ends up blue.
  return {
    // A facility stands there once for each day.
    id: `${facility} ${asText(row.date)}`,
    facility: asText(firstOf(row.facilityName, row.name)) || '—',
    date: date?.toLocaleDateString('en-GB', { day: 'numeric', month: 'short', year: 'numeric' }) ?? '—',
    docs: count('doctors', 'doctorVisits'),
    nurses: count('nurses'),
    staff: count('supportStaff', 'support'),
    admin: count('adminStaff', 'admin'),
    dept: count('departments', 'depts'),
    visits: count('visits'),
    referrals: count('referrals'),
    new: count('newPatients', 'new'),
    appt: count('appointments', 'appt'),
    isSilent: isSilentDay(row),
    ratio: ratio ?? '0%',
    isRatioTold: ratio !== undefined,
    color: status === 'warning' ? 'orange' : status === 'critical' ? 'red' : 'blue',
    pharmacist: count('pharmacists', 'pharmacist'),
    dispensings: count('dispensings', 'dispensing'),
    pathologists: count('pathologists'),
    labTechs: count('labTechs', 'labTechnicians', 'labStaff', 'labWorkers'),
    testsDone: count('testsDone', 'tests'),
  };
}

/** How a small count is written: "07". Nothing where there is none. */
export function countText(value: Count | undefined): string | undefined {
  if (value === undefined || value === null || value === '' || value === '—') return undefined;
  const number = asNumber(value);
  // 7 becomes "07" and 12 stays "12". Text that is no number, and negative numbers, pass through
  // without padding.
  return number !== undefined && number >= 0 && number < 10 ? asText(value).padStart(2, '0') : asText(value);
}

/** The percentage of new patients; nothing where none is told. */
export function ratioValue(value: unknown): number | undefined {
  if (!value || value === '—') return undefined;
  // "35 %" loses its sign and blanks and gives 35; "0%" gives 0, and text without a leading number
  // gives undefined.
  const number = Number.parseFloat(asText(value).replace('%', '').trim());
  return Number.isFinite(number) ? number : undefined;
}

type Tone = 'pink' | 'green' | 'blue' | 'orange' | 'purple' | 'cyan' | 'grey';
/**
 * The two flags are excluded because they say how to read a row and are no figures to print. A
 * column without a tone leaves the third place empty.
 */
export type ActivityColumn = [
  title: string,
  field: Exclude<keyof DailyActivityRow, 'isRatioTold' | 'isSilent'>,
  tone?: Tone,
];

const PHARMACY: ActivityColumn[] = [
  ['Pharmacist', 'pharmacist', 'pink'],
  ['Support Staff', 'staff', 'green'],
  ['Admin Staff', 'admin', 'blue'],
  ['Departments', 'dept', 'orange'],
  ['Dispensings', 'dispensings', 'purple'],
  ['Referrals', 'referrals', 'grey'],
  ['New Patients', 'new'],
  ['Appointments', 'appt', 'blue'],
];
const LABORATORY: ActivityColumn[] = [
  ['Pathologists', 'pathologists', 'purple'],
  ['Lab Techs', 'labTechs', 'pink'],
  ['Admin Staff', 'admin', 'blue'],
  ['Departments', 'dept', 'green'],
  ['Tests Done', 'testsDone', 'orange'],
  ['Referrals', 'referrals', 'grey'],
  ['New Patients', 'new'],
  ['Appointments', 'appt', 'blue'],
];
const OTHERS: ActivityColumn[] = [
  ['Doctor Visits', 'docs', 'pink'],
  ['Nurses', 'nurses', 'purple'],
  ['Support Staff', 'staff', 'green'],
  ['Admin Staff', 'admin', 'cyan'],
  ['Departments', 'dept', 'orange'],
  ['Visits', 'visits', 'orange'],
  ['Referrals', 'referrals', 'blue'],
  ['New Patients', 'new', 'blue'],
  ['Appointments', 'appt', 'blue'],
];

/**
 * A tab other than these two gets the general list. The arrays are shared between calls, so
 * callers must not change them.
 */
export const activityColumns = (tab: string): ActivityColumn[] =>
  tab === 'Pharmacies' ? PHARMACY : tab === 'Labs' ? LABORATORY : OTHERS;
