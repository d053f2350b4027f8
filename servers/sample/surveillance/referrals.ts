/*
 * Rolls dice for every third facility, day by day and kind by kind, and turns each hit into a
 * surveillance event of the REFERRALS programme. The order of the loops settles which draw belongs
 * to which event, so a new kind or another span of days shifts what comes after it.
 */
import { type Sample, sampleId } from '#servers/kit/sample';
import { soFar } from '../soFar';
import { greenwichDay, hasReported } from './days';
import type { SurveillanceEventRow } from './events';
import { facilities } from './facilities';

/** How often a facility reports each of them in a day, and how many at once. */
const KINDS: [indicator: string, chance: number, most: number, note?: string][] = [
  ['REFERRALS_MADE', 0.5, 5],
  ['REFERRALS_COMPLETED', 0.4, 4],
  ['MISSED_APPOINTMENTS', 0.2, 3],
  ['SCREENING_MISSED_APPOINTMENTS', 0.05, 2],
  ['REFERRAL_ESCALATIONS', 0.03, 1, 'No answer within three days'],
  ['ACCESS_BARRIER_TRANSPORT', 0.12, 3, 'No boat until Monday'],
  ['ACCESS_BARRIER_COST', 0.08, 2],
  ['ACCESS_BARRIER_REPEAT_NOSHOW', 0.05, 1],
];
/**
 * Today counts as day 0, so the oldest day is 59 days back.
 */
const DAYS = 60;

/** Who was sent on, who arrived, and what kept the others from it. */
export function referralEvents(sample: Sample): SurveillanceEventRow[] {
  const dice = sample.dice('surveillance referrals');
  const rows: SurveillanceEventRow[] = [];
  for (const [at, facility] of facilities(sample).entries()) {
    // The position counts facilities of every type, so a clinic at position 4 is left out even if
    // those at 3 and 5 are pharmacies.
    if (!['hospital', 'clinic'].includes(facility.facilityType) || at % 3 !== 0) continue;
    const { facilityType, countryCode, regionCode, districtCode } = facility;
    for (let back = 0; back < DAYS; back += 1) {
      if (!hasReported(facility, -back)) continue;
      for (const [indicatorCode, chance, most, notes] of KINDS) {
        if (dice.next() > chance) continue;
        // The id comes from the position among the rows, so one event more or less renumbers those
        // behind it.
        rows.push({
          _id: sampleId('referral event', rows.length),
          sourceType: 'ehr',
          programCode: 'REFERRALS',
          indicatorCode,
          eventDate: greenwichDay(sample, -back),
          countValue: dice.int(1, most),
          severityFlag: false,
          facilityId: facility._id,
          facilityName: facility.name,
          facilityType,
          countryCode,
          regionCode,
          districtCode,
          status: 'processed',
          createdAt: soFar(sample.time(-back, 5, 10)),
          payload: { confidence: 90 },
          ...(notes && { notes }),
        });
      }
    }
  }
  return rows;
}
