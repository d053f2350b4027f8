import { Alert } from '@mantine/core';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { allergiesInWords } from '#core/clinical/allergyState';
import type { Fields } from '#core/kit/answers';

/** Contrast medium can kill whoever does not tolerate it: what is known is read before it is given. */
export function ContrastQuestion({ patient }: { patient: Fields }) {
  const { allergies } = usePatientAllergies(patient);
  const isClear = allergies.kind === 'none';
  return (
    <Alert color={isClear ? 'neutral' : 'critical'} title="With contrast medium" role="alert">
      {allergies.kind === 'named' && 'Allergic to '}
      <b>{allergiesInWords(allergies)}</b>.{' '}
      {!isClear && 'Ask the patient, and the doctor where anything speaks against it.'}
    </Alert>
  );
}
