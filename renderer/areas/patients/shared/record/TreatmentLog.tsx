/*
 * Shows the treatments noted for a patient, with a form to add one and a button for writers to
 * delete their own. `TreatmentLog` loads the entries and decides whether the form is mounted;
 * `TreatmentForm` checks, saves and then only closes itself. It does not reload the list, which
 * relies on the `treatment-logs` change for new entries. Deleting asks first and names the log as
 * what to reload.
 */
import { Button, Textarea } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { formatDateTime, parseMoment } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { askPerson } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { PageCard } from '#ui/page/PageCard';
import { InlineForm } from '#ui/record/InlineForm';
import { type TreatmentLogEntry, treatmentLogService } from '../../services/treatmentLogService';
import { type PresentVisit, visitLink } from '../presentVisit';
import './record.css';

/**
 * `visit` is used only by the form, which links a new entry to it; the list shows the entries of
 * the patient whatever visit they belong to.
 */
interface TreatmentLogProps {
  patientId: string;
  user: StoredSessionUser;
  /** What is given now belongs to it. */
  visit?: PresentVisit;
  /** Only to be read. */
  readOnly?: boolean;
}

/** The running list of treatments, each signed by who wrote it. */
export function TreatmentLog({ patientId, user, visit, readOnly = false }: TreatmentLogProps) {
  // While the form is open the button for adding is hidden, so there is one form at a time.
  const [isAdding, setIsAdding] = useState(false);
  const log = useLoaded({
    choice: [patientId],
    load: signal => treatmentLogService.getByPatient(patientId, signal),
    changes: ['treatment-logs'],
  });
  // The entry is passed to `run` as the object from the list, so comparing `remove.running?.[0]`
  // with a row tells which button shows the spinner. The others are merely disabled meanwhile.
  const remove = useAction(
    async (entry: TreatmentLogEntry) => {
      const isMeant = await askPerson({
        title: 'Delete this treatment?',
        message: `“${entry.treatmentProvided}”, ${formatDateTime(entry.dateTime, 'short', 'without a time')}. Nobody can read it afterwards.`,
        confirmLabel: 'Delete',
        danger: true,
      });
      // A refusal ends the action normally, before anything is sent.
      if (!isMeant) return;
      try {
        await treatmentLogService.delete(patientId, idOf(entry));
      } catch (error) {
        // The card has no place for an action's error, so it is told in a toast. Being caught
        // here, a failure does not reject the action.
        Toast.error(apiErrorMessage(error, 'The entry could not be deleted.'));
      }
    },
    { reload: log },
  );
  // The first of the three fields that is not null or undefined counts, as text: `{ userId: 7 }`
  // gives '7', which the strict comparison with `officerId` needs. With no id it is '', and the
  // check on '' below keeps an entry with an empty `officerId` from passing as one's own.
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
        <div className="pfp-log-form">
          <TreatmentForm patientId={patientId} visit={visit} onClose={() => setIsAdding(false)} />
        </div>
      )}
      <Loaded from={log} failed="The treatment log could not be loaded." empty="No treatments recorded">
        {entries => (
          <ul className="pfp-log">
            {entries.map(entry => (
              <li key={idOf(entry)}>
                <div className="pfp-log-head">
                  <span>
                    {formatDateTime(entry.dateTime, 'short', '--')} · {entry.officerName || 'Unknown Officer'}{' '}
                    {entry._isLocal && <Tag color="warning">Waits to be sent</Tag>}
                  </span>
                  {!readOnly && own !== '' && entry.officerId === own && (
                    <Button
                      size="compact-xs"
                      variant="subtle"
                      color="critical"
                      loading={remove.running?.[0] === entry}
                      disabled={remove.busy}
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

/**
 * An empty `dateTime` is a valid start and stands for "just now"; only the treatment has to be
 * filled in.
 */
const NOTHING_GIVEN = { treatmentProvided: '', dateTime: '' };

/** What was given, and when if not just now. */
function TreatmentForm({
  patientId,
  visit,
  onClose,
}: Pick<TreatmentLogProps, 'patientId' | 'visit'> & { onClose: () => void }) {
  const draft = useDraft({
    first: NOTHING_GIVEN,
    // Blanks alone are refused. The message is keyed by the field's name, and an empty object lets
    // the draft through; the time is not checked.
    check: ({ treatmentProvided }) =>
      treatmentProvided.trim() ? {} : { treatmentProvided: 'Write down what was given.' },
    // If `parseMoment` finds no moment, `dateTime` stays undefined and the entry is created
    // without a time. Otherwise it goes out as an ISO string in UTC, whatever the local zone of
    // the input.
    save: ({ treatmentProvided, dateTime }) =>
      treatmentLogService.create(patientId, {
        treatmentProvided: treatmentProvided.trim(),
        dateTime: parseMoment(dateTime)?.toISOString(),
        ...visitLink(visit),
      }),
    done: 'Treatment recorded',
    onDone: onClose,
  });
  // The patient's id is part of the key, so that text begun for one patient does not turn up in
  // the form of another.
  useKeptDraft(`treatment ${patientId}`, draft, ['treatmentProvided', 'dateTime'], 'dateTime');
  return (
    <InlineForm draft={draft} submit="Save" onClose={onClose}>
      <Textarea
        label="Treatment provided"
        autosize
        minRows={2}
        autoFocus
        mb="sm"
        {...draft.field('treatmentProvided')}
      />
      <DateTimeInput
        label="Given at"
        description="Left empty: just now"
        w={280}
        mb="sm"
        {...draft.field('dateTime')}
      />
    </InlineForm>
  );
}
