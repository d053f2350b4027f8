/*
 * Makes up the daily tallies that four clinics send in, and translates a tally into surveillance
 * events. captures gives one row per clinic and day with the cases per condition; eventsOfCapture
 * takes such a row with its facility and returns one event for each condition that has an
 * indicator in a programme. Each event names its capture in derivedFrom.
 */
import type { GpCondition } from '#areas/surveillance/services/gpConditions';
import { type Sample, sampleId } from '#servers/kit/sample';
import { soFar } from '../soFar';
import { greenwichDay } from './days';
import type { SurveillanceEventRow } from './events';
import { facilities, type ReportingFacility } from './facilities';
import { PROGRAMMES } from './programmes';

export interface CaptureRow {
  _id: string;
  eventDate: string;
  facilityId?: string;
  facilityName?: string;
  clinicianName?: string;
  countryCode: string;
  programCode: string;
  indicatorCode: string;
  countValue: number;
  totalCases: number;
  /**
   * Cases by condition. countValue and totalCases both hold their sum, including conditions that
   * lead to no event.
   */
  tallies: Record<string, number>;
  notes?: string;
  createdAt: string;
}

/** What each condition counts for; of the others nobody keeps a programme. */
const INDICATORS: Partial<Record<GpCondition, string>> = {
  'Acute Respiratory Infection': 'FLU',
  'Influenza-like Illness': 'FLU',
  'Suspected Dengue': 'DENGUE',
  'Suspected Malaria': 'FEBRILE',
  'Watery Diarrhoea': 'DIARRHOEA',
  'Bloody Diarrhoea': 'DIARRHOEA',
  'Fever and Rash': 'MEASLES',
  'Cough for over Two Weeks': 'TB',
  'High Blood Pressure': 'NCD',
  Diabetes: 'NCD',
};

/**
 * In the order of the four clinics, one for each.
 */
const CLINICIANS = ['Dr Francis Kep', 'Dr Anna Wau', 'Dr Moses Ila', 'Dr Helen Sapu'];
/**
 * Skin Infection has no indicator, so it adds to the total but gives no event.
 */
const USUAL: GpCondition[] = [
  'Acute Respiratory Infection',
  'Influenza-like Illness',
  'Watery Diarrhoea',
  'Skin Infection',
  'Suspected Malaria',
  'High Blood Pressure',
];

const totalOf = (tallies: Record<string, number>) =>
  Object.values(tallies).reduce((sum, count) => sum + count, 0);

/** Six weeks of tallies of four practices; one of them has sent two for today. */
export function captures(sample: Sample): CaptureRow[] {
  const dice = sample.dice('gp captures');
  // At least four clinics must pass, as they are picked by position without a check.
  const clinics = facilities(sample).filter(
    each => each.facilityType === 'clinic' && each.countryCode === 'PG' && each.reportedUntil === 0,
  );
  // Three tallies for today, then one for each of the 42 days before.
  const days = [0, 0, 0, ...Array.from({ length: 42 }, (_, back) => -1 - back)];
  return days.map((day, at) => {
    // The first two belong to the same clinic. From then on the clinics take turns, so each comes
    // up every fourth day.
    const place = at < 2 ? 0 : at % 4;
    const facility = clinics[place]!;
    // All six conditions are drawn for before the first count is. If none is left, the tally
    // becomes two injuries, so that no capture is empty.
    const counted = USUAL.filter(() => dice.next() > 0.35).map(condition => [condition, dice.int(1, 7)]);
    const tallies = Object.fromEntries(counted.length > 0 ? counted : [['Injury', 2]]);
    const totalCases = totalOf(tallies);
    return {
      _id: sampleId('gp capture', at),
      eventDate: greenwichDay(sample, day),
      facilityId: facility._id,
      facilityName: facility.name,
      clinicianName: CLINICIANS[place],
      countryCode: 'PG',
      programCode: 'GP_CAPTURE',
      indicatorCode: 'GP_DAILY_TALLY',
      countValue: totalCases,
      totalCases,
      tallies,
      ...(at === 1 && { notes: 'Patients of the afternoon' }),
      createdAt: soFar(sample.time(day, at === 1 ? 13 : 10, 40)),
    };
  });
}

/** The events that a tally stands for, so that its cases count among all others. */
export function eventsOfCapture(
  capture: CaptureRow,
  facility: ReportingFacility | undefined,
): SurveillanceEventRow[] {
  if (!facility) return [];
  const { facilityType, countryCode, regionCode, districtCode } = facility;
  // A tally of 3 Watery Diarrhoea and 2 Skin Infection has a total of 5 but gives a single event,
  // DIARRHOEA with 3.
  return Object.entries(capture.tallies).flatMap(([condition, countValue]) => {
    const indicatorCode = INDICATORS[condition as GpCondition];
    const programme = PROGRAMMES.find(({ indicators }) =>
      indicators.some(each => each.code === indicatorCode),
    );
    if (!indicatorCode || !programme) return [];
    // The id is made of capture and condition, not of the indicator. Acute Respiratory Infection
    // and Influenza-like Illness both count as FLU and so remain two events.
    return {
      _id: sampleId('gp event', `${capture._id} ${condition}`),
      sourceType: 'gp_mobile',
      programCode: programme.code,
      indicatorCode,
      eventDate: capture.eventDate,
      countValue,
      severityFlag: indicatorCode === 'MEASLES',
      facilityId: facility._id,
      facilityName: facility.name,
      facilityType,
      countryCode,
      regionCode,
      districtCode,
      status: 'processed',
      createdAt: capture.createdAt,
      payload: {
        captureMode: 'gp_quick_capture',
        derivedFrom: capture._id,
        syndrome: condition,
        confidence: 70,
      },
    };
  });
}
