import { type Dice, type Sample, sampleId } from '#servers/kit/sample';
import { captures, eventsOfCapture } from './captures';
import { greenwichDay, hasReported } from './days';
import { type FacilityType, facilities } from './facilities';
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

export const DAYS_OF_EVENTS = 365;

/** Dengue rises in Morobe since four weeks, and follows to Port Moresby and Madang. */
const OUTBREAK: Record<string, number> = { MPL: 70, NCD: 14, MPM: 8 };

function dengueFactor(districtCode: string, day: number): number {
  const most = OUTBREAK[districtCode];
  // The cases double each week.
  return most && day >= -28 ? 1 + (most - 1) * 2 ** (day / 7) : 1;
}

/** How many came where `expected` come on average. */
function count(dice: Dice, expected: number): number {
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
  const dice = sample.dice('surveillance events');
  const dates = Array.from({ length: DAYS_OF_EVENTS }, (_, back) => ({
    day: -back,
    date: greenwichDay(sample, -back),
    createdAt: sample.time(-back, 5, 10),
  }));
  const indicators = PROGRAMMES.flatMap(programme =>
    programme.indicators.map(indicator => ({ ...indicator, programCode: programme.code })),
  );
  const rows: SurveillanceEventRow[] = [];
  for (const facility of facilities(sample)) {
    const { facilityType, countryCode, regionCode, districtCode } = facility;
    if (facilityType !== 'hospital' && facilityType !== 'clinic') continue;
    const size = facilityType === 'hospital' ? 4 : 1;
    const place = { facilityType, countryCode, regionCode, districtCode };
    for (const { day, date, createdAt } of dates) {
      if (!hasReported(facility, day)) continue;
      for (const { code, programCode, rate, icd10Code } of indicators) {
        const factor = code === 'DENGUE' ? dengueFactor(districtCode, day) : 1;
        const countValue = count(dice, rate * size * factor);
        if (countValue === 0) continue;
        rows.push({
          _id: sampleId('surveillance event', rows.length),
          sourceType: dice.pick(SOURCES),
          programCode,
          indicatorCode: code,
          eventDate: date,
          countValue,
          severityFlag: code === 'MEASLES' || (code === 'DENGUE' && countValue > 4),
          facilityId: facility._id,
          facilityName: facility.name,
          ...place,
          status: 'processed',
          createdAt,
          payload: { ...(icd10Code && { icd10Code }), confidence: dice.int(62, 99) },
        });
      }
    }
  }
  const places = new Map(facilities(sample).map(each => [each._id, each]));
  const derived = captures(sample).flatMap(each => eventsOfCapture(each, places.get(each.facilityId!)));
  return [...rows, ...derived, ...referralEvents(sample)];
}
