import type { Call } from '#servers/kit/routes';
import { type DayFigures, figuresOf, hasReported } from '#servers/sample/surveillance/days';
import type { SurveillanceEventRow } from '#servers/sample/surveillance/events';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import { PROGRAMMES } from '#servers/sample/surveillance/programmes';
import { groupsOf } from '../reports/days';
import { addDays, daysOf, greenwichToday } from './period';
import { eventsOf, facilitiesOf, facilitiesOfDistricts } from './scope';

export interface Period {
  from: string;
  to: string;
}

const NOTHING: DayFigures = {
  opd: 0,
  ipd: 0,
  ed: 0,
  births: 0,
  deaths: 0,
  discharged: 0,
  inpatients: 0,
  critical: 0,
  referrals: 0,
  approved: 0,
  declined: 0,
  newPatients: 0,
  appointments: 0,
  registered: 0,
  triaged: 0,
  diagnosed: 0,
};
const NAMES = Object.keys(NOTHING) as (keyof DayFigures)[];

/** What all facilities of a request have told of each day; `null` where not one of them has reported. */
export function dailySums(call: Call, period: Period): { date: string; sums: DayFigures | null }[] {
  const facilities = facilitiesOf(call).filter(each => ['hospital', 'clinic'].includes(each.facilityType));
  return daysOf(call, period).map(({ date, day }) => {
    const told = facilities.flatMap(each => figuresOf(call.world.sample, each, day) ?? []);
    const sums = { ...NOTHING };
    for (const figures of told) for (const name of NAMES) sums[name] += figures[name];
    return { date, sums: told.length > 0 ? sums : null };
  });
}

export function totalsOf(call: Call, period: Period): DayFigures {
  const total = { ...NOTHING };
  for (const { sums } of dailySums(call, period)) for (const name of NAMES) total[name] += sums?.[name] ?? 0;
  return total;
}

type ToldDay = ReturnType<typeof daysOf>[number];

/**
 * What was counted in a period, and what as many usual days of the same facilities would have come to. A facility that has
 * fallen silent, or a day without reports, so looks like no decline; nor does the running day, unless it is asked for.
 */
export function besideUsual(call: Call, period: Period, before: Period, isRunningToo = false) {
  const days = daysOf(call, period).filter(({ date }) => isRunningToo || date < greenwichToday());
  const earlier = daysOf(call, before);
  const facilities = facilitiesOf(call).flatMap(facility => {
    const [now, usual] = [days, earlier].map(part => part.filter(({ day }) => hasReported(facility, day)));
    return now?.length && usual?.length ? [{ facility, now, usual }] : [];
  });
  return (count: (facility: ReportingFacility, days: ToldDay[]) => number) => ({
    now: sum(facilities, each => count(each.facility, each.now)),
    usual: sum(facilities, each => (count(each.facility, each.usual) * each.now.length) / each.usual.length),
  });
}

/** In per cent; nothing where nobody knows what is usual. */
export const changeFrom = ({ now, usual }: { now: number; usual: number }): number | undefined =>
  usual > 0 ? Math.round((now / usual - 1) * 1000) / 10 : undefined;

/** The same for the figures of the days themselves, beside as many days before. */
export function changesOf(call: Call, period: Period) {
  const days = daysOf(call, period).length;
  const before = { from: addDays(period.from, -days), to: addDays(period.from, -1) };
  const compare = besideUsual(call, period, before);
  return (of: (figures: DayFigures) => number) =>
    changeFrom(
      compare((facility, told) =>
        sum(told, ({ day }) => {
          const figures = figuresOf(call.world.sample, facility, day);
          return figures ? of(figures) : 0;
        }),
      ),
    );
}

/** Beds that people lie in by the last reports of the days before, of the beds of whoever has told. */
export function bedsInUse(call: Call, period: Period): { occupied: number; beds: number } {
  const days = daysOf(call, period).reverse();
  const told = facilitiesOf(call).flatMap(facility => {
    const last = days.find(({ day }) => figuresOf(call.world.sample, facility, day));
    const figures = last && figuresOf(call.world.sample, facility, last.day);
    return figures && facility.beds > 0 ? [{ occupied: figures.inpatients, beds: facility.beds }] : [];
  });
  return { occupied: sum(told, each => each.occupied), beds: sum(told, each => each.beds) };
}

export const sum = <T>(rows: readonly T[], of: (row: T) => number): number =>
  rows.reduce((total, row) => total + of(row), 0);

export const cases = (rows: readonly SurveillanceEventRow[]): number => sum(rows, row => row.countValue);

export const INDICATORS = new Map(
  PROGRAMMES.flatMap(programme => programme.indicators.map(each => [each.code, { ...each, programme }])),
);
export const diseaseOf = (event: SurveillanceEventRow) => INDICATORS.get(event.indicatorCode)?.disease;

/** How fresh the reports of a facility are, or were at a time: within a day, within three, or older. */
export function freshnessOf(
  { lastSubmittedAt }: Pick<ReportingFacility, 'lastSubmittedAt'>,
  at = Date.now(),
) {
  const hours = (at - Date.parse(lastSubmittedAt)) / 3_600_000;
  return hours <= 24 ? 'fresh' : hours <= 72 ? 'stale' : 'offline';
}

const USUAL_DAYS = 56;

/** From here on an area is told to be at risk. */
export const AT_RISK = 15;

export interface Risk {
  districtCode: string;
  /** The greatest surprise there. */
  indicatorCode: string;
  /** All that the district is at risk of, the gravest first. */
  indicatorCodes: string[];
  total: number;
  /** Cases a day before this period. */
  baselineMean: number;
  zScore: number;
  riskScorePercent: number;
}

/** The districts in which more people fell ill than usual, the greatest surprise first. */
export function outbreakRisks(call: Call, period: Period): Risk[] {
  const days = Math.max(1, daysOf(call, period).length);
  const before = { from: addDays(period.from, -USUAL_DAYS), to: addDays(period.from, -1) };
  const keyOf = (event: SurveillanceEventRow) => `${event.districtCode} ${event.indicatorCode}`;
  const isDisease = (event: SurveillanceEventRow) => diseaseOf(event) !== undefined;
  const facilities = facilitiesOfDistricts(call);
  const groupsIn = ({ from, to }: Period) =>
    groupsOf(eventsOf(call, from, to, facilities).filter(isDisease), keyOf);
  const [now, usual] = [groupsIn(period), groupsIn(before)];
  const risks = [...now].map(([key, events]) => {
    const [districtCode = '', indicatorCode = ''] = key.split(' ');
    const total = cases(events);
    const baselineMean = cases(usual.get(key) ?? []) / USUAL_DAYS;
    const expected = baselineMean * days;
    const zScore = (total - expected) / Math.sqrt(expected + 1);
    const riskScorePercent = Math.round(96 * (1 - Math.exp(-Math.max(0, zScore) / 9)));
    const round = (value: number) => Math.round(value * 10) / 10;
    return {
      districtCode,
      indicatorCode,
      indicatorCodes: [indicatorCode],
      total,
      baselineMean: round(baselineMean),
      zScore: round(zScore),
      riskScorePercent,
    };
  });
  const byScore = (a: Risk, b: Risk) => b.riskScorePercent - a.riskScorePercent || b.zScore - a.zScore;
  return [...groupsOf(risks, each => each.districtCode).values()]
    .map(own => {
      const [leading, ...others] = own.sort(byScore) as [Risk, ...Risk[]];
      const further = others.filter(each => each.riskScorePercent >= AT_RISK);
      return { ...leading, indicatorCodes: [leading, ...further].map(each => each.indicatorCode) };
    })
    .sort(byScore);
}
