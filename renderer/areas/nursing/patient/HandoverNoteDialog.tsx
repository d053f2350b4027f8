/*
 * Lets a nurse write a handover note for one patient and submit it to the nurse who takes over.
 * Two loads run side by side: the nurses who can be chosen, which depend on the shift, and a
 * summary suggested from the record, which she may add to her own text. The draft holds the form,
 * checks it and saves it; the save looks the chosen nurse up in the loaded list once more before
 * anything is sent. A note that only waits on the device does not close the dialog but turns it
 * into a warning, since the patient has not changed hands.
 */
import { Alert, Box, Button, Group, Select, Text, Textarea, TextInput } from '@mantine/core';
import { IconCloudOff } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { getUserDisplayName } from '#core/display/names';
import { serverNow } from '#core/http/serverTime';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { canTakeOver, loadIncomingNurses, problemOfIncoming } from '../handover/incomingNurses';
import { loadActiveShift } from '../services/activeShift';
import { handoverService } from '../services/handoverService';
import { getCurrentShift } from '../services/shifts';
import { identifiersOf } from '../tasks/nurseTasks';
import { suggestedSummary } from './suggestedSummary';

interface HandoverNoteDialogProps {
  patientId: string;
  /** Whose record it is, at the top of the dialog. */
  whom: ReactNode;
  user: StoredSessionUser;
  /** What was written already, for another nurse. */
  written?: Partial<typeof EMPTY>;
  /** Where the patient lies, for a nurse whose own shift has ended. */
  wardId?: string;
  onClose: () => void;
}

/**
 * Gives the empty form and also its type, so a field added here reaches the check and the
 * `written` prop. The list of fields that are kept as a draft is written out separately below.
 */
const EMPTY = { handoverTo: '', summary: '', actionItems: '', currentCondition: '' };
/**
 * Text of nothing but spaces counts as missing.
 */
const needed = (text: string, problem: string) => (text.trim() ? undefined : problem);

/**
 * Only fields with a problem stay in the result, so a complete form gives an empty object. A
 * summary of two spaces gives { summary: 'Say how the patient is.' } if the rest is filled in. The
 * current condition is optional and therefore not checked.
 */
const checkNote = (form: typeof EMPTY) =>
  Object.fromEntries(
    Object.entries({
      handoverTo: needed(form.handoverTo, 'Please select an available incoming nurse from the list'),
      summary: needed(form.summary, 'Say how the patient is.'),
      actionItems: needed(form.actionItems, 'Say what is to be done.'),
    }).filter(([, problem]) => problem),
  );

/** Passes one patient to the nurse who takes over. */
export function HandoverNoteDialog({
  patientId,
  whom,
  user,
  written,
  wardId,
  onClose,
}: HandoverNoteDialogProps) {
  // Both the loading of the list and the check at saving get these, so that they judge by the same
  // identity of the nurse who hands over.
  const own = identifiersOf(user);
  // True once a note was stored without reaching the server; the form then gives way to the
  // warning.
  const [waits, setWaits] = useState(false);
  const nurses = useLoaded({
    choice: [user.id],
    load: async signal => {
      // After a shift has ended, the current shift's fields are laid over the loaded one. The ward
      // comes last so that they cannot replace it: the shift's own ward first, else the one given
      // by the caller.
      const shift = await loadActiveShift(user.id, {}, signal);
      const ended = { ...shift, ...getCurrentShift(), wardId: shift.wardId ?? wardId };
      return loadIncomingNurses(shift.isActive ? shift : ended, own);
    },
  });
  const proposal = useLoaded({
    choice: [patientId],
    // No suggestion becomes null, a definite answer, so the dialog can say that there is none once
    // the loading is over.
    load: async signal =>
      suggestedSummary(await handoverService.getAutoSummary(patientId, undefined, signal)) ?? null,
  });
  const draft = useDraft({
    first: { ...EMPTY, ...written },
    check: checkNote,
    save: async form => {
      // Looked up at saving, not when she was picked, because the list may have changed meanwhile.
      // An id that is not in it, perhaps from `written`, leaves this undefined, and the check
      // below is given that as well.
      const incoming = nurses.data?.find(({ id }) => id === form.handoverTo);
      const problem = problemOfIncoming(incoming, own);
      // Thrown before the note is built, so nothing is sent or stored for a nurse who cannot take
      // over.
      if (problem) throw new Error(problem);
      // When blank it is left out of the note altogether, as spreading an empty string adds no
      // key.
      const { currentCondition } = form;
      // The date is taken at the moment of saving, from serverNow and not directly from the
      // device's clock.
      const note = {
        patientId,
        handoverTo: form.handoverTo,
        summary: form.summary.trim(),
        actionItems: form.actionItems.trim(),
        ...(currentCondition.trim() && { currentCondition: currentCondition.trim() }),
        handoverDate: serverNow().toISOString(),
      };
      // The note itself carries only the id of the incoming nurse; the names travel beside it, so
      // that a note still waiting here can be shown with them.
      return handoverService.create(note, {
        handoverFromName: getUserDisplayName(user),
        handoverToName: incoming?.name,
      });
    },
    done: 'Handover note submitted successfully',
    failed: 'Failed to submit handover',
    // A note that was sent closes the dialog at once. One that waits keeps it open, or she would
    // leave believing that the patient was taken over.
    onDone: (_, isWaiting) => (isWaiting ? setWaits(true) : onClose()),
  });
  // Kept for each patient separately. The incoming nurse is not in the list, so a restored text
  // does not bring back an earlier choice of person.
  useKeptDraft(`handover note ${patientId}`, draft, ['summary', 'actionItems', 'currentCondition']);
  const { field, values } = draft;
  // Stands below all the hooks, since React needs the same ones to run at every render.
  if (waits)
    return (
      <Dialog
        title="Not handed over yet"
        sub={whom}
        onClose={onClose}
        foot={<Button onClick={onClose}>I hand over in person</Button>}
      >
        <Alert color="warning" icon={<IconCloudOff size={18} />} role="alert">
          There is no connection, so your note waits on this device and nobody has received it. Tell the
          incoming nurse yourself: until she knows, the patient is yours.
        </Alert>
      </Dialog>
    );
  // Null or undefined while there is nothing to offer; the loading and error states tell below
  // which case it is.
  const suggestion = proposal.data;
  // Using the suggestion appends it: 'Slept well. ' and 'Pain is less.' become 'Slept well.', a
  // line break, 'Pain is less.', and an empty summary gets no leading break. The button stays
  // disabled while the summary contains the whole suggestion, so a second press cannot double it.
  // The error about the nurses shows only if there is no list at all; nurses who cannot take over
  // are listed but cannot be picked.
  return (
    <FormDialog
      title="Hand over"
      sub={whom}
      size={860}
      draft={draft}
      submit="Submit handover"
      onClose={onClose}
    >
      {Boolean(nurses.error) && !nurses.data && (
        <ActionError of={{ error: 'The nurses could not be loaded.', clearError: nurses.reload }} />
      )}
      <Group align="flex-start" gap="lg">
        <Box flex="1 1 340px">
          <Select
            label="Incoming nurse"
            withAsterisk
            searchable
            openOnFocus={false}
            placeholder={nurses.loading ? 'Loading…' : 'Who takes over?'}
            nothingFoundMessage="Nobody found"
            data={(nurses.data ?? []).map(nurse => ({
              value: nurse.id,
              label: [nurse.name, nurse._rostered ? 'on this ward next shift' : nurse._avail?.label]
                .filter(Boolean)
                .join(' · '),
              disabled: !canTakeOver(nurse),
            }))}
            {...field('handoverTo')}
          />
          <Textarea mt="md" label="Summary" withAsterisk autosize minRows={3} {...field('summary')} />
          <Textarea
            mt="sm"
            label="Action items"
            withAsterisk
            autosize
            minRows={2}
            {...field('actionItems')}
          />
          <TextInput mt="sm" label="Current condition" {...field('currentCondition')} />
        </Box>
        {/* Beside the fields, and there from the start: it comes late, and they stay where they are. */}
        <Box flex="1 1 260px">
          {suggestion && (
            <Alert color="info" title={suggestion.ai ? 'Suggested by the assistant' : 'From the record'}>
              <Text size="sm" mah={200} tabIndex={0} style={{ whiteSpace: 'pre-line', overflow: 'auto' }}>
                {suggestion.text}
              </Text>
              <Button
                mt="xs"
                size="compact-sm"
                variant="default"
                disabled={values.summary.includes(suggestion.text)}
                onClick={() =>
                  draft.change({
                    summary: [values.summary.trimEnd(), suggestion.text].filter(Boolean).join('\n'),
                  })
                }
              >
                Use this and go on writing
              </Button>
            </Alert>
          )}
          {!suggestion && !proposal.loading && (
            <Text size="sm" c="dimmed">
              {proposal.error
                ? 'The summary that the record suggests could not be loaded.'
                : 'The record suggests no summary.'}
            </Text>
          )}
        </Box>
      </Group>
    </FormDialog>
  );
}
