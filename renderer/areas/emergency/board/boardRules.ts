import { asText } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { criticalFindings } from '../services/criticalFindings';
import { OPEN_ED_VISIT_STATUSES } from '../services/emergencyRules';
import type { EmergencyVisit } from '../services/emergencyService';
import type { LeavingPatient } from '../shared/emergencyTypes';
import { levelOf } from '../vocabulary';

export const OPEN_STATUSES = OPEN_ED_VISIT_STATUSES.join(',');

/** A triage that waits on this device has been done all the same: nobody should do it again. */
export const statusOf = (visit: EmergencyVisit): string => {
  return visit.status === 'arrived' && visit.triageTime ? 'triaged' : visit.status;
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

/**
 * Most urgent first; whoever has critical values, and then whoever was judged by nobody, stands above all but the first
 * level. Then the longest wait.
 */
export function byUrgency(visits: readonly EmergencyVisit[]): EmergencyVisit[] {
  const rank = (visit: EmergencyVisit) => {
    const level = levelOfVisit(visit) ?? 1.5;
    return level > 1.4 && criticalFindings(visit).length > 0 ? 1.4 : level;
  };
  const came = (visit: EmergencyVisit) => parseMoment(visit.arrivalDate)?.getTime() ?? 0;
  return visits.toSorted((a, b) => rank(a) - rank(b) || came(a) - came(b));
}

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
});

/** "2 h 10 min" since somebody came. */
export function waitText(arrival: unknown, now = Date.now()): string {
  const came = parseMoment(asText(arrival))?.getTime();
  if (came === undefined) return '—';
  const minutes = Math.max(0, Math.floor((now - came) / 60_000));
  const hours = Math.floor(minutes / 60);
  return hours === 0 ? `${minutes} min` : `${hours} h ${minutes % 60} min`;
}
