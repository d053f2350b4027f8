import { type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import type { Patient } from './patients';

const HOUR = 3_600_000;

const row = (kind: string, key: string, fields: object) => {
  const _id = sampleId(kind, key);
  return { _id, id: _id, ...fields };
};

const inWards = (sample: Sample) =>
  sample.rows<Encounter>('ehr/encounters').filter(each => each.status === 'active' && each.type === 'IPD');

const patientsOf = (sample: Sample) =>
  new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));

/** Type, title and the hour of today at which it is due. */
const ROUND: [type: string, title: string, hour: number][] = [
  ['vitals', 'Take vital signs', 8],
  ['medication', 'Give the morning medicines', 9],
  ['wound_care', 'Change the dressing', 14],
  ['rounding', 'Review on the evening round', 19],
];

/** What nurses and doctors have to do for the patients in the wards today. */
export function clinicalTasks(sample: Sample): object[] {
  const dice = sample.dice('clinical tasks');
  const patients = patientsOf(sample);
  const nurses = sample
    .rows<{ role: string; userId: string; name: string }>('ehr/staff')
    .filter(each => each.role === 'Nurse');
  return inWards(sample).flatMap(stay =>
    ROUND.filter(() => dice.chance(0.8)).map(([type, title, hour]) => {
      const nurse = dice.pick(nurses);
      const isDone = hour < 10 && dice.chance(0.7);
      const patient = patients.get(stay.patientId);
      return row('clinical task', `${stay._id} ${type}`, {
        title,
        type,
        priority: dice.pick(['low', 'medium', 'medium', 'high']),
        status: isDone ? 'completed' : dice.pick(['pending', 'pending', 'in_progress']),
        department: stay.department,
        patientId: stay.patientId,
        patientName: patient?.fullName,
        patientMrn: patient?.mrn,
        patientWard: stay.ward,
        patientBed: stay.bedNumber,
        wardId: stay.wardId,
        bedId: stay.bedId,
        assigneeId: nurse?.userId,
        assigneeName: nurse?.name,
        shiftDate: sample.day(0),
        dueAt: sample.time(0, hour),
        facilityId: stay.facilityId,
        createdAt: sample.time(0, 6),
      });
    }),
  );
}

const GROUPS: Record<string, string> = { 'O+': 'O_POS', 'A+': 'A_POS', 'B+': 'B_POS', 'AB+': 'AB_POS' };

/** Blood that was asked for patients in the wards. */
export function transfusionRequests(sample: Sample): object[] {
  const dice = sample.dice('transfusion requests');
  const patients = patientsOf(sample);
  return inWards(sample)
    .filter(() => dice.chance(0.25))
    .map(stay => {
      const patient = patients.get(stay.patientId);
      return row('transfusion request', stay._id, {
        patientId: stay.patientId,
        patientNameSnapshot: patient?.fullName,
        bloodGroupRequired: GROUPS[String(patient?.bloodGroup)] ?? 'O_NEG',
        componentRequired: dice.pick(['packed_red_cells', 'packed_red_cells', 'platelets']),
        unitsRequested: dice.int(1, 3),
        indication: 'Severe anaemia, haemoglobin 6.4 g/dL',
        urgency: dice.pick(['routine', 'urgent']),
        status: dice.pick(['pending', 'ready', 'issued']),
        requestedByName: stay.doctorName,
        facilityId: stay.facilityId,
        createdAt: new Date(Date.parse(stay.startedAt) + 3 * HOUR).toISOString(),
      });
    });
}
