import { Text } from '@mantine/core';
import { askPerson } from '#ui/dialogs/usePrompt';
import { CandidateRow } from '../../registration/CandidateRow';
import type { Duplicate } from '../../services/patient';
import { patientService } from '../../services/patientService';
import type { PatientEditForm } from './editRules';

const placeOf = ({ isDeceased, visit }: Duplicate) =>
  isDeceased ? 'Deceased' : [visit.ward || visit.department, visit.bed].filter(Boolean).join(' · ');

/**
 * Whoever gives a record another name or birth date may give it that of somebody who has one: then allergies and medicines
 * of one person stand in two places. Asks only where somebody is found, and keeps nobody from saving.
 */
export async function isNobodyElse(
  patientId: string,
  before: PatientEditForm,
  { firstName, lastName, dateOfBirth, gender }: PatientEditForm,
): Promise<boolean> {
  const isOther =
    firstName !== before.firstName || lastName !== before.lastName || dateOfBirth !== before.dateOfBirth;
  if (!isOther || !firstName.trim() || !dateOfBirth) return true;
  const alike = await patientService
    .findDuplicates({ firstName, lastName, dateOfBirth, gender })
    .catch(() => []);
  const others = alike.filter(({ _id, matchType }) => _id !== patientId && matchType !== 'phone');
  if (others.length === 0) return true;
  return askPerson({
    title: 'Is this the same person?',
    message: (
      <>
        <Text size="sm" mb="xs">
          Somebody with this name has a record already. Of one person with two records nobody sees all
          allergies and medicines.
        </Text>
        {others.map(patient => (
          <CandidateRow key={patient._id} patient={patient} ignoreInactive>
            <Text size="xs">{placeOf(patient)}</Text>
          </CandidateRow>
        ))}
      </>
    ),
    confirmLabel: 'Another person: save',
    cancelLabel: 'Back to the form',
  });
}
