import { asText, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import { twoDigits } from '#core/kit/words';
import { type CsvLayout, toCsv } from '#ui/files/csv';
import { smallNumber } from '#ui/inputs/SmallNumber';
import type { GpCapture } from '../services/gpCapture';

export interface FacilityOption {
  id: string;
  name: string;
}

export interface CaptureForm {
  eventDate: string;
  /** Shown when it was sent; the server counts by days. */
  time: string;
  facility: string;
  clinician: string;
  /** By condition, as typed. */
  counts: Readonly<Record<string, string>>;
  note: string;
}

function facilityOption(row: Fields): FacilityOption {
  const name = asText(firstOf(row.facilityName, row.name, row.label)) || '—';
  return { id: asText(firstOf(row.facilityId, row.id, row._id)), name };
}
const optionsIn = (rows: readonly unknown[]) =>
  rows
    .filter(isRecord)
    .map(facilityOption)
    .filter(({ id }) => id);

export const optionsOfLookup = (answer: unknown): FacilityOption[] => optionsIn(listOf(answer, 'facilities'));

/** Facilities that have worked stand in for those of a lookup that lists none. */
export const optionsOfActivity = (answer: unknown): FacilityOption[] => {
  const root = inside(answer);
  const body = isRecord(root.data) ? root.data : root;
  return optionsIn(listOf(firstOf(body.rows, body.facilities, body.items, answer)));
};

/** The conditions that were counted, with how many cases. */
export const talliesIn = (counts: CaptureForm['counts']): [condition: string, count: number][] =>
  Object.entries(counts).flatMap(([condition, text]) => {
    const count = smallNumber(text) ?? 0;
    return count > 0 ? [[condition, count]] : [];
  });

export const totalIn = (tallies: readonly (readonly [string, number])[]): number =>
  tallies.reduce((sum, [, count]) => sum + count, 0);

/** What is sent of a day's tally. */
export function captureBody(form: CaptureForm, facilities: readonly FacilityOption[]) {
  const tallies = talliesIn(form.counts);
  return {
    eventDate: form.eventDate,
    facilityId: form.facility || undefined,
    facilityName: facilities.find(({ id }) => id === form.facility)?.name,
    clinicianName: form.clinician || undefined,
    programCode: 'GP_CAPTURE',
    indicatorCode: 'GP_DAILY_TALLY',
    countValue: totalIn(tallies) || 1,
    tallies: Object.fromEntries(tallies),
    notes: form.note || undefined,
  };
}

/** Counts of this window have two digits at least. */
export const captureCount = (count: number | undefined): string => twoDigits(count ?? 0);

export function captureDay(date: string): string {
  const day = date ? new Date(`${date.slice(0, 10)}T12:00:00`) : undefined;
  if (!day || Number.isNaN(day.getTime())) return '—';
  return day.toLocaleDateString('en-GB', { day: '2-digit', month: 'short', year: 'numeric' });
}

const counted = (capture: GpCapture) => capture.tallies.filter(([, count]) => count > 0);
export const conditionsOf = counted;

/** The first three conditions, and how many others there are. */
export function conditionSummary(capture: GpCapture): string {
  const names = counted(capture).map(([condition]) => condition);
  if (names.length === 0) return capture.indicatorCode || '—';
  return names.slice(0, 3).join(' | ') + (names.length > 3 ? ` +${names.length - 3}` : '');
}

const PLAIN: CsvLayout = { newline: '\n', mark: false, ended: false, quoted: true };

/** One capture as a file of two columns: what it is, then its conditions. */
export function captureCsv(capture: GpCapture): string {
  const rows: [string, string | number][] = [
    ['Date', capture.eventDate || '—'],
    ['Facility', capture.facilityName || capture.facilityId || '—'],
    ['Clinician', capture.clinicianName || '—'],
    ['Total Cases', capture.totalCases ?? 0],
    ['', ''],
    ['Condition', 'Count'],
    ...capture.tallies,
  ];
  const columns = [
    { title: 'Field', value: ([name]: [string, string | number]) => name },
    { title: 'Value', value: ([, value]: [string, string | number]) => value },
  ];
  return toCsv(rows, columns, PLAIN);
}
