import { Alert } from '@mantine/core';
import type { Fields } from '#core/kit/answers';
import type { Ward } from '../services/bedManagementService';
import { wardGenderWarning } from './wardGenderWarning';

interface WardGenderNoteProps {
  ward: Pick<Ward, 'name' | 'genderPolicy'> | undefined;
  patient: object | undefined;
}

/** Beside the choice of a ward for somebody who lies here already: it is said, and blocks nothing. */
export function WardGenderNote({ ward, patient }: WardGenderNoteProps) {
  const warning = wardGenderWarning(ward, patient as Fields | undefined);
  return (
    warning && (
      <Alert color="warning" mb="sm" role="status" title={`${warning.wardName} is ${warning.policy}`}>
        The patient is recorded as {warning.patientGender}.
      </Alert>
    )
  );
}
