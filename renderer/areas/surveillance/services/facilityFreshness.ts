import { code, flag, type RecordBy, recordReader, text } from '#core/kit/records';

/** How recently a facility has reported, and under which names the server sends it. */
export const facilityFreshnessOf = recordReader(
  'facility',
  {
    facilityId: text('facilityId', 'facility.id', 'facility._id'),
    facilityName: text('facilityName', 'name'),
    facilityType: code('facilityType'),
    regionCode: text('regionCode'),
    districtCode: text('districtCode'),
    /** fresh, stale, offline: the server decides. */
    status: code('status', 'coverageStatus', 'freshnessStatus'),
    lastSubmittedAt: text('lastSubmittedAt', 'lastReceivedAt', 'lastReportedAt'),
    /** The server's own words for how long ago that was. */
    lastSubmittedAgo: text('lastSubmittedAgo', 'lastSubmittedAge'),
    synced: flag('synced'),
  },
  'facilities',
);
export type FacilityFreshnessItem = RecordBy<typeof facilityFreshnessOf>;
