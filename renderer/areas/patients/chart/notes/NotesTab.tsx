/*
 * Shows the notes of a patient and lets somebody add one. NotesTab owns the list and decides
 * whether the composer is open; NoteComposer owns the text and the saving. A saved note goes back
 * up through onSaved, is put before the loaded ones at once, and a reload follows. Typed text is
 * kept under a key for each patient, and the chart is told through onUnsaved while there is any.
 */
import { Button, Group, Textarea } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { PageCard } from '#ui/page/PageCard';
import { patientService } from '../../services/patientService';
import { ChartTrouble } from '../../shared/record/ChartTrouble';
import type { PatientChartData } from '../usePatientChart';
import { type ChartNote, withWritten, writtenNote } from './chartNotes';
import { NoteSectionsView } from './NoteSectionsView';

interface NotesTabProps {
  chart: PatientChartData;
  readOnly?: boolean;
  /** Told whether something is typed that would be lost with the chart. */
  onUnsaved: (isUnsaved: boolean) => void;
}

/**
 * NotesTab and NoteComposer must use the same key: the first looks here whether to open the
 * composer, the second takes the text from here.
 */
const keptFor = (patientId: string) => `chart note ${patientId}`;

/** What was written about the patient, and the place to write more. */
export function NotesTab({ chart, readOnly, onUnsaved }: NotesTabProps) {
  const { notes, patientId } = chart;
  // Runs on mount only. Text kept from before opens the composer straight away, but not in a chart
  // that is read only.
  const [isWriting, setIsWriting] = useState(() => !readOnly && keptTyping(keptFor(patientId)) !== undefined);
  const [written, setWritten] = useState<ChartNote[]>([]);
  // The empty check and the list both use this and not the loaded rows, so a first note just saved
  // replaces "No notes yet" without waiting for the reload.
  const shown = withWritten(notes.data?.rows ?? [], written);
  const close = () => {
    setIsWriting(false);
    // Needed here because the effect in NoteComposer has no cleanup: when the composer unmounts
    // with text in it, nothing else would take back its last true.
    onUnsaved(false);
  };
  const addWritten = (note: ChartNote) => {
    // Newest first, and built on the previous state so that notes saved one after the other are
    // all kept.
    setWritten(others => [note, ...others]);
    close();
    void notes.reload();
  };
  return (
    <PageCard
      title="Clinical notes"
      flush
      tools={
        !readOnly &&
        !isWriting && (
          <Button size="xs" leftSection={<IconPlus size={14} />} onClick={() => setIsWriting(true)}>
            Add note
          </Button>
        )
      }
    >
      {isWriting && (
        <NoteComposer patientId={patientId} onClose={close} onSaved={addWritten} onUnsaved={onUnsaved} />
      )}
      <Loaded
        from={notes}
        failed="The notes could not be loaded."
        isEmpty={() => shown.length === 0}
        empty="No notes yet"
      >
        {data => (
          <>
            <ChartTrouble
              of={[['some of the notes', { ...notes, error: data.isPartial, data: undefined }]]}
            />
            <ul className="pd-notes">
              {shown.map(note => (
                <li key={note._id}>
                  <p className="pd-quiet">
                    {[formatDateTime(note.createdAt, 'short', '--'), note.authorName]
                      .filter(Boolean)
                      .join(' · ')}{' '}
                    {note._id.startsWith('local') && <Tag color="warning">Waits to be sent</Tag>}
                  </p>
                  <NoteSectionsView text={note.note} />
                </li>
              ))}
            </ul>
          </>
        )}
      </Loaded>
    </PageCard>
  );
}

interface NoteComposerProps {
  patientId: string;
  onClose: () => void;
  onSaved: (note: ChartNote) => void;
  onUnsaved: NotesTabProps['onUnsaved'];
}

function NoteComposer({ patientId, onClose, onSaved, onUnsaved }: NoteComposerProps) {
  const place = keptFor(patientId);
  const [text, setText] = useState(() => keptTyping<{ text: string }>(place)?.text ?? '');
  // Blanks alone count as nothing written: they are not kept, not reported as unsaved and cannot
  // be sent.
  const isWritten = text.trim() !== '';
  const forget = useKeptTyping(place, isWritten ? { text } : undefined);
  // Also runs on mount, so text restored from an earlier visit is reported before anybody types.
  useEffect(() => onUnsaved(isWritten), [onUnsaved, isWritten]);
  const save = useAction(
    async () =>
      writtenNote(await patientService.createMedicalNote(patientId, { note: text.trim() }), text.trim()),
    {
      failed: 'Failed to save note. Please try again.',
      // The kept text has to go before onSaved closes the composer. Were it still there at the
      // next mount, the tab would open with a note that is already saved.
      onDone: note => {
        forget();
        onSaved(note);
      },
    },
  );
  return (
    <form
      className="pd-form"
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        if (isWritten) void save.run();
      }}
    >
      <ActionError of={save} />
      <Textarea
        label="New note"
        placeholder="Headings such as “Assessment:” and “Plan:” are shown as sections"
        autosize
        minRows={4}
        autoFocus
        value={text}
        readOnly={save.busy}
        onChange={event => setText(event.currentTarget.value)}
      />
      <Group justify="flex-end" gap="xs" mt="sm">
        <Button variant="default" onClick={onClose} disabled={save.busy}>
          Cancel
        </Button>
        <Button type="submit" loading={save.busy} disabled={!isWritten}>
          Save note
        </Button>
      </Group>
    </form>
  );
}
