import { Select, TextInput } from '@mantine/core';
import { useState } from 'react';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';

const OPENED = { allergen: 'Penicillin', reaction: 'Rash', severity: 'mild', seenOn: '2026-03-05' };

/** What the server would answer by now. */
const readAllergy = async () => ({ ...OPENED, reaction: 'Anaphylaxis', severity: 'severe', seenOn: '' });

/** A form that writes a whole record, which a colleague has changed since it was opened. */
export function MeanwhileExample() {
  const [saved, setSaved] = useState('');
  const draft = useDraft({
    first: OPENED,
    save: async allergy => setSaved(JSON.stringify(allergy)),
    meanwhile: { read: readAllergy, parts: [{ label: 'Reaction', fields: ['reaction', 'severity'] }] },
  });
  return (
    <FormDialog
      title="Edit allergy"
      sub="Mary Kila"
      draft={draft}
      submit="Save allergy"
      onClose={() => draft.clearError()}
    >
      <TextInput label="Reaction" mb="md" {...draft.field('reaction')} />
      <Select label="Severity" mb="md" data={['mild', 'severe']} {...draft.field('severity')} />
      {saved}
    </FormDialog>
  );
}
