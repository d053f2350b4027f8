import { useLoaded } from '#ui/data/useLoaded';
import { patientNumber } from '#ui/people/patientFacts';
import { type IdentifiedPatient, identityFacts, patientMrn } from '#ui/people/patientIdentity';
import { readBilledPatient } from '../services/patientsOfNameless';

/**
 * Birth with age, sex and number, for the head of whatever concerns one patient. Rows of money often hold a name only:
 * the record then says the rest, and until it does nothing is called "not recorded".
 */
export function usePatientFacts(patient: IdentifiedPatient & { _id: string }): string {
  const isKnown = Boolean(patient.dateOfBirth && patient.gender);
  const record = useLoaded({
    // A question over an open invoice has them at once: its line would wrap under the pointer when they come.
    remember: 'billed patient',
    choice: [patient._id],
    when: !isKnown && patient._id !== '',
    load: async signal => (await readBilledPatient(patient._id, signal)) ?? null,
  });
  const facts = isKnown ? identityFacts(patient) : record.data && identityFacts(record.data);
  return (facts ?? (patientNumber(patient) ? [patientMrn(patient)] : [])).join(' · ');
}
