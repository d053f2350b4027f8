import { Button } from '@mantine/core';
import { type ComponentProps, useState } from 'react';
import { allergiesInWords, everyAllergy } from '#core/clinical/allergyState';
import { useAllergyEditor } from '#ui/people/allergyEditor';
import type { PatientLine } from '#ui/people/PatientBar';

/**
 * Beside the point of a checklist at which the patient is asked: what the record says, and the way to write down the
 * answer. The dialog stands outside the list, which a colleague may complete meanwhile.
 */
export function useAllergiesOnRecord({ patient, allergies }: ComponentProps<typeof PatientLine>) {
  // Kept as it was opened: what is typed must not go when the allergies are loaded anew.
  const [editor, setEditor] = useState<{ Dialog: NonNullable<ReturnType<typeof useAllergyEditor>> }>();
  const Editor = useAllergyEditor(allergies);
  return {
    onRecord: (
      <>
        On record: {allergiesInWords(everyAllergy(allergies))}{' '}
        {Editor && (
          <Button size="compact-xs" variant="subtle" onClick={() => setEditor({ Dialog: Editor })}>
            Record allergies
          </Button>
        )}
      </>
    ),
    dialog: editor && (
      <editor.Dialog patient={patient} allergies={allergies} onClose={() => setEditor(undefined)} />
    ),
  };
}
