import { Stack } from '@mantine/core';
import { AllergyNote } from '#ui/people/AllergyNote';
import { PatientWarningTags } from '#ui/people/PatientWarningTags';
import type { usePersonDetails } from './usePersonDetails';

/** What whoever goes to the bed with a needle has to know: allergies, isolation, a pregnancy, who must not be left alone. */
export const ToKnowOfPatient = ({ of }: { of: ReturnType<typeof usePersonDetails> }) => (
  <Stack gap={6}>
    <AllergyNote state={of.whose.allergies} />
    <PatientWarningTags patient={of.whose.patient} />
  </Stack>
);
