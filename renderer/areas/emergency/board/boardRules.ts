import { needsTriage, OPEN_ED_VISIT_STATUSES } from '../services/emergencyRules';
import type { EmergencyVisit } from '../services/emergencyService';
import type { LeavingPatient } from '../shared/emergencyTypes';
import { levelOf } from '../vocabulary';

export const OPEN_STATUSES = OPEN_ED_VISIT_STATUSES.join(',');

/** A triage that waits on this device has been done all the same: nobody should do it again. */
export const statusOf = (visit: EmergencyVisit): string => {
  if (visit.status === 'arrived' && visit.triageTime) return 'triaged';
  return needsTriage(visit) ? 'arrived' : visit.status;
};

/** Registered on this device, and not sent yet: nobody else knows of it. */
export const isWaiting = (visit: EmergencyVisit): boolean => Boolean(visit._isLocal);

export const levelOfVisit = ({ priority }: EmergencyVisit): number | undefined => levelOf(priority);

/** Whom the visit is about, in the shape of a patient. */
export const personOf = ({ patientId, patientName, mrn, patient }: EmergencyVisit) => ({
  mrn,
  name: patientName,
  ...patient,
  _id: patientId,
  id: patientId,
});

export type BoardTab = 'all' | 'arrived' | 'seen' | 'admitted';

export const inTab = (visit: EmergencyVisit, tab: BoardTab): boolean => {
  const status = statusOf(visit);
  if (tab === 'all') return true;
  if (tab === 'seen') return !['arrived', 'admitted'].includes(status);
  return status === tab;
};

/** What the discharge needs to know of a row. */
export const leavingOf = (visit: EmergencyVisit): LeavingPatient => ({
  ...personOf(visit),
  type: 'ED',
  emergencyVisitId: visit._id,
  arrivalDate: visit.arrivalDate,
  // The ward knows from the start whom to call.
  doctorId: visit.doctorId,
  doctorName: visit.doctorName,
});
