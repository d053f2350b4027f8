import { ANC_WEEKS, type Gestation, gestationOn, pregnantDays, termOf } from '#core/clinical/pregnancy';
import { counted } from '#core/display/counts';
import { addDays, formatDay, today } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { DELIVERY_MODES } from '../boards/boardWords';
import type { AncVisit, MotherRecord, PregnancyRecord } from './maternityRecords';

export const PREGNANCY_STATUSES = vocabulary({
  active: ['Ongoing'],
  delivered: ['Delivered'],
  terminated: ['Ended before birth'],
  transferred: ['Transferred'],
});

export const weeksText = ({ weeks, days }: Gestation): string =>
  `${counted(weeks, 'week')}${days > 0 ? ` ${counted(days, 'day')}` : ''}`;

export interface RegisterForm {
  lmp: string;
  edd: string;
  gravida: number | '';
  para: number | '';
  /** Which of two dates that contradict each other counts. */
  counts: '' | 'lmp' | 'edd';
}
export const EMPTY_PREGNANCY: RegisterForm = { lmp: '', edd: '', gravida: '', para: '', counts: '' };

/** Weeks hang on it, and by them every contact. */
const MOST_APART = 7;

/** How far last period and expected delivery are apart, in days; none where one of them is missing. */
export function datesApart({ lmp, edd }: Pick<RegisterForm, 'lmp' | 'edd'>): number | undefined {
  const [byPeriod, byTerm] = [lmp && pregnantDays(termOf(lmp), today()), edd && pregnantDays(edd, today())];
  return typeof byPeriod === 'number' && typeof byTerm === 'number' ? Math.abs(byPeriod - byTerm) : undefined;
}
export const datesContradict = (form: Pick<RegisterForm, 'lmp' | 'edd'>): boolean =>
  (datesApart(form) ?? 0) > MOST_APART;

/** The expected delivery by which the weeks will be counted. */
export function termBy(form: RegisterForm): string {
  if (datesContradict(form)) return form.counts === 'lmp' ? termOf(form.lmp) : form.counts ? form.edd : '';
  return form.edd || (form.lmp && termOf(form.lmp));
}

/** Nobody is pregnant since before she last gave birth: one of the two is somebody else's. */
export const beganBefore = (term: string, lastBirthAt: string): boolean =>
  term !== '' && lastBirthAt !== '' && (gestationOn(term, lastBirthAt)?.weeks ?? -1) >= 0;

const MOST_WEEKS = 44;

export function checkPregnancy(form: RegisterForm): Partial<Record<keyof RegisterForm, string>> {
  const { lmp, edd, gravida, para } = form;
  if (!lmp && !edd) return { lmp: 'Enter the last period or the expected delivery.' };
  const term = termBy(form);
  const gestation = term ? gestationOn(term, today()) : undefined;
  return {
    ...(datesContradict(form) && !form.counts && { counts: 'Say which date counts.' }),
    ...(term && !gestation && { [lmp ? 'lmp' : 'edd']: 'Nobody is pregnant that early.' }),
    ...((gestation?.weeks ?? 0) > MOST_WEEKS && {
      [lmp ? 'lmp' : 'edd']: `That would be ${gestation!.weeks} weeks. Please check the date.`,
    }),
    ...(gravida !== '' &&
      para !== '' &&
      para >= gravida && { para: 'More births than pregnancies before this one.' }),
  };
}

/** Of dates that contradict each other only the one that counts is sent: nobody else can choose the wrong one. */
export function pregnancyBody(form: RegisterForm): Record<string, unknown> {
  const isOpen = datesContradict(form);
  return {
    ...(form.lmp && !(isOpen && form.counts === 'edd') && { lastMenstrualPeriod: form.lmp }),
    ...(form.edd && !(isOpen && form.counts === 'lmp') && { estimatedDeliveryDate: form.edd }),
    ...(form.gravida !== '' && { gravida: form.gravida }),
    ...(form.para !== '' && { para: form.para }),
  };
}

export interface VisitForm {
  visitDate: string;
  systolic: number | '';
  diastolic: number | '';
  weightKg: number | '';
  fhr: number | '';
  notes: string;
  nextVisitDate: string;
}

export const checkVisit = (
  { systolic, diastolic, visitDate, nextVisitDate }: VisitForm,
  expectedDelivery = '',
) => ({
  ...(visitDate &&
    expectedDelivery &&
    !gestationOn(expectedDelivery, visitDate) && { visitDate: 'Before this pregnancy. Check the date.' }),
  ...(systolic === '' && diastolic !== '' && { systolic: 'Enter both' }),
  ...(diastolic === '' && systolic !== '' && { diastolic: 'Enter both' }),
  ...(systolic !== '' &&
    diastolic !== '' &&
    diastolic >= systolic && { diastolic: 'Above the systolic: were they swapped?' }),
  ...(nextVisitDate &&
    nextVisitDate <= (visitDate || today()) && { nextVisitDate: 'After this visit, please.' }),
});

export function visitBody(form: VisitForm): Record<string, unknown> {
  const notes = form.notes.trim();
  const { visitDate, systolic, diastolic, weightKg, fhr, nextVisitDate } = form;
  return {
    ...(visitDate && { visitDate }),
    ...(systolic !== '' && { bloodPressureSystolic: systolic }),
    ...(diastolic !== '' && { bloodPressureDiastolic: diastolic }),
    ...(weightKg !== '' && { weightKg }),
    ...(fhr !== '' && { fetalHeartRateBpm: fhr }),
    ...(notes && { notes }),
    ...(nextVisitDate && { nextVisitDate }),
  };
}

export interface PlannedContact {
  week: number;
  state: 'done' | 'missed' | 'due' | 'planned';
}

/** A visit counts for the contact whose week is nearest. */
const contactOf = (weeks: number) =>
  ANC_WEEKS.reduce((best, each) => (Math.abs(each - weeks) < Math.abs(best - weeks) ? each : best));

/** The eight contacts of the schedule, as far as she has come to them. The next one is due until she comes. */
export function plannedContacts(
  visits: readonly Pick<AncVisit, 'gestationalAgeWeeks'>[],
  weeksNow: number,
  nextWeek?: number,
): PlannedContact[] {
  const came = new Set(visits.flatMap(each => each.gestationalAgeWeeks ?? []).map(contactOf));
  const last = Math.max(0, ...came);
  const next = ANC_WEEKS.find(week => !came.has(week) && week > last && week >= (nextWeek ?? 0));
  const stateOf = (week: number) => {
    if (came.has(week)) return 'done';
    if (week > weeksNow) return 'planned';
    return week === next ? 'due' : 'missed';
  };
  return ANC_WEEKS.map(week => ({ week, state: stateOf(week) }));
}

/** Weeks of a visit: as they were noted, else by the expected delivery. */
export const weeksOf = (visit: AncVisit, { estimatedDeliveryDate }: PregnancyRecord): number | undefined =>
  visit.gestationalAgeWeeks ?? gestationOn(estimatedDeliveryDate, visit.visitDate)?.weeks;

/** "Caesarean 3 Mar 2024 · girl, 3,400 g, alive"; empty as long as nothing is known. */
export function outcomeText({
  delivery,
  babies,
  postnatalObservations,
  closingNotes,
}: PregnancyRecord): string {
  const born = babies.map(({ sex, weightGrams, outcome }) =>
    [sex, weightGrams !== undefined && `${weightGrams.toLocaleString('en')} g`, outcome]
      .filter(Boolean)
      .join(', '),
  );
  return [
    delivery && `${DELIVERY_MODES.label(delivery.mode) || 'delivered'} ${formatDay(delivery.deliveredAt)}`,
    ...born,
    delivery?.estimatedBloodLoss !== undefined && `blood loss ${delivery.estimatedBloodLoss} ml`,
    postnatalObservations !== undefined && counted(postnatalObservations, 'postnatal observation'),
    closingNotes,
  ]
    .filter(Boolean)
    .join(' · ');
}

export const stillbirthText = (stillbirths: MotherRecord['stillbirths']): string =>
  stillbirths
    .map(({ dateOfDelivery, gestationalAgeWeeks }) =>
      [formatDay(dateOfDelivery), gestationalAgeWeeks !== undefined && `at ${gestationalAgeWeeks} weeks`]
        .filter(Boolean)
        .join(' '),
    )
    .join('; ');

/** "tomorrow", "12 days late"; empty where it is farther away. */
export function untilText(day: string, now = today()): string {
  if (!day) return '';
  if (day === now) return 'today';
  if (day === addDays(now, 1)) return 'tomorrow';
  const late = Math.round((Date.parse(now) - Date.parse(day)) / 86_400_000);
  return late > 0 ? `${counted(late, 'day')} late` : '';
}
