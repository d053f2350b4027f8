/*
 * Makes blood requests for about a quarter of the active inpatient stays, with the patient looked
 * up for name and blood group. The id comes from the stay, so a stay has one request at most,
 * dated three hours after its start.
 */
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

/**
 * Only the positive groups are listed. A negative group such as "A-", an unknown one or a missing
 * patient falls back to O_NEG, the red cells that are given when the group isn't known.
 */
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
        doctorId: stay.doctorId,
        facilityId: stay.facilityId,
        createdAt: new Date(Date.parse(stay.startedAt) + 3 * HOUR).toISOString(),
      });
    });
}
