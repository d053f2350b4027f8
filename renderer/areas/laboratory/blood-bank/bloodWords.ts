import { vocabulary } from '#ui/badges/vocabulary';

/** What has become of a unit of blood. */
export const BLOOD_UNIT_STATUSES = vocabulary({
  available: ['Available'],
  reserved: ['Reserved'],
  issued: ['Issued', 'info'],
  quarantined: ['Quarantined'],
  discarded: ['Discarded', 'critical'],
  expired: ['Expired'],
});

/** Whether a unit goes with the patient's own blood. */
export const CROSSMATCH_RESULTS = vocabulary({
  compatible: ['Compatible', 'good'],
  incompatible: ['Incompatible', 'critical'],
  inconclusive: ['Inconclusive', 'warning'],
});
