/*
 * Lets a nurse write a note on a patient, either in four parts with a pain score or as free text.
 * Both kinds live in one draft, whose mode decides which fields are drawn; the draft checks the
 * form, saves it and then tells the rest of the screen. What was typed is kept for each patient,
 * so it can be taken up again after an interruption.
 */
import { Textarea } from '@mantine/core';
import type { ReactNode } from 'react';
import { emitDataChanged } from '#core/events/dataChanged';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberText } from '#ui/inputs/NumberText';
import { ViewTabs } from '#ui/page/ViewTabs';
import { checkNurseNote, EMPTY_NOTE, saveNurseNote } from './nurseNote';

interface NurseNoteDialogProps {
  patientId: string;
  /** Whose record it is, at the top of the dialog. */
  whom: ReactNode;
  onClose: () => void;
}

/** A nursing note: in four parts, or free. */
export function NurseNoteDialog({ patientId, whom, onClose }: NurseNoteDialogProps) {
  const draft = useDraft({
    first: EMPTY_NOTE,
    check: checkNurseNote,
    // The whole form goes along, mode included, so that the saving can tell which kind of note it
    // has.
    save: form => saveNurseNote(patientId, form),
    done: 'Note recorded successfully',
    failed: 'Failed to save note. Please try again.',
    // Runs only after a successful save. The change is announced before the dialog closes, so that
    // lists of notes which listen for it can load again.
    onDone: () => {
      emitDataChanged('patient-notes', 'create');
      onClose();
    },
  });
  // No fields are named here, so the mode is kept along with the texts. Without it a restored free
  // note would sit hidden behind the four-part form.
  useKeptDraft(`nursing note ${patientId}`, draft);
  const { field, values } = draft;
  // Switching the tab changes the mode alone: what was typed in the other form stays in the draft
  // and is there again on the way back.
  return (
    <FormDialog title="Write note" sub={whom} draft={draft} submit="Save note" onClose={onClose}>
      <ViewTabs
        label="Kind of note"
        value={values.mode}
        onChange={mode => draft.change({ mode })}
        options={[
          { value: 'soap', label: 'In four parts' },
          { value: 'free', label: 'Free' },
        ]}
      />
      {values.mode === 'soap' ? (
        <>
          <Textarea
            mt="md"
            label="Subjective"
            description="What the patient says"
            withAsterisk
            autosize
            minRows={2}
            {...field('subjective')}
          />
          <Textarea
            mt="sm"
            label="Objective"
            description="What you see and measure"
            withAsterisk
            autosize
            minRows={2}
            {...field('objective')}
          />
          <Textarea mt="sm" label="Assessment" withAsterisk autosize minRows={2} {...field('assessment')} />
          <Textarea mt="sm" label="Plan" withAsterisk autosize minRows={2} {...field('plan')} />
          <NumberText
            mt="sm"
            w={180}
            label="Pain score"
            description="0 to 10, empty when not asked"
            {...field('painScore')}
          />
        </>
      ) : (
        <Textarea mt="md" label="Note" withAsterisk autosize minRows={5} data-autofocus {...field('note')} />
      )}
    </FormDialog>
  );
}
