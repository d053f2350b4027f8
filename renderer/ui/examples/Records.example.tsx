import { Stack, Textarea, TextInput } from '@mantine/core';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { FactList } from '#ui/page/FactList';
import { EntryLog } from '#ui/record/EntryLog';
import { InlineForm } from '#ui/record/InlineForm';
import { RecordSection } from '#ui/record/RecordSection';

interface Implant {
  id: string;
  name: string;
  serial: string;
}
interface Note {
  id: string;
  createdAt: string;
  author: string;
  findings: string;
  bloodLoss?: number;
  voidReason?: string;
}

// In a subsystem these come from its services; where there is no record, the answer is null.
let implant: Implant | null = null;
const notes: Note[] = [
  {
    id: 'n2',
    createdAt: '2026-12-30T10:05',
    author: 'Dr Henry Vagi',
    findings: 'Clean wound.',
    bloodLoss: 50,
  },
  {
    id: 'n1',
    createdAt: '2026-12-30T09:40',
    author: 'Dr Henry Vagi',
    findings: 'Left knee opened.',
    voidReason: 'It was the right knee.',
  },
];

function ImplantForm({ of, onClose }: { of: Implant | null; onClose: () => void }) {
  const draft = useDraft({
    first: of ?? { id: 'i1', name: '', serial: '' },
    save: async entered => {
      implant = entered;
    },
    done: 'Implant recorded',
    onDone: onClose,
  });
  return (
    <InlineForm draft={draft} submit="Save implant" onClose={onClose}>
      <TextInput label="Implant" mb="md" {...draft.field('name')} />
      <TextInput label="Serial number" mb="md" {...draft.field('serial')} />
    </InlineForm>
  );
}

function NoteForm({ onClose }: { onClose: () => void }) {
  const draft = useDraft({ first: { findings: '', bloodLoss: '' }, save: async () => {}, onDone: onClose });
  return (
    <InlineForm draft={draft} submit="Add note" onClose={onClose}>
      <Textarea label="Findings" mb="md" {...draft.field('findings')} />
      <NumberField label="Estimated blood loss" unit="mL" mb="md" {...draft.field('bloodLoss')} />
    </InlineForm>
  );
}

/** A case's records: one of a kind that can be changed, and notes that never are. */
export function RecordsExample() {
  const loadedImplant = useLoaded({ load: async () => implant });
  const loadedNotes = useLoaded({ load: async () => notes });
  return (
    <Stack p="lg" maw={720}>
      <RecordSection
        title="Implant"
        from={loadedImplant}
        empty="No implant recorded."
        add="Record implant"
        form={(record, close) => <ImplantForm of={record} onClose={close} />}
      >
        {record => (
          <FactList
            facts={[
              ['Implant', record.name],
              ['Serial number', record.serial],
            ]}
          />
        )}
      </RecordSection>
      <EntryLog
        title="Operative notes"
        from={loadedNotes}
        empty="No operative notes yet."
        add="Add operative note"
        head={note => ({
          title: `Note ${note.id.slice(1)}`,
          at: note.createdAt,
          by: note.author,
          voided: note.voidReason,
        })}
        form={close => <NoteForm onClose={close} />}
        onVoid={async () => {}}
      >
        {note => (
          <FactList
            facts={[
              ['Findings', note.findings],
              ['Estimated blood loss', note.bloodLoss && `${note.bloodLoss} mL`],
            ]}
          />
        )}
      </EntryLog>
    </Stack>
  );
}
