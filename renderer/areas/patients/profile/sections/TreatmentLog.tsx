/*
 * Shows a patient's treatment entries and lets the user add new ones and delete their own.
 * TreatmentLog owns the loaded list and whether the form is open; TreatmentForm owns the typed
 * text and time and does the saving. After a save the form reports back, and the list closes it
 * and reloads. With readOnly set, neither the button for adding nor those for deleting are
 * offered.
 */
import { Button, Textarea, TextInput } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import {
  type TreatmentLogEntry,
  treatmentLogService,
  treatmentsOf,
} from '../../services/treatmentLogService';

interface TreatmentLogProps {
  patientId: string;
  user: StoredSessionUser;
  /** Only to be read. */
  readOnly?: boolean;
}

/** The running list of treatments, each signed by who wrote it. */
export function TreatmentLog({ patientId, user, readOnly = false }: TreatmentLogProps) {
  const [isAdding, setIsAdding] = useState(false);
  const log = useLoaded({
    choice: [patientId],
    // One page of at most 50 entries is asked for, and the count in the title is that of the
    // entries loaded here.
    load: async signal =>
      treatmentsOf(await treatmentLogService.getByPatient(patientId, { page: 1, limit: 50 }, signal)),
    changes: ['treatment-logs'],
  });
  // Gets the entry itself as its argument, which the list compares by identity with
  // remove.running, so that only the button of the entry being deleted shows as busy.
  const remove = useAction(
    async (entry: TreatmentLogEntry) => {
      try {
        await treatmentLogService.delete(patientId, idOf(entry));
      } catch (error) {
        // The error is caught here and not passed on, so a failed deletion is told by this toast
        // and the action itself ends normally.
        Toast.error(apiErrorMessage(error, 'The entry could not be deleted.'));
      }
    },
    { reload: log },
  );
  // The first of the three fields that is neither null nor undefined, as a string, because it is
  // compared strictly with officerId. Without any of them it is empty, and the check for that
  // below keeps a user without an id from matching entries whose officerId is empty too.
  const own = String(user.id ?? user.userId ?? user._id ?? '');
  return (
    <PageCard
      title="Treatment log"
      count={log.data?.length}
      tools={
        !isAdding &&
        !readOnly && (
          <Button
            size="xs"
            variant="default"
            leftSection={<IconPlus size={14} />}
            onClick={() => setIsAdding(true)}
          >
            Add entry
          </Button>
        )
      }
    >
      {isAdding && (
        <TreatmentForm
          patientId={patientId}
          onClose={() => setIsAdding(false)}
          onSaved={() => {
            // Closing unmounts the form, which also clears what was typed. The reload is not
            // awaited, so the form is gone before the new entry appears.
            setIsAdding(false);
            void log.reload();
          }}
        />
      )}
      <Loaded from={log} failed="The treatment log could not be loaded." empty="No treatments recorded">
        {entries => (
          <ul className="pfp-log">
            {entries.map(entry => (
              <li key={idOf(entry)}>
                <div className="pfp-log-head">
                  <span>
                    {formatDateTime(entry.dateTime, 'numeric', '--')} ·{' '}
                    {entry.officerName || 'Unknown Officer'}{' '}
                    {entry._isLocal && <Tag color="warning">Waits to be sent</Tag>}
                  </span>
                  {!readOnly && own !== '' && entry.officerId === own && (
                    <Button
                      size="compact-xs"
                      variant="subtle"
                      color="critical"
                      loading={remove.running?.[0] === entry}
                      onClick={() => remove.run(entry)}
                    >
                      Delete
                    </Button>
                  )}
                </div>
                <p>{entry.treatmentProvided}</p>
              </li>
            ))}
          </ul>
        )}
      </Loaded>
    </PageCard>
  );
}

interface TreatmentFormProps {
  patientId: string;
  onClose: () => void;
  onSaved: () => void;
}

/** What was given, and when if not just now. */
function TreatmentForm({ patientId, onClose, onSaved }: TreatmentFormProps) {
  const [text, setText] = useState('');
  // Holds the value of a datetime-local field, which carries no zone. On saving it is read as the
  // device's local time and sent in UTC: "2026-03-05T14:30" on a device two hours ahead of UTC
  // becomes "2026-03-05T12:30:00.000Z". If the field is empty, dateTime is left out of the request
  // altogether.
  const [time, setTime] = useState('');
  // The form is closed through onDone, so after a failure it stays open with its text and the user
  // can try again.
  const save = useAction(
    () =>
      treatmentLogService.create(patientId, {
        treatmentProvided: text.trim(),
        ...(time && { dateTime: new Date(time).toISOString() }),
      }),
    { failed: 'The treatment could not be saved. Please try again.', onDone: onSaved },
  );
  // Cancel is disabled during a save, so that the form does not vanish while its request is still
  // running.
  return (
    <form
      className="pfp-log-form"
      onSubmit={event => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        // Spaces alone count as empty, by the same test that disables the Save button.
        if (text.trim()) void save.run();
      }}
    >
      <ActionError of={save} />
      <Textarea
        label="Treatment provided"
        autosize
        minRows={2}
        value={text}
        onChange={event => setText(event.currentTarget.value)}
        data-autofocus
      />
      <div className="pfp-log-foot">
        <TextInput
          label="Given at"
          type="datetime-local"
          value={time}
          onChange={event => setTime(event.currentTarget.value)}
        />
        <Button variant="default" onClick={onClose} disabled={save.busy}>
          Cancel
        </Button>
        <Button type="submit" loading={save.busy} disabled={!text.trim()}>
          Save
        </Button>
      </div>
    </form>
  );
}
