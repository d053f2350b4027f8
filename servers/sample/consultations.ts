/*
 * Turns the newest outpatient visits at harbour into requests to other departments, one request
 * for a visit. The place n in the sorted list decides the department, the wording, the status, the
 * urgency and the number, while the dice choose only the requesting doctor. Patient and time come
 * from the visit itself, so a request is dated an hour after the visit it belongs to.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Row } from '../kit/table';
import type { Encounter } from './encounters';
import { harbour } from './facilities';
import type { Patient } from './patients';
import { departmentNamed } from './places';
import { hoursAfter } from './soFar';
import { doctorsOf } from './staff';

const ASKED: [department: string, diagnosis: string, notes: string][] = [
  ['Surgery', 'Acute abdomen', 'Pain since last night, guarding on the right. Please see today.'],
  ['Internal Medicine', 'Fluid on the lung', 'Short of breath after the operation, saturation 91 % on air.'],
  ['Eye Clinic', 'Blurred vision', 'Diabetes for 12 years, never had the eyes examined.'],
  ['Paediatrics', 'Fever without a source', 'Third day of fever, drinks little.'],
  ['Ear, Nose & Throat', 'Hearing loss', 'On tuberculosis treatment with an injectable.'],
  ['Mental Health', 'Low mood', 'Does not eat since the birth, two weeks ago.'],
  ['Cancer Clinic', 'Lump in the breast', 'Needle aspiration was suspicious.'],
];

const STATUSES = ['pending', 'accepted', 'completed', 'under_review', 'declined', 'completed', 'cancelled'];

/** What outpatients are sent to other departments for, the newest first. */
export function consultations(sample: Sample): Row[] {
  const dice = sample.dice('consultations');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  const doctors = doctorsOf(sample, harbour._id);
  // A visit whose patient is not found passes as well, because undefined does not count as
  // deceased; its patientName is then undefined.
  const visits = sample
    .rows<Encounter>('ehr/encounters')
    .filter(
      each =>
        each.type === 'OPD' && each.facilityId === harbour._id && !patients.get(each.patientId)?.isDeceased,
    );
  // The filter has made a new array, so sorting in place leaves the order of the sample's own rows
  // alone.
  visits.sort((a, b) => b.startedAt.localeCompare(a.startedAt));
  // For the urgency the order of the tests matters: n = 13 fits both, and emergency wins because n
  // % 13 is asked before n % 4.
  return visits.slice(0, 110).map((visit, n) => {
    const [departmentName, provisionalDiagnosis, clinicalNotes] = ASKED[n % ASKED.length]!;
    const asking = dice.pick(doctors);
    // Of the first fourteen, n = 4 and n = 9 are under_review and the rest pending. After them the
    // seven statuses go round: n = 18 gives 18 % 7 = 4, declined, which also brings a
    // declineReason.
    const status = n < 14 ? (n % 5 === 4 ? 'under_review' : 'pending') : STATUSES[n % STATUSES.length]!;
    const _id = sampleId('outpatient consultation', n);
    return {
      _id,
      id: _id,
      consultationNumber: `CON-${2000 + n}`,
      patientId: visit.patientId,
      patientName: patients.get(visit.patientId)?.fullName,
      departmentId: departmentNamed(departmentName)._id,
      departmentName,
      requestingDoctorId: asking.userId,
      requestingDoctorName: asking.name,
      provisionalDiagnosis,
      clinicalNotes,
      objectOfConsultation: ['opinion', 'treatment_suggestion'],
      urgency: n % 13 === 0 ? 'emergency' : n % 4 === 1 ? 'urgent' : 'routine',
      status,
      facilityId: harbour._id,
      encounterId: visit._id,
      ...(status === 'declined' && { declineReason: 'Can be seen in the next clinic' }),
      createdAt: hoursAfter(visit.startedAt, 1),
    };
  });
}
