/*
 * Stages up to four sync conflicts at the harbour facility from records that the sample already
 * holds. Patients, allergies and appointments have to be in the sample first, for the conflicts
 * copy their ids and values. A record that can't be found costs only its own conflict. Three are
 * pending and one is settled, so both states can be seen.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { SyncConflict } from '../shared/syncConflicts';
import type { Appointment } from './appointments';
import { harbour } from './facilities';
import type { Patient } from './patients';
import { sampleStaffAccounts } from './people';
import { soFar } from './soFar';

type StoredConflict = SyncConflict & { _id: string };

/**
 * The username has to exist among the sample accounts; otherwise the destructuring throws and no
 * conflict is made at all.
 */
const authorOf = (username: string) => {
  const { _id, firstName, lastName } = sampleStaffAccounts().find(each => each.username === username)!;
  return { facilityId: harbour._id, userId: _id, deviceUserName: `${firstName} ${lastName}` };
};

interface Allergy {
  patientId: string;
  name: string;
  reaction: string;
  severity: string;
}

/** What a night without a line has left behind: two versions of one record each, and something that a device deleted. */
export function sampleConflicts(sample: Sample): StoredConflict[] {
  const pending = { status: 'PENDING' };
  // Keyed by id to look up whose allergy it is, and in the order of the rows, from which two
  // patients are picked by position.
  const here = new Map(
    sample
      .rows<Patient>('ehr/patients')
      .filter(each => each.facilityId === harbour._id && !each.isDeceased)
      .map(each => [each._id, each]),
  );
  // Severe on the server, so that the device's 'mild' really contradicts it.
  const allergy = sample
    .rows<Allergy>('ehr/allergies')
    .find(each => here.has(each.patientId) && each.severity === 'severe');
  // Compared as text, which works because ISO times sort in the order of time. It must lie beyond
  // tomorrow's mark and still be scheduled, or there would be nothing left to delete.
  const appointment = sample
    .rows<Appointment>('ehr/appointments')
    .find(each => String(each.startTime) > sample.time(1) && each.status === 'scheduled');
  // The 41st and 42nd patient. With fewer than that one or both are undefined, and the checks
  // below skip them.
  const [moved, settled] = [...here.values()].slice(40);
  const found: StoredConflict[] = [];
  if (allergy) {
    const { name, reaction, severity } = allergy;
    // Each conflict has a fixed number in its id, so a skipped one leaves a gap and doesn't change
    // the ids of the others.
    found.push({
      _id: sampleId('conflict', 1),
      ...authorOf('nurse'),
      ...pending,
      operation: 'update',
      score: 60,
      entityType: 'Allergy',
      module: 'allergies',
      collection: 'allergies',
      entityId: allergy._id,
      patientId: allergy.patientId,
      conflictKey: name,
      serverData: { name, reaction, severity },
      clientData: { name, reaction: 'rash', severity: 'mild', comment: 'Mother says: only as a child' },
      conflictingFields: ['reaction', 'severity', 'comment'],
      serverTimestamp: soFar(sample.time(0, 0, 31)),
      clientTimestamp: sample.time(-1, 22, 10),
    });
  }
  if (appointment) {
    const { patientId, startTime, doctorName, type } = appointment;
    // For a deletion the device has no version to show, so clientData is empty and there is
    // neither a score nor a conflictKey.
    found.push({
      _id: sampleId('conflict', 2),
      ...authorOf('frontdesk'),
      ...pending,
      operation: 'delete',
      entityType: 'Appointment',
      module: 'appointments',
      collection: 'appointments',
      entityId: appointment._id,
      patientId,
      serverData: { startTime, doctorName, type },
      clientData: {},
      serverTimestamp: soFar(sample.time(0, 0, 20)),
      clientTimestamp: sample.time(-1, 21, 15),
    });
  }
  // Both versions are built from the same two fields, so they differ only in the one that is
  // overwritten afterwards.
  const contactOf = ({ phoneNumber, village }: Patient) => ({ phoneNumber, village });
  // The device wrote 85 minutes after the server, and nobody has decided between them yet.
  if (moved)
    found.push({
      _id: sampleId('conflict', 3),
      ...authorOf('frontdesk'),
      ...pending,
      operation: 'update',
      score: 90,
      entityType: 'Patient',
      module: 'patients',
      collection: 'patients',
      entityId: moved._id,
      patientId: moved._id,
      conflictKey: moved.mrn,
      serverData: contactOf(moved),
      clientData: { ...contactOf(moved), phoneNumber: '70004444' },
      serverTimestamp: sample.time(-2, 8, 15),
      clientTimestamp: sample.time(-2, 9, 40),
    });
  // Here the server wrote last, at 15:02 against 14:40, and its version was kept. This one spells
  // out its status instead of spreading the pending one.
  if (settled)
    found.push({
      _id: sampleId('conflict', 4),
      ...authorOf('nurse'),
      status: 'RESOLVED',
      operation: 'update',
      entityType: 'Patient',
      module: 'patients',
      collection: 'patients',
      entityId: settled._id,
      patientId: settled._id,
      conflictKey: settled.mrn,
      score: 64,
      conflictingFields: ['village'],
      serverData: contactOf(settled),
      clientData: { ...contactOf(settled), village: 'Koki' },
      serverTimestamp: sample.time(-5, 15, 2),
      clientTimestamp: sample.time(-5, 14, 40),
      resolved: true,
      resolutionStrategy: 'SERVER_WINS',
      applyOutcome: 'kept',
      resolvedAt: sample.time(-4, 9, 12),
      resolvedBy: { name: 'Grace Kila' },
    });
  return found;
}
