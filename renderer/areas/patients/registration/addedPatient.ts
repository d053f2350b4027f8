import { createUuid } from '#core/offline/offlineWrites';
import { patientAge } from '#ui/people/patientFacts';
import { type PatientRecord, platformIdOf } from '../services/patientRecord';
import { type AddedPatient, PLACEHOLDER_AVATAR } from '../shared/lastAddedPatient';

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

export const isLocalRecord = (record: PatientRecord): boolean =>
  Boolean(record._isLocal || record._offlineQueued);

export const recordId = (record: PatientRecord): string => record._id || record.id || '';

interface Created {
  /** What was sent. */
  body: PatientRecord;
  record: PatientRecord;
  displayId: string;
  avatar?: string;
}

/** The row of somebody who was just registered, until a list brings the server's. */
export function rowOfCreated({ body, record, displayId, avatar }: Created): AddedPatient {
  return {
    ...body,
    id: recordId(record) || String(Date.now()),
    patientId: displayId,
    veltoId: displayId,
    _id: recordId(record),
    _isLocal: isLocalRecord(record),
    avatar: avatar || PLACEHOLDER_AVATAR,
    name: [body.firstName, body.lastName].filter(Boolean).join(' '),
    age: patientAge(body),
    ...UNKNOWN,
    location: body.village || 'N/A',
  };
}

/** The row of somebody who was a patient already, elsewhere or here. */
export function rowOfExisting(found: PatientRecord): AddedPatient {
  const _id = recordId(found);
  const displayId = platformIdOf(found) ?? (found.id || _id || temporaryId());
  return {
    ...found,
    _id,
    id: _id,
    patientId: displayId,
    veltoId: platformIdOf(found) ?? found.veltoId,
    name: [found.firstName, found.lastName].filter(Boolean).join(' ') || found.fullName || found.name,
    age: patientAge(found),
    avatar: found.profilePhoto || found.avatar || PLACEHOLDER_AVATAR,
    location: found.city || found.village || 'N/A',
    doctor: UNKNOWN.doctor,
    type: UNKNOWN.type,
    status: UNKNOWN.status,
  };
}
