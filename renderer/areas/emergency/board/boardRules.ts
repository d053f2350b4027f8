import { asText, firstOf, idOf, isRecord } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { OPEN_ED_VISIT_STATUSES } from '../services/emergencyRules';
import type { EmergencyVisit } from '../services/emergencyService';
import type { LeavingPatient } from '../shared/emergencyTypes';
import { levelOf } from '../vocabulary';

export const OPEN_STATUSES = OPEN_ED_VISIT_STATUSES.join(',');

/** A triage that waits on this device has been done all the same: nobody should do it again. */
export const statusOf = (visit: EmergencyVisit): string => {
  const status = asText(visit.status).toLowerCase();
  return status === 'arrived' && visit.triageTime ? 'triaged' : status;
};

export const patientIdOfVisit = (visit: EmergencyVisit): string =>
  asText(firstOf(visit.patientId, idOf(visit.patient)));

/** Registered on this device, and not sent yet: nobody else knows of it. */
export const isWaiting = (visit: EmergencyVisit): boolean => Boolean(visit._isLocal);

/** A quick registration that waits here carries its level under the name that the server asks for. */
export const levelOfVisit = (visit: EmergencyVisit): number | undefined =>
  levelOf(firstOf(visit.priority, visit.triageLevel));

const typedName = ({ firstName, lastName }: EmergencyVisit) =>
  [firstName, lastName].map(asText).filter(Boolean).join(' ');

/** Whom the visit is about, in the shape of a patient. */
export const personOf = (visit: EmergencyVisit) => ({
  mrn: visit.mrn,
  name: visit.patientName || typedName(visit) || (visit.unidentified ? 'Unidentified person' : undefined),
  ...(isRecord(visit.patient) && visit.patient),
  _id: patientIdOfVisit(visit),
  id: patientIdOfVisit(visit),
});

export const cameAt = (visit: EmergencyVisit): string =>
  asText(firstOf(visit.arrivalDate, visit.createdAt, visit._createdAt));

/** Most urgent first; whoever nobody has judged stands above all but the critical. Then the longest wait. */
export function byUrgency(visits: readonly EmergencyVisit[]): EmergencyVisit[] {
  const rank = (visit: EmergencyVisit) => levelOfVisit(visit) ?? 1.5;
  const came = (visit: EmergencyVisit) => parseMoment(cameAt(visit))?.getTime() ?? 0;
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
  emergencyVisitId: idOf(visit) || asText(visit.emergencyId),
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
