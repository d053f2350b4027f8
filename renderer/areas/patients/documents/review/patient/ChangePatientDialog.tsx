/*
 * Collects whose document it is and why, and sends both to the server with changeReviewPatient.
 * The choice decides what else is needed: an existing patient must be picked in the search, a new
 * one needs only the reason. The request runs through useAction, whose busy state blocks the
 * buttons and whose failure is shown at the top, so what was typed stays in place for another try.
 */
import { Button, Radio, Stack, Textarea } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import type { PatientChoice } from '../../../services/documentReviewRecord';
import { changeReviewPatient } from '../../../services/documentReviewService';
import type { PatientMatch } from '../../search/patientMatchRules';
import { UploadPatientSearch } from '../../search/UploadPatientSearch';

interface ChangePatientDialogProps {
  documentId: string;
  onClose: () => void;
  onDone: () => void;
}

/** Gives the document to another patient, with the reason on record. */
export function ChangePatientDialog({ documentId, onClose, onDone }: ChangePatientDialogProps) {
  const [choice, setChoice] = useState<PatientChoice>('existing');
  // Undefined until somebody is picked in the search, and again after a switch to "new".
  const [patient, setPatient] = useState<PatientMatch>();
  const [reason, setReason] = useState('');
  // The id is sent only for an existing patient; for "new" the spread of false adds no key at all.
  // The reason goes out without the blanks around it.
  const change = useAction(
    () =>
      changeReviewPatient(documentId, {
        patientChoice: choice,
        ...(choice === 'existing' && { patientId: patient?.id }),
        reason: reason.trim(),
      }),
    { failed: 'Could not change the patient.', onDone },
  );
  // A reason of blanks only does not count. The same test guards onSubmit as well as the button,
  // so a submit that does not come from a click on the button is held to it too.
  const isReady = reason.trim() !== '' && (choice === 'new' || patient !== undefined);
  return (
    <Dialog
      title="Change patient"
      onClose={onClose}
      onSubmit={() => isReady && change.run()}
      busy={change.busy}
      unsaved={reason.trim() !== '' || patient !== undefined}
      foot={leave => (
        <>
          <Button variant="default" disabled={change.busy} onClick={leave}>
            Cancel
          </Button>
          <Button type="submit" disabled={!isReady || change.busy}>
            {change.busy ? 'Saving…' : 'Change patient'}
          </Button>
        </>
      )}
    >
      <Stack gap="md" mb="md">
        <ActionError of={change} />
        <Radio.Group
          aria-label="Whose document it is"
          value={choice}
          onChange={next => {
            setChoice(next as PatientChoice);
            // Drops the pick along with the search that showed it. Otherwise a switch to "new" and
            // back would be ready to send with the earlier patient, and the dialog would still
            // count that pick as unsaved.
            if (next === 'new') setPatient(undefined);
          }}
        >
          <Stack gap="xs">
            <Radio value="existing" label="A registered patient" />
            <Radio value="new" label="A new patient" />
          </Stack>
        </Radio.Group>
        {choice === 'existing' && <UploadPatientSearch selected={patient} onSelect={setPatient} />}
        <Textarea
          label="Why (recorded)"
          placeholder="For example: the uploader picked the patient’s brother"
          maxLength={500}
          autosize
          minRows={2}
          value={reason}
          onChange={event => setReason(event.currentTarget.value)}
        />
      </Stack>
    </Dialog>
  );
}
