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

/** How far a request for blood is. */
export const TRANSFUSION_REQUEST_STATUSES = vocabulary({
  pending: ['Pending'],
  ready: ['Ready'],
  issued: ['Issued', 'info'],
  completed: ['Completed'],
  cancelled: ['Cancelled'],
  rejected: ['Rejected'],
});

/** Whether a unit goes with the patient's own blood. */
export const CROSSMATCH_RESULTS = vocabulary({
  compatible: ['Compatible', 'good'],
  incompatible: ['Incompatible', 'critical'],
  inconclusive: ['Inconclusive', 'warning'],
});
