/*
 * Reckons the figures on visits: waits and outcomes in the emergency department, admissions and
 * discharges, and the mix of visit types. Most of it starts from visitsIn, which takes the
 * facility's encounters by the day they began; discharges go by the day they ended. Durations are
 * worked out in minutes, and daily trends are laid over the calendar so that days without visits
 * show zeros.
 */
import { wallTime } from '../../kit/query';
import type { Call } from '../../kit/routes';
import type { Row } from '../../kit/table';
import type { Encounter } from '../../sample/encounters';
import { dischargesIn } from '../census';
import { statusOf } from '../emergencyVisits';
import { countsOf, eachDay, groupsOf, mean, percentile, type ReportDays } from './days';

export type Visit = Encounter & Row;
const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

/**
 * Keeps fractions of a minute, and gives 0 where the end lies before the start. A missing date
 * would make NaN and spoil a whole average, so callers first drop visits without the second
 * moment.
 */
const minutes = (from: unknown, to: unknown) =>
  Math.max(0, (Date.parse(String(to)) - Date.parse(String(from))) / MINUTE);

/** Stays and visits that began in these days. */
export const visitsIn = (call: Call, { isIn }: ReportDays, type?: Encounter['type']): Visit[] =>
  call
    .table<Encounter>('ehr:encounters')
    .by('facilityId', call.facilityId)
    .filter(visit => (!type || visit.type === type) && isIn(visit.startedAt));

/** Nobody has begun to treat them yet. */
export const isWaiting = (visit: Visit): boolean =>
  visit.status === 'active' && ['arrived', 'triaged'].includes(statusOf(visit));

/** Minutes within which a doctor should see everybody. */
export const WAIT_TARGET = 30;

/** From the door to the doctor, of those whom one has seen; beside it who still waits, and for how long. */
export function emergencyWaits(call: Call, days: ReportDays) {
  const visits = visitsIn(call, days, 'ED');
  // The wait is kept beside its visit, because the hourly figures below need the hour of arrival
  // too.
  const seen = visits.flatMap(visit =>
    visit.treatmentStartedAt ? [{ visit, wait: minutes(visit.startedAt, visit.treatmentStartedAt) }] : [],
  );
  const waits = seen.map(({ wait }) => wait);
  // Measured up to this very moment, even when the period asked for is long past. Whoever left
  // untreated is neither seen nor waiting, so the two needn't add up to totalVisits.
  const waiting = visits
    .filter(isWaiting)
    .map(({ startedAt }) => minutes(startedAt, new Date().toISOString()));
  const { tz = 'UTC' } = call.query;
  // The hour is read off the clock of the asked time zone and made a number, since the lookup
  // below uses 0 to 23: a key of "08" would never match 8.
  const hourOf = (moment: string) => Number(wallTime(new Date(moment), tz).slice(11, 13));
  const byHour = groupsOf(seen, ({ visit }) => hourOf(visit.startedAt));
  // Averages and percentiles cover only those seen, while overTarget also counts those still
  // waiting. Waits of 10, 30 and 45 with somebody waiting for 50 make 2 over the target, as
  // exactly 30 is within it. With nobody waiting the longest wait is null, because Math.max of
  // nothing is -Infinity.
  const average = mean(waits);
  return {
    avgWaitMinutes: average,
    average,
    p50: percentile(waits, 50),
    p90: percentile(waits, 90),
    targetMinutes: WAIT_TARGET,
    overTarget: [...waits, ...waiting].filter(wait => wait > WAIT_TARGET).length,
    waiting: waiting.length,
    longestWaitMinutes: waiting.length > 0 ? Math.round(Math.max(...waiting)) : null,
    totalVisits: visits.length,
    totalPatients: visits.length,
    seen: seen.length,
    hourly: Array.from({ length: 24 }, (_, hour) => {
      // Visits are put under the hour they arrived, not the hour they were treated, and count here
      // only once seen.
      const own = byHour.get(hour) ?? [];
      return { hour, visits: own.length, avgWaitMinutes: mean(own.map(({ wait }) => wait)) };
    }),
  };
}

/** Each visit counts once: whoever is to be admitted and still waits for a bed is still there. */
export function emergencyOutcomes(visits: readonly Visit[]) {
  // Only finished visits are sorted by outcome. One marked as admitted but still active lands in
  // stillThere alone, which keeps it from counting twice.
  const over = visits.filter(({ status }) => status !== 'active');
  const having = (...states: string[]) => over.filter(visit => states.includes(statusOf(visit))).length;
  return {
    admitted: having('admitted'),
    wentHome: having('discharged'),
    leftWithoutTreatment: having('left_without_treatment', 'left_against_medical_advice'),
    died: having('deceased'),
    stillThere: visits.length - over.length,
  };
}

/** What becomes of those who come to the emergency department. */
export function emergencyFlow(call: Call, days: ReportDays) {
  const visits = visitsIn(call, days, 'ED');
  // A stay has a length only once it has ended, so those still there don't enter the average.
  const over = visits.filter(({ endedAt }) => endedAt);
  return {
    arrivals: visits.length,
    seenByDoctor: visits.filter(({ treatmentStartedAt }) => treatmentStartedAt).length,
    ...emergencyOutcomes(visits),
    avgStayMinutes: mean(over.map(({ startedAt, endedAt }) => minutes(startedAt, endedAt))),
  };
}

/** Who came into the wards and who went home: a death is no discharge, a move neither of both. */
export function admissionsAndDischarges(call: Call, days: ReportDays) {
  const admitted = visitsIn(call, days, 'IPD');
  // Chosen by the day of leaving, so somebody admitted before the period counts here though not
  // among the admissions.
  const left = dischargesIn(call, '', '~').filter(stay => stay.type === 'IPD' && days.isIn(stay.endedAt));
  const [came, gone] = [
    countsOf(admitted, stay => days.dayOf(stay.startedAt)),
    countsOf(left, stay => days.dayOf(stay.endedAt)),
  ];
  // DAY / MINUTE is 1440, the minutes of a day: a stay of 36 hours is 2160 / 1440 = 1.5 days.
  const stays = left.map(({ startedAt, endedAt }) => minutes(startedAt, endedAt) / (DAY / MINUTE));
  return {
    admissions: admitted.length,
    discharges: left.length,
    avgLos: mean(stays, 1),
    trend: eachDay(days).map(date => ({
      date,
      admissions: came.get(date) ?? 0,
      discharges: gone.get(date) ?? 0,
    })),
  };
}

const TYPES = { IPD: 'Inpatient', OPD: 'Outpatient', ED: 'Emergency' } as const;

export function visitsByType(call: Call, days: ReportDays) {
  const visits = visitsIn(call, days);
  // Day and type share one key, such as "2026-12-30 ED", so a single count serves the three
  // columns of the trend. The lookups below must spell it the same way.
  const byDay = countsOf(visits, visit => `${days.dayOf(visit.startedAt)} ${visit.type}`);
  const types = Object.entries(TYPES).map(([type, label]) => {
    const count = visits.filter(visit => visit.type === type).length;
    return { type: type.toLowerCase(), label, count };
  });
  return {
    total: visits.length,
    breakdown: types,
    trend: eachDay(days).map(date => ({
      date,
      inpatient: byDay.get(`${date} IPD`) ?? 0,
      outpatient: byDay.get(`${date} OPD`) ?? 0,
      emergency: byDay.get(`${date} ED`) ?? 0,
    })),
  };
}
