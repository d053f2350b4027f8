/*
 * Lists the operative notes of a case, newest number first, and offers a form for a further one.
 * The form compares what is typed with the operation as it was booked and asks when the side seems
 * to differ. Its rules for checking, for what counts as content and for the request body come from
 * operativeNotes. Saved notes can't be opened for editing here; the section only loads, numbers
 * and displays them.
 */
import { Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { useMemo } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { FactList } from '#ui/page/FactList';
import { EntryLog } from '#ui/record/EntryLog';
import { InlineForm } from '#ui/record/InlineForm';
import { operatingTheatresService, PARTS } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { lateralityOf } from '../shared/caseRules';
import { SideQuestion } from '../shared/Operation';
import { LATERALITY_OPTIONS } from '../vocabulary';
import { checkNote, hasContent, NO_NOTE, noteBody } from './operativeNotes';

/**
 * The draft drives everything: the inputs write to it, the questions about the side read from it,
 * and saving sends it through noteBody.
 */
function NoteForm({ booking, onClose }: { booking: TheatreBooking; onClose: () => void }) {
  // The side read from the booked procedure's name; an empty string means that the name gives
  // none.
  const planned = lateralityOf(booking.procedureNameSnapshot);
  const draft = useDraft({
    first: NO_NOTE,
    check: checkNote,
    // The form holds texts such as a comma-separated list of complications, whereas a stored note
    // has arrays, so the form can't be sent as it is.
    save: form => operatingTheatresService.createOperativeNote(booking._id, noteBody(form)),
    done: 'Operative note added',
    failed: 'Failed to add operative note',
    onDone: onClose,
  });
  // The name contains the booking id, so typing kept for one case doesn't turn up in the note of
  // another. It takes the finished draft and therefore has to follow useDraft.
  useKeptDraft(`operative note ${booking._id}`, draft);
  // Asks only where the booking names a side. If the plan says left and the form says right, the
  // red question appears under the field; if the plan names none, any choice passes silently. It
  // is a question and no check, so the note can still be saved.
  const differs = planned !== '' && draft.values.laterality !== planned;
  return (
    <InlineForm draft={draft} submit="Add note" onClose={onClose}>
      <Text component="h3" size="sm" fw={600} mb="xs">
        New operative note
      </Text>
      <SideQuestion
        of={booking.procedureNameSnapshot}
        text={`${draft.values.procedurePlanned} ${draft.values.procedurePerformed}`}
      />
      <SimpleGrid cols={2} spacing="sm" mb="sm">
        <TextInput
          label="Procedure Planned"
          placeholder="e.g. Laparoscopic cholecystectomy"
          {...draft.field('procedurePlanned')}
        />
        <TextInput
          label="Procedure Performed"
          placeholder="What was actually done"
          {...draft.field('procedurePerformed')}
        />
        <div>
          <Select
            label="Laterality"
            data={LATERALITY_OPTIONS.options}
            allowDeselect={false}
            {...draft.field('laterality')}
          />
          {differs && (
            <Text size="sm" c="red.7" fw={600} role="status" mt={4}>
              The operation was planned as “{booking.procedureNameSnapshot}”. Is “
              {LATERALITY_OPTIONS.label(draft.values.laterality)}” right?
            </Text>
          )}
        </div>
        <NumberField
          label="Estimated Blood Loss (ml)"
          placeholder="e.g. 150"
          min={0}
          decimals={0}
          {...draft.field('estimatedBloodLoss')}
        />
        <Textarea
          label="Findings"
          placeholder="Intra-operative findings..."
          rows={3}
          {...draft.field('findings')}
        />
        <Textarea
          label="Complications (comma-separated)"
          placeholder="e.g. minor bleeding, adhesions"
          rows={3}
          {...draft.field('complications')}
        />
        <Textarea
          label="Specimens (comma-separated)"
          placeholder="Specimens collected..."
          rows={2}
          {...draft.field('specimens')}
        />
        <Textarea
          label="Drain Details"
          placeholder="Drain type, location..."
          rows={2}
          {...draft.field('drainDetails')}
        />
      </SimpleGrid>
    </InlineForm>
  );
}

interface OperativeNotesSectionProps {
  /**
   * Used for loading the notes, while the form saves under booking._id; the two must belong to the
   * same case.
   */
  bookingId: string;
  booking: TheatreBooking;
  /**
   * Decides only whether the form is offered; the notes are shown either way.
   */
  canManage: boolean;
}

/** What the surgeon found and did: a note is never changed, a new one corrects it. */
export function OperativeNotesSection({ bookingId, booking, canManage }: OperativeNotesSectionProps) {
  // The result is a list, although the method's name speaks of one note.
  const notes = useLoaded({
    choice: [bookingId],
    load: signal => operatingTheatresService.getOperativeNoteByBooking(bookingId, signal),
    changes: [PARTS.notes],
  });
  // The order of the steps matters. Notes without content go first, so they leave no gap in the
  // numbers. Numbering comes before the reversal, so the first note loaded stays number 1 however
  // many follow. Three rows with an empty second one give 1 and 2, shown as 2, 1. Both filter and
  // map build new arrays, so reverse doesn't disturb the loaded data. While nothing is loaded the
  // result stays undefined, which is not the same as an empty list.
  const numbered = useMemo(
    () =>
      notes.data
        ?.filter(hasContent)
        .map((note, index) => ({ ...note, number: index + 1 }))
        .reverse(),
    [notes.data],
  );
  // EntryLog gets the load state as it is, with only the rows exchanged for the numbered ones.
  // Blood loss is compared with undefined instead of being tested for truth, so a recorded 0 reads
  // "0 ml" and only a missing value shows the dashes. An empty creation time is passed on as
  // undefined.
  return (
    <EntryLog
      title="Operative Notes"
      from={{ ...notes, data: numbered }}
      failed="The operative notes could not be loaded."
      empty="No operative notes yet."
      add="+ Add operative note"
      head={note => ({
        title: `Note ${note.number}`,
        at: note.createdAt || undefined,
        by: note.createdByName,
      })}
      form={canManage ? close => <NoteForm booking={booking} onClose={close} /> : undefined}
    >
      {note => (
        <>
          <SyncPendingBadge item={note} />
          <FactList
            facts={[
              ['Procedure Planned', note.procedurePlanned],
              ['Procedure Performed', note.procedurePerformed || '---'],
              ['Laterality', LATERALITY_OPTIONS.label(note.laterality)],
              [
                'Estimated Blood Loss',
                note.estimatedBloodLoss === undefined ? '---' : `${note.estimatedBloodLoss} ml`,
              ],
              ['Findings', note.findings || '---', true],
              ['Complications', note.complications.join(', '), true],
              ['Specimens', note.specimensTaken.join(', ')],
              ['Drain Details', note.drainDetails],
            ]}
          />
        </>
      )}
    </EntryLog>
  );
}
