import { Anchor, Text, TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { mayLeave } from '#ui/dialogs/unsaved';
import { useDraft } from '#ui/dialogs/useDraft';
import { RecipientChipInput } from './RecipientChipInput';
import type { ReportContact } from './schedules';

export interface ReportEmail {
  recipients: readonly string[];
  subject: string;
  message: string;
}

interface EmailReportDialogProps {
  contacts: readonly ReportContact[];
  /** What stands there at first. */
  first: ReportEmail;
  /** Under the fields: who is named as the sender. */
  note: string;
  send: (email: ReportEmail) => Promise<unknown>;
  /** Offers to send it again and again instead, to those who are chosen by then. */
  onSchedule?: (recipients: readonly string[]) => void;
  onClose: () => void;
}

/** Sends a report that the server makes to people outside. Mount it to open it. */
export function EmailReportDialog({
  contacts,
  first,
  note,
  send,
  onSchedule,
  onClose,
}: EmailReportDialogProps) {
  const draft = useDraft({
    first,
    check: ({ recipients }) =>
      recipients.length === 0 ? { recipients: 'Add at least one email address.' } : {},
    save: send,
    done: 'Report sent.',
    onDone: onClose,
  });
  const { recipients } = draft.values;
  return (
    <FormDialog title="Email report" draft={draft} submit="Send" onClose={onClose}>
      <RecipientChipInput
        contacts={contacts}
        value={recipients}
        onChange={chosen => draft.change({ recipients: chosen })}
        error={draft.field('recipients').error as string | undefined}
      />
      <TextInput label="Subject" mt="sm" {...draft.field('subject')} />
      <TextInput label="Message" mt="sm" {...draft.field('message')} />
      {onSchedule && (
        <Anchor
          component="button"
          type="button"
          size="sm"
          mt="sm"
          onClick={async () => (await mayLeave()) && onSchedule(recipients)}
        >
          Send this report on a schedule instead
        </Anchor>
      )}
      <Text size="sm" c="gray.7" mt="sm">
        {note}
      </Text>
    </FormDialog>
  );
}
