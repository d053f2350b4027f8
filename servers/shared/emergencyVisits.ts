import type { Encounter } from '../sample/encounters';

/** The emergency department has words of its own for how far a visit is. */
export const statusOf = (visit: Encounter): string =>
  String(visit.edStatus ?? (visit.status === 'active' ? 'treatment_in_progress' : 'discharged'));

export const numberOf = (visit: { _id: string }): string => `ED-${visit._id.slice(0, 6).toUpperCase()}`;
