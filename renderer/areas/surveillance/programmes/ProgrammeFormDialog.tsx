/*
 * Shows one dialog that either creates a programme or changes an existing one. The id of the
 * programme decides which API call is made, which texts appear and whether useDraft can read the
 * stored record meanwhile. The form values live in the draft; both calls end in the same reader,
 * whose programme goes to onSuccess before onClose runs. The form is mounted only while open, so
 * typed values do not outlast a closed dialog.
 */
import { Group, Select, Stack, Textarea, TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { changesOf } from '../services/changesOf';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { type SurveillanceProgramme, surveillanceProgrammeOf } from '../services/surveillanceProgramme';
import {
  PROGRAMME_CATEGORIES,
  PROGRAMME_FREQUENCIES,
  PROGRAMME_STATES,
  type ProgrammeForm,
  programmeForm,
  withStored,
} from './programmeRules';
import { submissionError } from './submissionError';

interface ProgrammeFormDialogProps {
  isOpen: boolean;
  onClose: () => void;
  onSuccess: (programme: SurveillanceProgramme) => void;
  /** The one that is changed; without it it is a new one. */
  programme?: SurveillanceProgramme;
}

export const ProgrammeFormDialog = ({ isOpen, ...others }: ProgrammeFormDialogProps) =>
  isOpen ? <ProgrammeFields {...others} /> : null;

/**
 * Groups the form fields under labels for the meanwhile option, which is used only when editing.
 * The type checks that the names exist but not that the list is complete, so a field added to
 * ProgrammeForm has to be added here by hand.
 */
const PARTS: { label: string; fields: (keyof ProgrammeForm)[] }[] = [
  { label: 'Name', fields: ['name'] },
  { label: 'Code', fields: ['code'] },
  { label: 'Category', fields: ['category'] },
  { label: 'Reporting', fields: ['reportingFrequency'] },
  { label: 'Status', fields: ['status'] },
  { label: 'Description', fields: ['description'] },
];

function ProgrammeFields({ onClose, onSuccess, programme }: Omit<ProgrammeFormDialogProps, 'isOpen'>) {
  const id = programme?._id;
  // Serves four purposes: the start of the draft, the fallback base for the changes, the stored
  // values for the choice lists and the old code for the notice below.
  const first = programmeForm(programme);
  const draft = useDraft({
    first,
    // Name and code are the only fields checked. The selects cannot be cleared by the user, and
    // the description is optional.
    check: ({ name, code }) => ({
      ...(!name && { name: 'Enter a name.' }),
      ...(!code && { code: 'Enter a code.' }),
    }),
    // A new programme is sent as the whole form. An existing one is sent as the changes against
    // before, or against the first values when no before is given.
    save: async (form, before = first) => {
      const answer = id
        ? await surveillanceApiClient.updateProgramme(id, changesOf(form, before))
        : await surveillanceApiClient.createProgramme(form);
      // Create and update answers are both read here, so onDone gets a programme either way.
      return surveillanceProgrammeOf.written(answer);
    },
    meanwhile: id
      ? {
          // The record is brought into the same form shape as the draft, so the two can be
          // compared field by field.
          read: async () =>
            programmeForm(surveillanceProgrammeOf.one(await surveillanceApiClient.getProgramme(id))),
          parts: PARTS,
        }
      : undefined,
    done: id ? 'Programme saved' : 'Programme created',
    failed: 'Validation failed. Please check all fields.',
    onDone: saved => {
      onSuccess(saved);
      onClose();
    },
  });
  // A new programme has no old code to lose, so the notice is for editing alone. Changing NCD-001
  // to NCD-002 shows it and typing NCD-001 again hides it; saving is not blocked by it.
  const isNewCode = id !== undefined && draft.values.code !== first.code;
  // The choice lists are built from first and not from the draft, so they stay the same while the
  // user picks. Typed codes are put in capitals before they reach the draft, so "ncd-001" does not
  // count as a change from "NCD-001".
  return (
    <FormDialog
      title={id ? 'Edit Programme' : 'Create New Programme'}
      draft={submissionError(draft)}
      submit={id ? 'Save Changes' : 'Create Programme'}
      onClose={onClose}
    >
      <Stack gap="sm">
        <TextInput
          label="Programme Name*"
          placeholder="e.g. Non-Communicable Diseases"
          {...draft.field('name')}
        />
        <TextInput
          label="Programme Code*"
          placeholder="e.g. NCD-001"
          description={
            isNewCode && (
              <span style={{ color: 'var(--mantine-color-red-8)' }}>
                Events, rules and codes carry {first.code}. With another code they belong to this programme no
                more.
              </span>
            )
          }
          {...draft.field('code')}
          onChange={event => draft.change({ code: event.currentTarget.value.toUpperCase() })}
        />
        <Group grow align="flex-start">
          <Select
            label="Category*"
            allowDeselect={false}
            data={withStored(PROGRAMME_CATEGORIES, first.category)}
            {...draft.field('category')}
          />
          <Select
            label="Reporting Frequency*"
            allowDeselect={false}
            data={withStored(PROGRAMME_FREQUENCIES, first.reportingFrequency)}
            {...draft.field('reportingFrequency')}
          />
        </Group>
        <Select
          label="Initial Status*"
          allowDeselect={false}
          data={withStored(PROGRAMME_STATES, first.status)}
          {...draft.field('status')}
        />
        <Textarea
          label="Description (Optional)"
          rows={3}
          placeholder="Brief overview of the programme scope..."
          {...draft.field('description')}
        />
      </Stack>
    </FormDialog>
  );
}
