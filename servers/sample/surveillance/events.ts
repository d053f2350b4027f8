/*
 * Draws a year of case counts for hospitals and clinics by facility, day and indicator, then adds
 * the fixed clusters and the rows that captures and referrals give rise to. Row ids come from the
 * position in the list, and all random values from one dice, so the order of the loops decides
 * both. Days are offsets from today, 0 or negative, until they are written as dates.
 */
import { type Dice, type Sample, sampleId } from '#servers/kit/sample';
import { soFar } from '../soFar';
import { captures, eventsOfCapture } from './captures';
import { greenwichDay, hasReported } from './days';
import { type FacilityType, facilities, type ReportingFacility } from './facilities';
import { PROGRAMMES } from './programmes';
import { referralEvents } from './referrals';

export interface SurveillanceEventRow {
  _id: string;
  sourceType: string;
  programCode: string;
  indicatorCode: string;
  eventDate: string;
  countValue: number;
  severityFlag: boolean;
  facilityId: string;
  facilityName: string;
  facilityType: FacilityType;
  countryCode: string;
  regionCode: string;
  districtCode: string;
  status: string;
  notes?: string;
  /** The event that tells of the same case. */
  duplicateOf?: string;
  createdAt: string;
  payload: {
    icd10Code?: string;
    confidence: number;
    captureMode?: string;
    derivedFrom?: string;
    syndrome?: string;
  };
}

/**
 * Today counts as one of them, so the days run from 0 to -364, and a cluster must lie within that
 * span.
 */
const DAYS_OF_EVENTS = 365;

/** Dengue rises in Morobe since four weeks, and follows to Port Moresby and Madang. */
const OUTBREAK: Record<string, number> = { MPL: 70, NCD: 14, MPM: 8 };

/**
 * With 70 for MPL the factor is 70 today, 1 + 69 / 2 = 35.5 a week ago and about 5.3 on day -28;
 * before that, and in districts not listed, it is 1.
 */
function dengueFactor(districtCode: string, day: number): number {
  const most = OUTBREAK[districtCode];
  // The cases double each week.
  return most && day >= -28 ? 1 + (most - 1) * 2 ** (day / 7) : 1;
}

/** Further cases of a day, for which rules have raised alerts. */
const CLUSTERS: readonly [district: string, indicator: string, day: number, cases: number][] = [
  ['WPD', 'MEASLES', -1, 3],
  ['GPK', 'DIARRHOEA', -1, 6],
  ['NCD', 'FLU', -1, 7],
  ['TUA', 'FLU', -1, 5],
  ['EHG', 'DIARRHOEA', -7, 5],
  ['CPM', 'FLU', -8, 6],
  ['FAA', 'DIARRHOEA', -13, 4],
  ['ESW', 'FEBRILE', -19, 4],
  ['MBA', 'DIARRHOEA', -24, 6],
];

/** How many came where `expected` come on average. */
function count(dice: Dice, expected: number): number {
  // Knuth's way to draw a Poisson number: divide by random numbers until the quotient reaches 1.
  // With 1 expected, 0.37 over 0.5 gives 0.74, and that over 0.6 gives 1.23, so one case. The mean
  // is capped at 40.
  let left = Math.exp(-Math.min(expected, 40));
  let found = -1;
  do {
    found += 1;
    left /= Math.max(dice.next(), 1e-9);
  } while (left < 1);
  return found;
}

const SOURCES = ['ehr', 'ehr', 'ehr', 'ehr', 'lis', 'pharmacy'];

/** A year of what the facilities have reported, a row for each indicator that had cases on a day. */
export function events(sample: Sample): SurveillanceEventRow[] {
  // A count takes one draw more than the cases it finds, so another indicator, day or facility
  // shifts all draws that follow.
  const dice = sample.dice('surveillance events');
  const dates = Array.from({ length: DAYS_OF_EVENTS }, (_, back) => ({
    day: -back,
    date: greenwichDay(sample, -back),
    createdAt: soFar(sample.time(-back, 5, 10)),
  }));
  const indicators = PROGRAMMES.flatMap(programme =>
    programme.indicators.map(indicator => ({ ...indicator, programCode: programme.code })),
  );
  const rows: SurveillanceEventRow[] = [];
  const tell = (
    { _id, name, facilityType, countryCode, regionCode, districtCode }: ReportingFacility,
    { code, programCode, icd10Code }: (typeof indicators)[number],
    { date, createdAt }: (typeof dates)[number],
    { countValue, sourceType, confidence }: { countValue: number; sourceType: string; confidence: number },
  ) =>
    rows.push({
      _id: sampleId('surveillance event', rows.length),
      sourceType,
      programCode,
      indicatorCode: code,
      eventDate: date,
      countValue,
      severityFlag: code === 'MEASLES' || (code === 'DENGUE' && countValue > 4),
      facilityId: _id,
      facilityName: name,
      facilityType,
      countryCode,
      regionCode,
      districtCode,
      status: 'processed',
      createdAt,
      payload: { ...(icd10Code && { icd10Code }), confidence },
    });
  const reporting = new Map<string, ReportingFacility>();
  for (const facility of facilities(sample)) {
    const { facilityType, districtCode } = facility;
    if (facilityType !== 'hospital' && facilityType !== 'clinic') continue;
    // The last facility of a district that is up to date wins, and receives the district's cluster
    // below.
    if (facility.reportedUntil === 0) reporting.set(districtCode, facility);
    const size = facilityType === 'hospital' ? 4 : 1;
    for (const date of dates) {
      if (!hasReported(facility, date.day)) continue;
      for (const indicator of indicators) {
        const factor = indicator.code === 'DENGUE' ? dengueFactor(districtCode, date.day) : 1;
        const countValue = count(dice, indicator.rate * size * factor);
        // A missing row can thus mean no cases or no report.
        if (countValue === 0) continue;
        tell(facility, indicator, date, {
          countValue,
          sourceType: dice.pick(SOURCES),
          confidence: dice.int(62, 99),
        });
      }
    }
  }
  // These come on top of the drawn rows. The assertions hold only while the district has an
  // up-to-date hospital or clinic and a programme knows the indicator.
  for (const [district, code, day, countValue] of CLUSTERS)
    tell(reporting.get(district)!, indicators.find(each => each.code === code)!, dates[-day]!, {
      countValue,
      sourceType: 'ehr',
      confidence: 88,
    });
  const places = new Map(facilities(sample).map(each => [each._id, each]));
  const derived = captures(sample).flatMap(each => eventsOfCapture(each, places.get(each.facilityId!)));
  return [...rows, ...derived, ...referralEvents(sample)];
}
