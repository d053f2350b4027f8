/*
 * Builds the list row for a patient who was just added, whether newly registered or found as an
 * existing one. Both builders spread their source first and then set ids, avatar and placeholders,
 * so the order of the properties decides which value wins.
 */
import { createUuid } from '#core/offline/offlineWrites';
import { type Patient, platformIdOf } from '../services/patient';
import type { NewPatient } from '../services/patientRegistry';
import { type AddedPatient, PLACEHOLDER_AVATAR } from '../shared/lastAddedPatient';

/**
 * Looks like 'TEMP-1A2B3C4D'. Only eight hex digits of the UUID are kept, so it is less surely
 * unique than a full one.
 */
export const temporaryId = (): string => `TEMP-${createUuid().slice(0, 8).toUpperCase()}`;

const UNKNOWN = {
  doctor: 'Not Assigned',
  type: 'OPD',
  status: 'Active',
  ward: 'N/A',
  diagnosis: 'N/A',
  medications: 'N/A',
  procedure: 'N/A',
  vitals: 'N/A',
  pastClinic: 'N/A',
  pastMedications: 'None',
};

export const isLocalRecord = ({ _isLocal, _offlineQueued }: Patient): boolean =>
  Boolean(_isLocal || _offlineQueued);

interface Created {
  /** What was sent. */
  body: NewPatient;
  record: Patient;
  displayId: string;
  avatar?: string;
}

/** The row of somebody who was just registered, until a list brings the server's. */
export const rowOfCreated = ({ body, record, displayId, avatar }: Created): AddedPatient => ({
  ...body,
  id: record._id || String(Date.now()),
  patientId: displayId,
  veltoId: displayId,
  _id: record._id,
  _isLocal: isLocalRecord(record),
  avatar: avatar || PLACEHOLDER_AVATAR,
  name: [body.firstName, body.lastName].filter(Boolean).join(' '),
  ...UNKNOWN,
  location: body.village || 'N/A',
});

/** The row of somebody who was a patient already, elsewhere or here. */
export function rowOfExisting(found: Patient): AddedPatient {
  // Falls back step by step so that the row has something to display. `veltoId` below does not use
  // this value, so a record id or temporary id from here does not pass for a platform one.
  const displayId = platformIdOf(found) || found._id || temporaryId();
  return {
    ...found,
    id: found._id,
    patientId: displayId,
    veltoId: platformIdOf(found) || found.veltoId,
    avatar: found.profilePhoto || PLACEHOLDER_AVATAR,
    location: found.city || found.village || 'N/A',
    doctor: UNKNOWN.doctor,
    type: UNKNOWN.type,
    status: UNKNOWN.status,
  };
}
