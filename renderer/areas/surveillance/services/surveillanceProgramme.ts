/*
 * Turns what the server sends about programmes, their indicators and their performance this month
 * into records with one set of names for the screens. Each table pairs a screen's field with the
 * names under which the server may send it, and `recordReader` makes a reader of the table. The
 * types are derived from those readers, so a field added to a table appears in its type as well.
 * Programmes have two readers, because the performance answer nests its figures under `coverage`
 * and `primaryMetric`.
 */
import type { Fields } from '#core/kit/answers';
import { code, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';

/**
 * Stands apart from the table so that `indicatorCount` can try it first and fall back to counting
 * the list.
 */
const counted = number('indicatorCount', 'indicatorsCount');

/** What screens know of a programme of surveillance, and under which names the server sends it. */
export const SURVEILLANCE_PROGRAMME = {
  name: text('name', 'programName'),
  code: text('code', 'programCode'),
  description: text('description'),
  /** NCD, Communicable, MCH, Injury, Other */
  category: text('category'),
  /** weekly, monthly; some programmes have "daily_weekly" */
  reportingFrequency: text('reportingFrequency'),
  status: text('status'),
  // A count that the server sends wins, even zero, since `??` passes over only null and undefined:
  // a count of 0 beside three listed indicators stays 0. Without a count the three give 3. With
  // neither it is undefined, so that "not known" is not shown as zero.
  indicatorCount: (programme: Fields) =>
    counted(programme) ?? (Array.isArray(programme.indicators) ? programme.indicators.length : undefined),
  createdAt: text('createdAt', 'created_at'),
  updatedAt: text('updatedAt', 'updated_at'),
  facilitiesReporting: text('facilitiesReporting'),
  sub: text('sub'),
};

/**
 * Gets "programs" and "programmes" besides the table, the same two names as
 * `programmePerformanceOf`, which also reads programmes. A new spelling has to be added to both.
 */
export const surveillanceProgrammeOf = recordReader(
  'programme',
  SURVEILLANCE_PROGRAMME,
  'programs',
  'programmes',
);
/**
 * Follows the table above: renaming a field there shows up as a type error wherever the old name
 * is used.
 */
export type SurveillanceProgramme = RecordBy<typeof surveillanceProgrammeOf>;

/** What facilities report for a programme, and what rules watch. */
export const SURVEILLANCE_INDICATOR = {
  programId: reference('programId', 'program', 'programme'),
  name: text('name', 'indicatorName'),
  code: text('code', 'indicatorCode'),
  type: text('type'),
  unit: text('unit'),
  frequency: text('frequency'),
  baseline: text('baseline'),
  numeratorDefinition: text('numeratorDefinition'),
  denominatorDefinition: text('denominatorDefinition'),
  status: text('status'),
};

/**
 * Unlike the readers of programmes it is given no further names after the table.
 */
export const surveillanceIndicatorOf = recordReader('indicator', SURVEILLANCE_INDICATOR);
/**
 * An indicator points to its programme by `programId`, which is read from any of three names.
 */
export type SurveillanceIndicator = RecordBy<typeof surveillanceIndicatorOf>;

/** How a programme stands this month, beside the last one. */
export const programmePerformanceOf = recordReader(
  'programme',
  {
    name: text('name', 'programName', 'code'),
    code: text('code', 'programCode'),
    performanceStatus: code('performanceStatus'),
    percent: number('coverage.percent'),
    reporting: number('coverage.reporting'),
    total: number('coverage.total'),
    value: number('primaryMetric.value'),
    valueLabel: text('primaryMetric.label'),
    momDirection: code('primaryMetric.momDirection'),
    momChangePct: number('primaryMetric.momChangePct'),
    lastMonthValue: number('primaryMetric.lastMonthValue'),
    activeAlerts: number('activeAlerts'),
    indicatorCount: number('indicatorCount'),
  },
  'programs',
  'programmes',
);
/**
 * Not interchangeable with `SurveillanceProgramme`: `name` falls back to the code here, the state
 * is `performanceStatus` instead of `status`, and `indicatorCount` is only what the server sent,
 * without counting a list.
 */
export type ProgrammePerformanceRecord = RecordBy<typeof programmePerformanceOf>;
