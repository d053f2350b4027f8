/*
 * Lists whom to contact about a patient and lets a contact be added or corrected in a dialog. The
 * card's `edited` state steers it: undefined keeps the dialog unmounted, an entry without an id
 * means adding, a loaded one means editing. The editor works on its own copy and brings it into
 * the form that is sent with `nextOfKinEntry`. For a known contact it first reads the list again
 * and lets `settleMeanwhile` weigh the three states. After a save the card closes the dialog and
 * reloads the list.
 */
import { ActionIcon, Button, Checkbox, Select, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { IconPencil, IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { asText, idOf, listOf } from '#core/kit/answers';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import { PageCard } from '#ui/page/PageCard';
import type { NextOfKin } from '../../services/patientChart';
import { patientService } from '../../services/patientService';
import './record.css';

/**
 * The fixed choices of the select. A stored relationship that is not among them is added by the
 * editor, so this list need not cover old data.
 */
const RELATIONSHIPS = [
  'spouse',
  'mother',
  'father',
  'son',
  'daughter',
  'brother',
  'sister',
  'guardian',
  'friend',
  'other',
];

/**
 * The optional texts, which may be left out when sent. `name` stands apart because it is required
 * and is sent in every case.
 */
const TEXTS = ['phone', 'alternatePhone', 'address', 'notes'] as const;

/** What is sent: trimmed, and nothing that is empty, unless that takes away what stood there before. */
function nextOfKinEntry(entry: NextOfKin, before?: NextOfKin): NextOfKin {
  // These fields may be undefined, so they go through `asText` before they are trimmed.
  const texts = TEXTS.map(name => [name, asText(entry[name]).trim()] as const);
  // A phone of '555' cleared to blanks is sent as '' if `before` had one, and left out if it had
  // none. A missing relationship becomes 'other' and a missing `isPrimary` false. The id is not
  // carried over, so it has to be passed separately.
  return {
    name: entry.name.trim(),
    relationship: entry.relationship || 'other',
    isPrimary: entry.isPrimary === true,
    ...Object.fromEntries(texts.filter(([name, text]) => text || before?.[name])),
  };
}

/** Whom to ask and tell about the patient. */
export function NextOfKinCard({ patientId }: { patientId: string }) {
  const [edited, setEdited] = useState<NextOfKin>();
  const people = useLoaded({
    choice: [patientId],
    load: async signal => listOf<NextOfKin>(await patientService.getNextOfKin(patientId, signal)),
    changes: ['next-of-kin'],
  });
  return (
    <PageCard
      title="Next of kin"
      tools={
        <ActionIcon aria-label="Add next of kin" onClick={() => setEdited({ name: '' })}>
          <IconPlus size={18} />
        </ActionIcon>
      }
    >
      <Loaded
        from={people}
        failed="The next of kin could not be loaded."
        empty={<small>None recorded</small>}
      >
        {rows =>
          rows.map(person => (
            <div key={idOf(person)} className="pr-kin">
              <div>
                <b>{person.name}</b> {person.isPrimary && <Tag color="info">Primary</Tag>}
                <small>
                  {[inCapitals(person.relationship), person.phone, person.alternatePhone]
                    .filter(Boolean)
                    .join(' · ')}
                </small>
                {[person.address, person.notes].filter(Boolean).map(text => (
                  <small key={text}>{text}</small>
                ))}
              </div>
              <ActionIcon aria-label={`Edit ${person.name}`} onClick={() => setEdited(person)}>
                <IconPencil size={16} />
              </ActionIcon>
            </div>
          ))
        }
      </Loaded>
      {edited && (
        <NextOfKinEditor
          patientId={patientId}
          entry={edited}
          onClose={() => setEdited(undefined)}
          onSaved={() => {
            // Closing unmounts the editor and drops its draft, so the next entry starts afresh.
            // The reload is not awaited and does not hold the dialog open.
            setEdited(undefined);
            void people.reload();
          }}
        />
      )}
    </PageCard>
  );
}

interface NextOfKinEditorProps {
  patientId: string;
  entry: NextOfKin;
  onClose: () => void;
  onSaved: () => void;
}

function NextOfKinEditor({ patientId, entry, onClose, onSaved }: NextOfKinEditorProps) {
  // Copied once, at mounting; a later change of `entry` would not reach the draft. `entry` itself
  // stays as it was opened, for the comparisons below.
  const [draft, setDraft] = useState<NextOfKin>({ ...entry });
  const id = idOf(entry);
  const save = useAction(
    async () => {
      // Blanks alone satisfy `required` on the input, so the trimmed name is checked before
      // anything is sent.
      if (!draft.name.trim()) throw new Error('A name is required.');
      // A new contact has no earlier state to compare with, so it is sent without reading the list
      // again.
      if (!id) return patientService.addNextOfKin(patientId, nextOfKinEntry(draft));
      // It is sent whole, and a colleague may have noted another number since.
      const read = async () => {
        // Read anew and not taken from the card's list, which may be older. If the contact is gone
        // by now, `read` gives undefined.
        const now = listOf<NextOfKin>(await patientService.getNextOfKin(patientId));
        const person = now.find(each => idOf(each) === id);
        return person && nextOfKinEntry(person);
      };
      // As opened, as typed and as stored now: all three pass through `nextOfKinEntry`, so that a
      // stray blank or a missing default does not look like a change.
      const { chosen } = await settleMeanwhile(nextOfKinEntry(entry), nextOfKinEntry(draft), { read });
      // `entry` is given as `before` only here: a text that was cleared is absent from `chosen`
      // and has to go out as '' to remove the old one.
      return patientService.updateNextOfKin(patientId, id, nextOfKinEntry(chosen, entry));
    },
    { failed: 'Could not save next of kin.', onDone: onSaved },
  );
  const text = (name: 'name' | (typeof TEXTS)[number], label: string) => ({
    label,
    value: asText(draft[name]),
    onChange: (event: { currentTarget: { value: string } }) =>
      setDraft({ ...draft, [name]: event.currentTarget.value }),
  });
  // Shows the same default that would be sent, without touching the draft, so opening alone does
  // not count as unsaved. A stored 'aunt' becomes an eleventh choice below, while 'mother' is not
  // listed twice.
  const relationship = draft.relationship || 'other';
  return (
    <Dialog
      title={id ? 'Edit next of kin' : 'Add next of kin'}
      onClose={onClose}
      onSubmit={() => save.run()}
      busy={save.busy}
      unsaved={JSON.stringify(draft) !== JSON.stringify(entry)}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={save.busy}>
            Cancel
          </Button>
          <Button type="submit" loading={save.busy}>
            Save
          </Button>
        </>
      )}
    >
      <ActionError of={save} />
      <SimpleGrid cols={2} spacing="sm">
        <TextInput {...text('name', 'Name')} required />
        <Select
          label="Relationship"
          data={[...new Set([...RELATIONSHIPS, relationship])].map(value => ({
            value,
            label: inCapitals(value),
          }))}
          value={relationship}
          allowDeselect={false}
          onChange={value => setDraft({ ...draft, relationship: value ?? 'other' })}
        />
        <TextInput {...text('phone', 'Phone')} type="tel" />
        <TextInput {...text('alternatePhone', 'Other phone')} type="tel" />
      </SimpleGrid>
      <TextInput {...text('address', 'Address')} mt="sm" />
      <Textarea {...text('notes', 'Notes')} mt="sm" autosize minRows={2} />
      <Checkbox
        mt="md"
        label="Primary contact"
        checked={draft.isPrimary === true}
        onChange={event => setDraft({ ...draft, isPrimary: event.currentTarget.checked })}
      />
    </Dialog>
  );
}
