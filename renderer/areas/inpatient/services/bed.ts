import { getUserDisplayName } from '#core/display/names';
import { idOf, inside } from '#core/kit/answers';
import { flag, number, type RecordBy, recordReader, reference, text, texts } from '#core/kit/records';
import { bedStatusOf } from '../vocabulary';

const type = text('bedType');
const status = text('status');
const patientName = text('patientName');

/** What screens know of a bed and of who lies in it, and under which names servers send it. */
export const bedOf = recordReader(
  'bed',
  {
    /** The same as `_id`: wards, holds and moves are named like this too. */
    id: idOf,
    bedNumber: text('bedNumber', 'number', 'name'),
    bedType: bed => type(bed) || 'standard',
    /** A key of `BED_STATUSES`, or a word that this version does not know. */
    status: bed => bedStatusOf(status(bed)),
    wardId: reference('wardId', 'ward'),
    wardName: text('ward.name', 'wardName'),
    floor: text('floor', 'ward.floor'),
    building: text('building', 'ward.building'),
    roomNumber: text('roomNumber', 'room.name', 'room'),
    roomType: text('roomType'),
    dailyRate: number('dailyRate'),
    hasOxygen: flag('hasOxygen'),
    hasSuction: flag('hasSuction'),
    hasMonitor: flag('hasMonitor'),
    hasVentilator: flag('hasVentilator'),
    equipment: texts('equipment'),
    /** Which of somebody's wishes it meets, where beds were searched by them. */
    matchDetails: texts('matchDetails'),
    /** A key of `BED_STREAMS`. */
    stream: text('stream'),
    notes: text('notes'),
    /** For whom it is kept, in the server's words. */
    reservation: text('reservation.label', 'reservation'),
    terminalClean: flag('terminalClean'),
    departedAt: text('departedAt'),
    updatedAt: text('updatedAt'),
    /** In theatre, or still in recovery. */
    inTheatre: flag('inTheatre'),
    inRecovery: flag('inRecovery'),
    /** Out of theatre, and neither in recovery nor back yet. */
    isOnTheWay: flag('isOnTheWay'),
    patientId: reference('patientId', 'patient'),
    patientName: bed => patientName(bed) || getUserDisplayName(inside(bed.patient)),
    patient: bed => inside(bed.patient),
    /** How the patient is: that of their record, which everybody reads. */
    patientCondition: text('patient.condition', 'patientCondition'),
    /** Critical results and readings that nobody has answered: "Glucose 2.1 mmol/L". */
    criticalFindings: texts('criticalFindings'),
    /** Of whoever is still in the emergency department: "level_2". */
    triage: text('triage'),
    patientNotes: text('patientNotes'),
    expectedDischarge: text('expectedDischarge'),
    admissionId: reference('admissionId'),
    admittedAt: text('admittedAt'),
    /** The mother of a child that was born here. */
    isMother: bed => Object.keys(inside(bed.birth)).length > 0,
    childName: text('birth.childFirstName'),
  },
  'beds',
);

export interface Bed extends RecordBy<typeof bedOf> {
  /** Somebody was placed here on this device; the write that waits to be sent. */
  waitingKey?: string;
  /** A discharge or transfer out of the bed waits on this device. */
  isLeaving?: boolean;
  _isLocal?: boolean;
}
