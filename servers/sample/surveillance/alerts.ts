/*
 * Turns a fixed table of alerts into rows whose figures are counted from the stored surveillance
 * events. The table alone decides which alerts exist, how severe they are and how far they have
 * been handled; the counts only fill in the observed and the usual value and the texts. The events
 * must therefore be in the sample before this runs.
 */
import { type Sample, sampleId } from '#servers/kit/sample';
import { soFar } from '../soFar';
import { AREAS } from './areas';
import { greenwichDay } from './days';
import type { SurveillanceEventRow } from './events';
import { PROGRAMMES } from './programmes';

/**
 * The rows made here leave out districtCode, grownAt and raisedValue.
 */
export interface AlertRow {
  _id: string;
  title: string;
  description: string;
  programCode: string;
  indicatorCode: string;
  countryCode: string;
  regionCode: string;
  /** Where a single facility is watched, the district that it lies in. */
  districtCode?: string;
  /** Where the cases are: of a rule for the whole country, these districts hear of it. */
  districtCodes?: string[];
  geographyCode: string;
  geographyLevel: string;
  severity: string;
  status: string;
  observedDate: string;
  observedValue: number;
  baselineValue: number;
  createdAt: string;
  /** When further cases were found, and how many there were at first. */
  grownAt?: string;
  raisedValue?: number;
}

type Raised = [district: string, indicator: string, severity: string, status: string, daysAgo: number];

/**
 * Each district must be in AREAS and each indicator in one of the PROGRAMMES, as the lookups below
 * have no fallback. The position makes the id, so a row put in the middle renames all that follow.
 */
const RAISED: Raised[] = [
  ['WPD', 'MEASLES', 'critical', 'new', 0],
  ['MPL', 'DENGUE', 'critical', 'new', 0],
  ['GPK', 'DIARRHOEA', 'alert', 'new', 0],
  ['NCD', 'FLU', 'watch', 'new', 0],
  ['NCD', 'DENGUE', 'alert', 'acknowledged', 3],
  ['MPM', 'DENGUE', 'alert', 'acknowledged', 4],
  ['MPL', 'DENGUE', 'critical', 'investigating', 5],
  ['EHG', 'DIARRHOEA', 'alert', 'investigating', 6],
  ['CPM', 'FLU', 'watch', 'investigating', 7],
  ['MPL', 'DENGUE', 'alert', 'resolved', 14],
  ['ESW', 'FEBRILE', 'watch', 'resolved', 18],
  ['MBA', 'DIARRHOEA', 'alert', 'resolved', 23],
  ['TUA', 'FLU', 'watch', 'new', 0],
  ['FAA', 'DIARRHOEA', 'alert', 'resolved', 12],
];

/**
 * A date without a time is read as midnight UTC. Formatted in a zone west of Greenwich, it would
 * show the day before.
 */
const dayText = (day: string) =>
  new Date(day).toLocaleDateString('en-GB', { day: 'numeric', month: 'short', timeZone: 'UTC' });

/** What the rules have found, with the cases of that day and the usual number. */
export function alerts(sample: Sample): AlertRow[] {
  const events = sample.rows<SurveillanceEventRow>('surveillance/events');
  return RAISED.map(([district, indicatorCode, severity, status, daysAgo], at) => {
    const area = AREAS.find(each => each.code === district)!;
    const programme = PROGRAMMES.find(each => each.indicators.some(one => one.code === indicatorCode))!;
    const indicator = programme.indicators.find(each => each.code === indicatorCode)!;
    // An alert is about the day before it was raised: with daysAgo 0 that is yesterday, with 5 it
    // is six days ago.
    const day = greenwichDay(sample, -daysAgo - 1);
    // Starts 56 days before the observed day, the same number that the baseline divides by.
    const since = greenwichDay(sample, -daysAgo - 57);
    // Dates are compared as text, which needs both sides in the same year-month-day form.
    const own = events.filter(
      event =>
        event.districtCode === district &&
        event.indicatorCode === indicatorCode &&
        event.eventDate >= since &&
        event.eventDate <= day,
    );
    const count = (rows: typeof own) => rows.reduce((sum, event) => sum + event.countValue, 0);
    const observedValue = count(own.filter(event => event.eventDate === day));
    // The observed day is left out, so that an outbreak does not raise its own baseline. Days
    // without an event count as zero: 100 cases over the 56 days give 1.79, rounded to 1.8.
    const baselineValue = Math.round((count(own.filter(event => event.eventDate < day)) / 56) * 10) / 10;
    // Measles is raised for the whole country: for 'WPD' the geography becomes 'PG', and the
    // district is kept only in districtCodes.
    const isSingle = indicatorCode === 'MEASLES';
    return {
      _id: sampleId('surveillance alert', at),
      title: isSingle
        ? `${indicator.name}, ${observedValue} cases`
        : `${indicator.name} above ${severity === 'critical' ? 'threshold' : 'baseline'}`,
      description: isSingle
        ? `${area.name} · one case is enough`
        : `${area.name} · ${observedValue} cases on ${dayText(day)}, usual ${baselineValue}`,
      programCode: programme.code,
      indicatorCode,
      countryCode: area.countryCode,
      // One rule watches the whole country for it.
      ...(isSingle
        ? {
            regionCode: '',
            districtCodes: [district],
            geographyCode: area.countryCode,
            geographyLevel: 'country',
          }
        : { regionCode: area.regionCode, geographyCode: district, geographyLevel: 'district' }),
      severity,
      status,
      observedDate: day,
      observedValue,
      baselineValue,
      createdAt: soFar(sample.time(-daysAgo, isSingle ? 6 : 5, isSingle ? 12 : 0)),
    };
  });
}
