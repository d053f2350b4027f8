import { Box, Button, Text } from '@mantine/core';
import { useState } from 'react';
import { allergiesToSave } from '#areas/patients/services/allergyList';
import { patientService } from '#areas/patients/services/patientService';
import { AllergiesInput } from '#areas/patients/shared/CommonAllergensDatalist';
import { allergyNames } from '#core/clinical/allergyState';
import { idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import type { AllergyEditorProps } from '#ui/people/allergyEditor';
import { PatientTitle } from '#ui/people/PatientBar';

const NONE = 'No known allergies';

/** Writes down what somebody is allergic to, or that they were asked and know of none. */
export function AllergiesDialog({ patient, allergies, onClose }: AllergyEditorProps) {
  // As it stood there when the dialog opened: what a colleague adds meanwhile was not taken away here.
  const [before] = useState(() => allergyNames(allergies));
  const patientId = idOf(patient);
  const draft = useDraft({
    first: { names: before },
    check: ({ names }) => (names.length === 0 ? { names: `Name them, or choose “${NONE}”` } : {}),
    save: async ({ names }) => {
      const facilityId = getFacilityId();
      const list = await allergiesToSave(patientId, { before, after: names });
      const changes = { allergies: list, ...(facilityId && { facilityId }) };
      return patientService.update(patientId, changes, { allergies: before });
    },
    done: 'Allergies recorded',
    onDone: onClose,
  });
  const { names } = draft.values;
  const field = draft.field('names');
  return (
    <FormDialog
      title={<PatientTitle title="Allergies" patient={patient} allergies={allergies} />}
      draft={draft}
      submit="Save"
      size={520}
      onClose={onClose}
    >
      {/* Room for the suggestions: lying over "Save" they would be pressed in its place. */}
      <Box mih={344}>
        <AllergiesInput
          label="Allergic to"
          description="One entry for each substance, as the patient names it"
          value={names}
          onChange={next => draft.change({ names: next })}
          error={field.error}
        />
        {names.length === 0 && (
          <Text size="sm" mt="sm">
            Asked, and there is none:{' '}
            <Button variant="default" size="compact-sm" onClick={() => draft.change({ names: [NONE] })}>
              {NONE}
            </Button>
          </Text>
        )}
      </Box>
    </FormDialog>
  );
}
