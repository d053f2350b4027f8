/*
 * Edits or deletes one syndrome mapping in a dialog. A draft made from the mapping holds the
 * fields, checks the code and saves; deleting is an action of its own beside it. The dialog is
 * busy while either runs, and each shows its own failure above the fields. Before the draft's
 * values go to onSave, editedMapping combines them with the mapping that was opened.
 */
import { Button, Checkbox, Group, Select, Stack, Textarea, TextInput } from '@mantine/core';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberText } from '#ui/inputs/NumberText';
import { recordInList } from '../services/recordInList';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { normalizeSyndromeMapping, type SyndromeMapping } from '../services/syndromeMapping';
import { categoryChoices, editedMapping, formOfMapping } from './mappingRules';

interface SyndromeMappingEditFormProps {
  mapping: SyndromeMapping | undefined;
  onClose: () => void;
  /** Both answer once the server has. */
  onSave: (mapping: SyndromeMapping) => Promise<unknown>;
  /** False where the person went back. */
  onDelete: (mapping: SyndromeMapping) => Promise<boolean>;
}

/**
 * The key ties the draft to one mapping: another id mounts a new form instead of showing the
 * former values.
 */
export const SyndromeMappingEditForm = ({ mapping, ...others }: SyndromeMappingEditFormProps) =>
  mapping ? <EditForm key={mapping._id} mapping={mapping} {...others} /> : null;

/** Programme and indicator stay: a code that counts for something else is a mapping of its own. */
function EditForm(props: SyndromeMappingEditFormProps & { mapping: SyndromeMapping }) {
  const { mapping, onClose, onSave, onDelete } = props;
  const draft = useDraft({
    first: formOfMapping(mapping),
    // Blanks alone do not count as a code, and the message belongs to that field.
    check: ({ code }) => (code.trim() ? {} : { code: 'Enter the ICD-10 code.' }),
    save: form => onSave(editedMapping(mapping, form)),
    meanwhile: {
      // Reads the mapping as the server has it now, in the shape of the form, so that the draft
      // can compare it with its own values.
      read: async () => {
        // Searches by the code the mapping was opened with, not by the one being typed, which the
        // server may not know yet. The paging comes from recordInList, which looks for the id.
        const ask = (paging: object) =>
          surveillanceApiClient.listSyndromeMappings({ search: mapping.code, ...paging });
        const now = await recordInList(mapping._id, ask, normalizeSyndromeMapping);
        // Stays empty where the mapping is not found, so there is nothing to compare.
        return now && formOfMapping(now);
      },
      onlyClashes: true,
    },
    done: 'Mapping saved',
    failed: 'The mapping could not be saved.',
    onDone: onClose,
  });
  // No success text comes from here, because onDelete also ends normally, with false, when the
  // person goes back.
  const remove = useAction(() => onDelete(mapping), {
    done: false,
    failed: 'The mapping could not be deleted.',
  });
  // Leaving goes through the draft. The red warning depends on the trimmed code: changing A09 to
  // A08 shows it with A09, while a blank added at the end does not.
  return (
    <Dialog
      title="Edit Mapping"
      size={560}
      onClose={onClose}
      onLeave={draft.leave}
      onSubmit={draft.submit}
      busy={draft.busy || remove.busy}
      foot={leave => (
        <>
          <Button variant="default" c="red.7" mr="auto" onClick={() => remove.run()}>
            Delete
          </Button>
          <Button variant="default" onClick={leave}>
            Close
          </Button>
          <Button type="submit" loading={draft.busy}>
            Save
          </Button>
        </>
      )}
    >
      <ActionError of={draft} />
      <ActionError of={remove} />
      <Stack gap="sm">
        <TextInput
          label="ICD Code"
          description={
            draft.values.code.trim() !== mapping.code && (
              <span style={{ color: 'var(--mantine-color-red-8)' }}>
                Without a mapping of its own, events with {mapping.code} are refused from then on and counted
                nowhere.
              </span>
            )
          }
          {...draft.field('code')}
          onChange={event => draft.change({ code: event.currentTarget.value.toUpperCase() })}
        />
        <TextInput label="Description" {...draft.field('description')} />
        <Select
          label="Syndrome Category"
          allowDeselect={false}
          data={categoryChoices('— Unmapped —')}
          {...draft.field('syndromeTag')}
        />
        <Textarea label="Case Definition Rule" rows={3} {...draft.field('caseDefinition')} />
        <Group align="flex-end" gap="lg">
          <NumberText
            label="Confidence"
            placeholder="0–100"
            unit="%"
            w={140}
            {...draft.field('confidence')}
          />
          <Checkbox label="MoH Notifiable" pb={8} {...draft.tick('mohNotifiable')} />
        </Group>
      </Stack>
    </Dialog>
  );
}
