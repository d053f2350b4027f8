import { Stack } from '@mantine/core';
import { AllergyNote } from '#ui/people/AllergyNote';
import { PatientWarningTags } from '#ui/people/PatientWarningTags';
import type { OfPerson } from '../shared/requests/labIdentity';
import { usePersonDetails } from './usePersonDetails';

interface ToKnowOfPatientProps {
  requestId: string;
  of: OfPerson;
}

/** What whoever goes to the bed with a needle has to know: allergies, isolation, a pregnancy, who must not be left alone. */
export function ToKnowOfPatient({ requestId, of }: ToKnowOfPatientProps) {
  const { patient, allergies } = usePersonDetails(requestId, of).whose;
  return (
    <Stack gap={6}>
      <AllergyNote state={allergies} />
      <PatientWarningTags patient={patient} />
    </Stack>
  );
}
