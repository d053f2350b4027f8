/*
 * Makes the tables for the facility as a whole: daily figures, beds, diagnoses, rosters, referrals
 * and the registers of births, deaths and discharges. For the daily ones, counts are gathered in
 * maps from date to number, byDay sets them side by side with a row for each day, and
 * withOccupancy joins the beds by the same date. The others group or list records and then sort
 * them or pass them to newest. The map at the end finds a maker by its report's key, and no maker
 * keeps anything between calls.
 */
import { inWords } from '#core/kit/words';
import type { Call } from '../../../kit/routes';
import type { Fields } from '../../../kit/table';
import type { BirthEntry } from '../../../sample/births';
import type { Patient } from '../../../sample/patients';
import { dischargesIn } from '../../census';
import { codeInList, countingList } from '../../codeSets';
import { casesOf } from '../../referrals/cases';
import { sexOf } from '../../returns/people';
import { livePlaces, unitName } from '../../roster/book';
import { occupancyByDay, occupancyByWard } from '../beds';
import { countsOf, eachDay, groupsOf, type ReportDays } from '../days';
import { deathsIn } from '../deaths';
import { admissionsAndDischarges, type Visit, visitsIn } from '../visits';
import { daysBetween, newest, person, type ReportTable, rowsIn } from './people';

/** Who went home, or elsewhere, from a ward. */
const wentHome = (call: Call, { isIn }: ReportDays) =>
  dischargesIn(call, '', '~').filter(stay => stay.type === 'IPD' && isIn(stay.endedAt));

/** A row for each day, the newest first, with what was counted on it. */
function byDay(days: ReportDays, counts: Readonly<Record<string, ReadonlyMap<string, number>>>): Fields[] {
  // The names in counts become the columns. A date that a map lacks gives 0: with 3 arrivals on
  // Monday and no entry for Tuesday, the rows say 3 and 0. The maps must therefore use the same
  // form of date as eachDay.
  return eachDay(days)
    .reverse()
    .map(date => ({
      date,
      ...Object.fromEntries(Object.entries(counts).map(([name, own]) => [name, own.get(date) ?? 0])),
    }));
}

function movesByDay(call: Call, days: ReportDays) {
  // Both maps come from one reading of the trend, so admissions and discharges rest on the same
  // stays.
  const { trend } = admissionsAndDischarges(call, days);
  return {
    admissions: new Map(trend.map(({ date, admissions }) => [date, admissions])),
    discharges: new Map(trend.map(({ date, discharges }) => [date, discharges])),
  };
}

/**
 * A visit counts on the day it began, even if it ended on the next.
 */
const visitsByDay = (call: Call, days: ReportDays, type: 'ED' | 'OPD') =>
  countsOf(visitsIn(call, days, type), ({ startedAt }) => days.dayOf(startedAt));

/**
 * Only operations that really began count, on the day they began. A booking that was planned for
 * these days but has no actual start is left out.
 */
const operations = (call: Call, { isIn }: ReportDays) =>
  rowsIn(call, 'theatre-bookings').filter(({ actualStartTime }) => actualStartTime && isIn(actualStartTime));

const withOccupancy = (call: Call, days: ReportDays, rows: Fields[]): Fields[] => {
  const beds = new Map(occupancyByDay(call, days).map(each => [each.date, each]));
  return rows.map(row => {
    // A day without bed figures leaves these columns undefined and not 0, as unknown is something
    // else than empty.
    const { occupied, total, percent } = beds.get(String(row.date)) ?? {};
    return { ...row, occupied, total, occupancy: percent };
  });
};

const overview: ReportTable = (call, days) =>
  withOccupancy(
    call,
    days,
    byDay(days, {
      outpatients: visitsByDay(call, days, 'OPD'),
      emergency: visitsByDay(call, days, 'ED'),
      ...movesByDay(call, days),
    }),
  );

const census: ReportTable = (call, days) =>
  withOccupancy(
    call,
    days,
    byDay(days, {
      ...movesByDay(call, days),
      deaths: countsOf(deathsIn(call, days), ({ diedAt }) => days.dayOf(diedAt)),
    }),
  );

const capacity: ReportTable = (call, days) =>
  occupancyByWard(call, days).map(({ name, totalBeds, occupiedBeds, avgOccupancyPercent }) => ({
    ward: name,
    total: totalBeds,
    occupied: occupiedBeds,
    occupancy: avgOccupancyPercent,
  }));

const flow: ReportTable = (call, days) =>
  byDay(days, {
    arrivals: visitsByDay(call, days, 'ED'),
    ...movesByDay(call, days),
    operations: countsOf(operations(call, days), ({ actualStartTime }) => days.dayOf(actualStartTime)),
  });

const outcomes: ReportTable = (call, days) => {
  const dead = call.table<Patient>('ehr:patients');
  return [...groupsOf(visitsIn(call, days), ({ icdCode }) => icdCode)]
    .map(([code, visits]) => {
      // Visits and people are counted apart: one patient with three visits for the same code gives
      // 3 visits and 1 patient.
      const patients = new Set(visits.map(({ patientId }) => patientId));
      // Counts patients of this diagnosis who died in these days, from whatever cause. Somebody
      // with visits under two codes is in both rows, so the column must not be added up.
      const deaths = [...patients].filter(id => days.isIn(dead.get(id)?.deceasedDate)).length;
      // The first visit of the group lends its wording to all, even if others with the same code
      // are worded differently.
      const diagnosis = code ? visits[0]!.diagnosis : 'Without a code';
      return { code, diagnosis, visits: visits.length, patients: patients.size, deaths };
    })
    .sort((a, b) => b.visits - a.visits);
};

const workforce: ReportTable = (call, days) => {
  const places = livePlaces(call, day => day >= days.from && day <= days.to);
  // Unit and role are joined into one key, as a map compares objects by identity and not by
  // content. The line break parts them again below, so neither may contain one.
  return [...groupsOf(places, place => `${unitName(call, place)}\n${place.roleRequired}`)]
    .map(([key, own]) => {
      const [unit, role] = key.split('\n');
      const filled = own.filter(({ assignedNurseId }) => assignedNurseId).length;
      return { unit, role, planned: own.length, filled, open: own.length - filled };
    })
    .sort((a, b) => b.open - a.open || a.unit!.localeCompare(b.unit!));
};

const referrals: ReportTable = (call, { isIn }) =>
  newest(
    casesOf(call)
      .all()
      .filter(each => isIn(each.sentAt))
      .filter(each => [each.referredFromFacility, each.referredToFacility].includes(call.facilityId))
      .map(each => {
        const isOut = each.referredFromFacility === call.facilityId;
        // Asked before isOut in the direction below, since a referral inside the facility is also
        // one it sent; the other way round it would show as sent.
        const isInside = isOut && each.referredToFacility === call.facilityId;
        return {
          date: each.sentAt,
          number: each.referralNumber,
          status: inWords(each.status),
          direction: isInside ? 'Within the facility' : isOut ? 'Sent' : 'Received',
          priority: inWords(each.priority),
          from: each.referredFromFacilityName,
          to: each.referredToFacilityName,
        };
      }),
  );

/**
 * Either name alone is enough, and empty ones are dropped before joining. Only a child without
 * both is named after the mother.
 */
const childName = ({ childFirstName, childLastName, motherName }: BirthEntry) =>
  [childFirstName, childLastName].filter(Boolean).join(' ') ||
  `Baby of ${motherName ?? 'a mother who is not named'}`;

const registers: ReportTable = (call, days) => {
  const births = rowsIn<BirthEntry>(call, 'births').flatMap(each => {
    const date = each.dateOfBirth ?? each.dateOfDelivery;
    if (!days.isIn(date)) return [];
    // Anything but a plain birth is entered as a stillbirth, so a new record type would need a
    // case of its own here.
    const isAlive = each.recordType === 'birth';
    return {
      date,
      number: each.registrationNumber,
      register: isAlive ? 'Birth' : 'Stillbirth',
      name: childName(each),
      sex: inWords(String(each.childGender ?? '')),
      detail: inWords(String(each.birthOutcome ?? each.recordType)),
    };
  });
  const deaths = deathsIn(call, days).map(({ person: who, diedAt, number, cause, causes }) => ({
    date: diedAt,
    number,
    register: 'Death',
    name: who.fullName ?? who.name,
    sex: inWords(String(who.gender ?? '')),
    detail: causes ?? cause,
  }));
  // Births and deaths are joined before they are ordered, so that they form one list and not two
  // blocks.
  return newest([...births, ...deaths]);
};

/**
 * Goes by the end of the stay, so the admission may lie long before the first day.
 */
const discharges: ReportTable = (call, days) =>
  newest(
    wentHome(call, days).map(stay => ({
      ...person(call, stay.patientId),
      date: stay.endedAt,
      admitted: stay.startedAt,
      ward: stay.ward ?? stay.department,
      diagnosis: stay.diagnosis,
      days: daysBetween(stay.startedAt, stay.endedAt),
      outcome: inWords(String(stay.dischargeOutcome ?? 'discharged')),
    })),
  );

/** Diagnoses of these days by the codes of a list. What has no code there is counted all the same, and says so. */
const morbidity: ReportTable = (call, days) => {
  // Without a list to count by, the visits are grouped by their own ICD code instead.
  const list = countingList(call, call.query.codeSet);
  // Used twice, for grouping and for naming the group, so both follow the same rule. Visits that
  // the list does not cover share the empty code and make one row together.
  const codeOf = (visit: Visit) =>
    list
      ? (codeInList(visit, list) ?? { code: '', display: `No code in ${list.name}` })
      : { code: visit.icdCode, display: visit.icdCode ? visit.diagnosis : 'Without a code' };
  const patients = call.table<Patient>('ehr:patients');
  const visits = visitsIn(call, days);
  const line = (kind: string, code: string, name: string, own: typeof visits) => {
    // Whoever has neither sex on record is in the total only: 10 visits with 4 male and 5 female
    // leave one that no column shows.
    const having = (sex: string) =>
      own.filter(({ patientId }) => sexOf(patients.get(patientId)?.gender) === sex).length;
    return { kind, code, name, male: having('male'), female: having('female'), total: own.length };
  };
  // The summary is added after the sort. Sorted with the rest, its total, the largest or equal to
  // it, would bring it to the top.
  return [
    ...[...groupsOf(visits, visit => codeOf(visit).code)]
      .map(([code, own]) => line('diagnosis', code, codeOf(own[0]!).display, own))
      .sort((a, b) => b.total - a.total),
    line('summary', '', 'All diagnoses', visits),
  ];
};

/**
 * Maps the key of a report to its maker. The key of the birth registry also brings the deaths, as
 * one maker writes both.
 */
export const facilityTables: Readonly<Record<string, ReportTable>> = {
  'exec-overview': overview,
  'daily-census': census,
  'capacity-summary': capacity,
  'patient-flow': flow,
  'clinical-outcomes': outcomes,
  'workforce-summary': workforce,
  'referrals-report': referrals,
  'registry-births': registers,
  'discharge-register': discharges,
  'morbidity-by-code-list': morbidity,
};
