/*
 * Turns the server's answer on referral figures into one flat object of totals with two lists of
 * rows, by country and by facility. Totals lie nested in `kpis` and are picked by path, whereas
 * rows carry their figures flat and share one reader.
 */
import { expectList, expectRecord, type Fields, inside } from '#core/kit/answers';
import { number, type RecordBy, recordReader, reference, text } from '#core/kit/records';

const figures = {
  sent: number('sent'),
  closedLoopRate: number('closedLoopRate'),
  counterReferralRate: number('counterReferralRate'),
  acceptanceRate: number('acceptanceRate'),
  bypassRate: number('bypassRate'),
  emergencyTriageMedianHours: number('emergencyTriageMedianHours'),
  externalOverdue: number('externalOverdue'),
};

/**
 * Serves both lists, so a row has the facility and the country fields in its type whichever list
 * it comes from.
 */
const row = recordReader('row', {
  facilityId: reference('facilityId', 'facility'),
  facilityName: text('facilityName'),
  countryCode: text('countryCode'),
  ...figures,
});
export type ReferralKpiRow = RecordBy<typeof row>;

/** How referrals between facilities went, as the health authorities read it. */
export function platformKpisOf(answer: unknown) {
  const { kpis, truncated, byCountry, byFacility } = expectRecord(answer);
  const totals = expectRecord(kpis);
  // Joins the names to a dotted path into the totals: `at('volume', 'sent')` reads "volume.sent",
  // that is `kpis.volume.sent`.
  const at = (...names: string[]) => number(names.join('.'))(totals);
  return {
    sent: at('volume', 'sent'),
    closedLoopRate: at('closedLoop', 'rate'),
    receivedBackRate: at('counterReferral', 'receivedBackRate'),
    emergencyTriageHours: number('emergency.median')(inside(inside(totals.triage).hoursToTriage)),
    issuedOutside: at('external', 'issued'),
    overdueOutside: at('external', 'overdue'),
    /** The server has counted only so many. */
    truncated: truncated === true,
    byCountry: expectList<Fields>(byCountry).map(row),
    byFacility: expectList<Fields>(byFacility).map(row),
  };
}
export type PlatformReferralKpis = ReturnType<typeof platformKpisOf>;
