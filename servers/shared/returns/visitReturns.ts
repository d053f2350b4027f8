/*
 * Produces the returns for emergency and clinic visits, and holds the visit counters that the
 * disease and stay returns share. The returns select visits by type and period, narrow them by age
 * where needed, and give the one list to the different breakdowns. Whether a visit or a case is
 * new is decided against the patient's whole record, not within the selection. The counters expect
 * visits already chosen and do not check the period again.
 */
import { inWords } from '#core/kit/words';
import type { Call } from '../../kit/routes';
import type { Fields } from '../../kit/table';
import type { Encounter } from '../../sample/encounters';
import { statusOf } from '../emergencyVisits';
import { countsOf, groupsOf, type ReportDays } from '../reports/days';
import { emergencyWaits, type Visit, visitsIn } from '../reports/visits';
import { byAge, bySex, personAt, ranked, topDiagnoses } from './people';

const LEVELS: Readonly<Record<string, string>> = {
  level_1: 'Resuscitation',
  level_2: 'Emergency',
  level_3: 'Urgent',
  level_4: 'Semi-urgent',
  level_5: 'Non-urgent',
};
const triageOf = ({ priority }: Visit) => LEVELS[String(priority)] ?? '';

/**
 * One entry per visit, in the same order, with the age at its start. Somebody with three visits is
 * in it three times, so callers that want people must make them unique.
 */
export const peopleOf = (call: Call, visits: readonly Visit[]) =>
  visits.map(({ patientId, startedAt }) => personAt(call, patientId, startedAt));

/** Whoever has left, by where to; the others are still there. */
const dispositionOf = (visit: Visit) =>
  visit.status === 'active' ? 'Still in the department' : inWords(statusOf(visit));

export function emergencyMonth(call: Call, days: ReportDays): Fields {
  const visits = visitsIn(call, days, 'ED');
  const byDay = groupsOf(visits, ({ startedAt }) => days.dayOf(startedAt));
  // The rest after male and female goes under "other", which makes the three add up to the day's
  // total. Days without a visit get no row.
  const ofDay = ([date, own]: [string, Visit[]]) => {
    const sexes = bySex(peopleOf(call, own));
    return { date, ...sexes, other: own.length - sexes.male - sexes.female, total: own.length };
  };
  return {
    totalVisits: visits.length,
    avgWaitTime: emergencyWaits(call, days).avgWaitMinutes,
    dailyAttendance: [...byDay].map(ofDay).sort((a, b) => a.date.localeCompare(b.date)),
    ageGroupGender: byAge(peopleOf(call, visits)),
    triageCategories: ranked(visits, triageOf, 'category'),
    modeOfArrival: ranked(visits, ({ arrivalMode }) => inWords(String(arrivalMode ?? '')), 'mode'),
    disposition: ranked(visits, dispositionOf, 'disposition'),
    statusSummary: ranked(visits, visit => inWords(statusOf(visit)), 'status'),
    prioritySummary: ranked(visits, visit => triageOf(visit) || 'None yet', 'priority'),
    topDiagnoses: topDiagnoses(visits),
    procedures: operationsOf(call, days, visits),
  };
}

/** What was operated on those who had come as emergencies. */
function operationsOf(call: Call, { isIn }: ReportDays, visits: readonly Visit[]): Fields[] {
  // Operations are joined to the visits by patient. As this is a set, an operation counts once
  // however often the person came in the period.
  const came = new Set(visits.map(({ patientId }) => patientId));
  const done = call
    .table<{ patientId: string; actualStartTime?: string; procedureNameSnapshot?: string }>(
      'ehr:theatre-bookings',
    )
    .all()
    .filter(({ patientId, actualStartTime }) => came.has(patientId) && isIn(actualStartTime));
  return ranked(done, each => String(each.procedureNameSnapshot ?? ''), 'procedure');
}

/** Whether a visit is somebody's first one of that kind. */
const isFirst = (call: Call, visit: Visit): boolean =>
  !call
    .table<Encounter>('ehr:encounters')
    .by('patientId', visit.patientId)
    .some(
      each =>
        each.type === visit.type && each.facilityId === visit.facilityId && each.startedAt < visit.startedAt,
    );

/**
 * Must be the first year of one of the age bands, because childrenMonth and adultsMonth cut the
 * age table at this number.
 */
const GROWN_UP = 15;
/**
 * An unknown age is taken as 15, which is not below 15. Such visits are left out for children and
 * appear for adults under "Age not known".
 */
const isChild = (call: Call, visit: Visit) =>
  (personAt(call, visit.patientId, visit.startedAt).years ?? GROWN_UP) < GROWN_UP;

/**
 * Covers clinic visits, while adultsMonth covers emergency visits, so the two do not add up to one
 * whole.
 */
export function childrenMonth(call: Call, days: ReportDays): Fields {
  const visits = visitsIn(call, days, 'OPD').filter(visit => isChild(call, visit));
  // First means no earlier visit of the same type at the same facility. Somebody known only from
  // the emergency department is still new to the clinic.
  const newVisits = visits.filter(visit => isFirst(call, visit)).length;
  return {
    totalVisits: visits.length,
    newVisits,
    followUpVisits: visits.length - newVisits,
    ageGroupGender: byAge(peopleOf(call, visits), 0, GROWN_UP),
    topDiagnoses: topDiagnoses(visits),
  };
}

/**
 * Shows the four bands from 15 years up, and the row for unknown ages if there are any.
 */
export function adultsMonth(call: Call, days: ReportDays): Fields {
  const visits = visitsIn(call, days, 'ED').filter(visit => !isChild(call, visit));
  return {
    totalVisits: visits.length,
    ageGroupGender: byAge(peopleOf(call, visits), GROWN_UP),
    topDiagnoses: topDiagnoses(visits),
    statusSummary: ranked(visits, visit => inWords(statusOf(visit)), 'status'),
  };
}

/**
 * Takes clinic visits of all ages, so those in childrenMonth are counted here as well.
 */
export function clinicMonth(call: Call, days: ReportDays): Fields {
  const visits = visitsIn(call, days, 'OPD');
  const newVisits = visits.filter(visit => isFirst(call, visit)).length;
  return {
    totalConsultations: visits.length,
    newVisits,
    followUp: visits.length - newVisits,
    byDepartment: ranked(visits, ({ department }) => department, 'department'),
    topDiagnoses: topDiagnoses(visits),
  };
}

/** Visits and stays for some diagnoses, by the beginnings of their codes. */
export const visitsFor = (call: Call, days: ReportDays, codes: RegExp): Visit[] =>
  visitsIn(call, days).filter(({ icdCode }) => codes.test(icdCode));

/** Each kind with the people who had it. */
export const byKind = (
  call: Call,
  visits: readonly Visit[],
  kindOf: (visit: Visit) => string,
  name: string,
): Fields[] =>
  [...groupsOf(visits, kindOf)]
    .map(([kind, own]) => {
      // Keyed by patient, so that patients and the sexes count people while diagnoses counts
      // visits. Three visits by one woman for the same kind give 1 patient, 3 diagnoses and 1
      // female. Somebody with two kinds counts under both.
      const people = new Map(peopleOf(call, own).map(person => [person.patientId, person]));
      return {
        [name]: kind,
        patients: people.size,
        diagnoses: own.length,
        ...bySex([...people.values()]),
      };
    })
    .sort((a, b) => b.diagnoses - a.diagnoses);

/** How many of these visits were somebody's first for such a diagnosis. */
export function newCasesOf(call: Call, visits: readonly Visit[], codes: RegExp): number {
  // A set, because two visits with the very same start would both find nothing earlier and count
  // one person twice.
  const counted = new Set<string>();
  for (const { patientId, startedAt } of visits) {
    // Searches the whole record, also before the period. With visits on 3 and 20 May and none
    // before, the first makes the patient new and the second finds the first, so the result is 1.
    const earlier = call
      .table<Encounter>('ehr:encounters')
      .by('patientId', patientId)
      .some(each => codes.test(each.icdCode) && each.startedAt < startedAt);
    if (!earlier) counted.add(patientId);
  }
  return counted.size;
}

export const byPlace = (visits: readonly Visit[], name: string): Fields[] => {
  // Everything but a ward stay is outpatient, emergency visits included.
  const inWards = countsOf(visits, ({ type }) => (type === 'IPD' ? 'Inpatient' : 'Outpatient'));
  // Built from fixed names, so both rows are there in this order even with no cases.
  return ['Outpatient', 'Inpatient'].map(place => ({ [name]: place, cases: inWards.get(place) ?? 0 }));
};
