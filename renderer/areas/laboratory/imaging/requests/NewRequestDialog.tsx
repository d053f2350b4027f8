/*
 * Lets staff log an imaging request by hand. The draft holds what is typed, checks it and sends it
 * through the service, and the fields are bound to it by their names. Once the request is logged,
 * the caller is told first and then the dialog closes.
 */
import { Select, Textarea, TextInput } from '@mantine/core';
import { idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { type FoundPatient, PatientSearch } from '#ui/inputs/PatientSearch';
import { imagingRequestsService } from '../../services/imagingRequestsService';
import { RADIOLOGY_MODALITIES } from '../../shared/imaging/imagingWords';
import { ORDER_PRIORITIES } from '../../vocabulary';

/**
 * What the form holds while it is filled in: a patient of null or an empty text stands for what
 * has not been given yet.
 */
interface NewRequest {
  patient: FoundPatient | null;
  modality: string;
  study: string;
  notes: string;
  priority: string;
}

/**
 * The priority starts as routine and its select cannot be emptied, which is why the check below
 * has no rule for it.
 */
const EMPTY: NewRequest = { patient: null, modality: '', study: '', notes: '', priority: 'routine' };

/**
 * Spreading false adds nothing, so a complete form gives an empty object, meaning no problems. A
 * study of two blanks is trimmed to an empty text and refused like one that was left out.
 */
const check = ({ patient, modality, study, notes }: NewRequest): Problems<NewRequest> => ({
  ...(!patient && { patient: 'Please search and select a patient.' }),
  ...(!modality && { modality: 'Please choose what is to be taken.' }),
  ...(!study.trim() && { study: 'Please enter the study / body part.' }),
  ...(!notes.trim() && {
    notes: 'Please enter clinical notes — required for the radiologist to interpret the study.',
  }),
});

/** A request that came by telephone or on paper. */
export function NewRequestDialog({ onLogged, onClose }: { onLogged: () => void; onClose: () => void }) {
  const draft = useDraft({
    first: EMPTY,
    check,
    // One field serves as both body part and description: " Chest PA " is sent as "Chest PA" in
    // each. Of the patient only the id is sent.
    save: ({ patient, modality, study, notes, priority }) =>
      imagingRequestsService.createRequest({
        patientId: idOf(patient),
        modality,
        bodyPart: study.trim(),
        studyDescription: study.trim(),
        clinicalIndication: notes.trim(),
        priority,
      }),
    done: 'Imaging request logged',
    failed: 'Failed to log imaging request. Please try again.',
    // The dialog does not wait for the caller's list to load again, so it closes without delay.
    onDone: () => {
      onLogged();
      onClose();
    },
  });
  return (
    <FormDialog title="Log imaging request" draft={draft} submit="Log request" onClose={onClose}>
      <PatientSearch label="Patient" required mb="md" {...draft.field('patient')} />
      <Select
        label="Modality"
        withAsterisk
        mb="md"
        data={RADIOLOGY_MODALITIES.options}
        {...draft.field('modality')}
      />
      <TextInput
        label="Study / body part"
        withAsterisk
        mb="md"
        placeholder="Chest PA, left wrist …"
        {...draft.field('study')}
      />
      <Textarea label="Clinical notes" withAsterisk autosize minRows={3} mb="md" {...draft.field('notes')} />
      <Select
        label="Priority"
        allowDeselect={false}
        data={ORDER_PRIORITIES.map(({ value, label }) => ({ value, label }))}
        {...draft.field('priority')}
      />
    </FormDialog>
  );
}
