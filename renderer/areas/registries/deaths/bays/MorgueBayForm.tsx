/*
 * Adds a morgue bay or edits one, depending on whether a bay is passed in. The values at opening
 * are kept beside the draft, and saving compares the two to decide what to ask and what to send.
 * Freeing an occupied bay needs a confirmation first. The write itself, with its check for
 * duplicate numbers, belongs to the caller's onSave.
 */
import { Select, Text, TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import type { MorgueBayRecord } from '../../services/morgueBay';

export interface MorgueBayPayload {
  bayNumber: string;
  /** An emptied label is sent as such: left out, the old one would stay. */
  label?: string;
  /**
   * Present only when an existing bay changes its status; a new bay is sent without one.
   */
  status?: string;
}

interface MorgueBayFormProps {
  bay?: MorgueBayRecord;
  /**
   * Gets the bay's id when editing and undefined when adding. A rejection makes the save fail.
   */
  onSave: (payload: MorgueBayPayload, bayId?: string) => Promise<unknown>;
  onBack: () => void;
}

/** A bay's number, label and whether it can be used. */
export function MorgueBayForm({ bay, onSave, onBack }: MorgueBayFormProps) {
  const prompt = usePrompt();
  // The state at opening, which the save compares against. The status select also uses it:
  // Occupied can be picked only if the bay was occupied to begin with.
  const first = {
    bayNumber: bay?.bayNumber ?? '',
    label: bay?.label ?? '',
    status: bay?.status ?? 'available',
  };
  const draft = useDraft({
    first,
    // A number of nothing but spaces counts as missing, in line with the trimming on save.
    check: ({ bayNumber }) => (bayNumber.trim() ? {} : { bayNumber: 'Bay Number is required' }),
    save: async ({ bayNumber, label, status }) => {
      // The list may know that somebody lies there and not who.
      const leaves = first.status === 'occupied' && status !== 'occupied';
      // The conditions are tried in order and the prompt comes last, so it appears only when an
      // existing bay leaves occupied. Going from available to maintenance asks nothing.
      const isMeant =
        !bay ||
        !leaves ||
        (await prompt.confirm({
          title: `${bay.occupant?.name || 'Somebody'} lies in ${bay.bayNumber}`,
          message:
            'Release the body or choose another bay in the record of the death first: a second body could be put there.',
          confirmLabel: 'Try anyway',
          danger: true,
        }));
      // Thrown before onSave is reached: a plain return would look like a finished save.
      if (!isMeant) throw new Error('Nothing has been changed.');
      // Clearing the label "Left wall" sends label: '', while a bay that never had one sends no
      // label key. The status is left out when untouched, so correcting a number does not write
      // back a status that has changed on the server since the form opened.
      await onSave(
        {
          bayNumber: bayNumber.trim(),
          ...((label.trim() || first.label) && { label: label.trim() }),
          ...(bay && status !== first.status && { status }),
        },
        bay?._id,
      );
    },
    done: bay ? 'Morgue bay updated' : 'Morgue bay added',
    failed: bay ? 'Failed to update morgue bay' : 'Failed to save morgue bay',
    onDone: onBack,
  });
  return (
    <FormDialog
      title={bay ? 'Edit Morgue Bay' : 'Add New Morgue Bay'}
      sub={
        bay
          ? 'Update bay number, description label, or operational status.'
          : 'Register a new morgue storage bay unit for the facility.'
      }
      size={480}
      draft={draft}
      submit={bay ? 'Update Morgue Bay' : 'Save Morgue Bay'}
      onClose={onBack}
    >
      <TextInput
        label="Bay Number / ID"
        placeholder="e.g. Bay 1 or 001"
        withAsterisk
        mb="sm"
        {...draft.field('bayNumber')}
      />
      <TextInput
        label="Label / Description"
        placeholder="e.g. Standard Morgue Bay 1"
        mb="sm"
        {...draft.field('label')}
      />
      {bay && (
        <>
          <Select
            label="Operational Status"
            allowDeselect={false}
            data={[
              { value: 'available', label: 'Available' },
              { value: 'occupied', label: 'Occupied', disabled: first.status !== 'occupied' },
              { value: 'maintenance', label: 'Under Maintenance' },
            ]}
            {...draft.field('status')}
          />
          <Text size="xs" c="gray.7" mt={6} mb="sm">
            A bay becomes Occupied when a deceased person is placed in it — choose the bay on their record in
            Deceased Management.
          </Text>
        </>
      )}
    </FormDialog>
  );
}
