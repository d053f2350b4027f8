/*
 * Shows one form entry in a dialog that works in three modes: filling a new one, viewing and
 * amending. The recorder hook holds the mode, the entry and the actions, and the component turns
 * them into what the dialog displays. Until the form is loaded the same dialog frame carries a
 * skeleton or an error. A save goes from the dialog to the recorder, whose callback reloads the
 * earlier entries and then tells the caller. The notice above the form and the buttons below it
 * both read from that one recorder.
 */
import { Alert, Button, TextInput } from '@mantine/core';
import { IconCloudOff, IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { byServers } from '#core/http/serverTime';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { useIsAvailable } from '#ui/shell/usePresence';
import { entryTime } from '../services/answerText';
import type { ClinicalFormContext } from '../services/formDefinition';
import { rowsAmong } from '../services/formRules';
import { entryState, entryStatus } from '../vocabulary';
import { AssessmentDialog } from './AssessmentDialog';
import { fallWarning } from './form/fallWarning';
import { useEarlierEntries } from './useEarlierEntries';
import {
  type CustomFormEntryRecorderProps,
  type EntryRecorder,
  signedBy,
  useEntryRecorder,
} from './useEntryRecorder';

export type { CustomFormEntryRecorderProps } from './useEntryRecorder';

/**
 * Used when loading fails offline in view or amend mode, where an entry already exists. A new form
 * that fails to load gets the general message.
 */
const NOT_ON_DEVICE =
  'This form is filled already, but its answers are not on this device. Read them once the connection is back.';

/** The form's facts as the dialog's head names a patient. */
function patientOf({ patient }: ClinicalFormContext) {
  // The context may come without a patient; every field is then undefined instead of the
  // destructuring throwing. A null name also becomes undefined.
  const { id, fullName, hospitalNumber, gender, dateOfBirth } = patient ?? {};
  return { id, fullName: fullName ?? undefined, hospitalNumber, gender, dateOfBirth };
}

/** One own form of a patient in a dialog: filled, corrected, signed, withdrawn or printed, online and offline. */
export function CustomFormEntryRecorder(props: CustomFormEntryRecorderProps) {
  const { formCode, formName, patientId, onClose } = props;
  // `onSaved` comes after the spread so that it replaces the caller's own, which it then calls
  // itself.
  const recorder = useEntryRecorder({
    ...props,
    // `reload` is declared further down, because its hook needs `recorder.open`. That works as
    // long as this callback runs after the render; called during `useEntryRecorder` itself, it
    // would throw.
    onSaved: entry => {
      void reload();
      props.onSaved?.(entry);
    },
  });
  const { opened, mode, entry, print } = recorder;
  const { data } = opened;
  const form = data && {
    definition: data.definition,
    patientBirthDate: data.context.patient?.dateOfBirth,
  };
  const { earlier, reload } = useEarlierEntries(patientId, formCode, recorder.open, form);
  const isOnline = useIsAvailable();
  // During a correction the entry being corrected is taken out of its own history: with entries 7,
  // 8 and 9, amending 8 leaves 7 and 9. In view mode it stays in the list and is pointed out
  // through `present`.
  const others = {
    ...earlier,
    entries: earlier.entries.filter(({ id }) => mode !== 'amend' || id !== entry?.id),
  };
  // Worked out only in view mode and while there is a message about something just done, so simply
  // opening an old entry raises no warning. An empty result hides the alert.
  const fallen =
    data && mode === 'view' && recorder.said ? fallWarning(data.definition, earlier.entries, entry?.id) : '';
  // Shared by the loading dialog and the loaded one, so title, notice and closing stay the same
  // across the change. The patient and the print button wait for the data.
  const frame = {
    title: formName,
    patient: data && patientOf(data.context),
    notice: <Notice recorder={recorder} fallen={fallen} />,
    onClose,
    actions: data && (
      <Button
        variant="default"
        size="xs"
        leftSection={<IconPrinter size={14} />}
        loading={print.busy}
        onClick={() => print.run()}
      >
        {entry ? 'Print' : 'Print empty form'}
      </Button>
    ),
  };

  // The error shows only once loading has stopped, so a retry goes back to the skeleton.
  if (!data) {
    return (
      <AssessmentDialog {...frame} definition={null} earlier={others}>
        {opened.error && !opened.loading ? (
          <LoadFailed
            what={mode !== 'fill' && !isOnline ? NOT_ON_DEVICE : 'This form could not be opened.'}
            error={opened.error}
            onRetry={opened.reload}
          />
        ) : (
          <SkeletonRows rows={8} />
        )}
      </AssessmentDialog>
    );
  }
  const isAmending = mode === 'amend';
  const offlineNote = !isOnline && (
    <>
      <IconCloudOff size={16} aria-hidden="true" />
      You are offline. Entries are sent when the connection is back.
    </>
  );
  // `formKey` differs between "view 12" and "amend 12", which keeps the two modes of one entry
  // apart. `keepAs` is left out in view mode, where nothing is typed, and ends in "new" for an
  // entry without an id. Values already entered lie over the stored ones when the rows are worked
  // out, and on saving, rows win over answers with the same key. Cancel exists only while
  // amending. The reason field then takes the place of the offline note.
  return (
    <AssessmentDialog
      {...frame}
      formKey={`${mode} ${entry?.id}`}
      definition={data.definition}
      context={data.context}
      patientId={patientId}
      initialValues={entry?.data}
      enteredValues={recorder.entered}
      keepAs={mode === 'view' ? undefined : `form ${formCode} ${patientId} ${entry?.id ?? 'new'}`}
      initialRows={rowsAmong(data.definition, { ...entry?.data, ...recorder.entered })}
      earlier={{ ...others, present: entry?.id }}
      readOnly={mode === 'view'}
      recordedAt={mode === 'view' ? entry?.submittedAt : undefined}
      signature={entry && signedBy(entry)}
      foot={mode === 'view' && <Steps recorder={recorder} onClose={onClose} />}
      submitLabel={isAmending ? 'Save correction' : 'Save'}
      onSubmit={({ data: answers, rows }) => recorder.save({ ...answers, ...rows })}
      done={false}
      onCancel={isAmending ? recorder.stopAmending : undefined}
      footNote={
        isAmending ? (
          <TextInput
            w={360}
            aria-label="Reason for the correction"
            placeholder="Reason for the correction"
            value={recorder.reason}
            onChange={event => recorder.setReason(event.currentTarget.value)}
          />
        ) : (
          offlineNote
        )
      }
    />
  );
}

/** When the record was read that filled answers in, where that was not just now: a weight may be weeks old. */
function filledInAt({ mode, opened }: EntryRecorder): string | number | undefined {
  // The defaults let this run before the form is loaded, when there is no context yet.
  const { prefill = {}, prefillAt } = opened.data?.context ?? {};
  // Without a single prefilled answer there is nothing to check, and an existing entry holds its
  // own answers.
  if (mode !== 'fill' || Object.keys(prefill).length === 0) return undefined;
  // The record's own time comes first. Failing that, a form from the cache uses its loading time,
  // passed through `byServers`. A fresh answer with no time gives undefined, and no warning
  // appears.
  return prefillAt || (opened.fromCache && opened.loadedAt && byServers(opened.loadedAt)) || undefined;
}

/** What has just happened, and how the entry stands. */
function Notice({ recorder, fallen }: { recorder: EntryRecorder; fallen: string }) {
  // The recorder's message gives way to the refusal alert when `_syncFailed` is true, so a success
  // text does not stand beside a rejection. An entry held locally colours the message as a
  // warning, though it is still announced as a status. The signer is named only if different from
  // the person who submitted. A reason reads as "withdrawn" for an entry entered in error, and
  // otherwise follows a colon.
  const { said, isProblem, entry, mode, print, sign } = recorder;
  const state = entry && entryState(entry);
  const filledAt = filledInAt(recorder);
  return (
    <div className="cf-notice">
      {filledAt && (
        <Alert role="status" color="warning">
          Some answers were filled in from the record as of {entryTime(filledAt)}. Check that they still hold.
        </Alert>
      )}
      {fallen && (
        <Alert role="alert" color="critical">
          {fallen}
        </Alert>
      )}
      {said && entry?._syncFailed !== true && (
        <Alert
          role={isProblem ? 'alert' : 'status'}
          color={isProblem || entry?._isLocal ? 'warning' : 'good'}
        >
          {said}
        </Alert>
      )}
      {entry?._syncFailed === true && (
        <Alert role="alert" color="red" title="The server did not take this entry">
          {String(entry._syncError ?? 'It still stands on this device only.')}
        </Alert>
      )}
      <ActionError of={print} />
      <ActionError of={sign} />
      {entry && mode === 'view' && (
        <p>
          <entryStatus.Badge of={state} />
          <span>
            {[entry.submittedByName, entryTime(entry.submittedAt)].filter(Boolean).join(', ')}
            {entry.isSigned && entry.signedAt && ` · signed ${entryTime(entry.signedAt)}`}
            {entry.signedByName &&
              entry.signedByName !== entry.submittedByName &&
              ` by ${entry.signedByName}`}
            {entry.amendedAt && ` · corrected ${entryTime(entry.amendedAt)} by ${entry.amendedByName}`}
            {entry.reason &&
              (state === 'entered_in_error' ? ` · withdrawn: ${entry.reason}` : `: ${entry.reason}`)}
          </span>
          <SyncPendingBadge item={entry} />
        </p>
      )}
    </div>
  );
}

/** What can be done with an entry that is looked at. */
function Steps({ recorder, onClose }: { recorder: EntryRecorder; onClose: () => void }) {
  // Opens the reason dialog only; the entry is untouched until `withdraw` runs on confirmation.
  const [isWithdrawing, setIsWithdrawing] = useState(false);
  // `canAct` governs both amending and withdrawing, `canSign` the signature alone. Both are
  // decided by the recorder, so rules about who may do what do not belong here.
  const { canAct, canSign, sign, withdraw, opened } = recorder;
  // There are two ways of closing: the Close button ends the whole form dialog, while the reason
  // dialog's `onClose` puts away just itself.
  return (
    <>
      {canAct && (
        <Button variant="subtle" color="red" mr="auto" onClick={() => setIsWithdrawing(true)}>
          Entered in error…
        </Button>
      )}
      <Button variant="default" onClick={onClose}>
        Close
      </Button>
      {canAct && (
        <Button variant="default" onClick={recorder.amend}>
          Amend
        </Button>
      )}
      {canSign && (
        <Button loading={sign.busy} onClick={() => sign.run()}>
          Sign
        </Button>
      )}
      {isWithdrawing && (
        <ReasonDialog
          title="Mark this entry as entered in error?"
          sub={opened.data?.context.patient?.fullName}
          message="It no longer counts, but stays in the record with your reason."
          confirmLabel="Mark as entered in error"
          danger
          done={false}
          onConfirm={withdraw}
          onClose={() => setIsWithdrawing(false)}
        />
      )}
    </>
  );
}
