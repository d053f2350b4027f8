/*
 * Shows the critical or corrected values of a save that has already happened, and records who was
 * told of them. The notices drive it: they supply the suggested hearer, the values to read out and
 * the result ids under which the one typed notification is sent. `noted` remembers from one
 * attempt to the next which ids went through, so a retry sends only the rest. Afterwards `onDone`
 * hands control back to the caller, which also happens when somebody leaves and confirms that
 * nobody was told.
 */
import { Alert, Button, Input, SegmentedControl, Textarea, TextInput } from '@mantine/core';
import { IconPhone } from '@tabler/icons-react';
import { useRef } from 'react';
import { readableUnits } from '#core/display/measures';
import { withDoctorTitle } from '#core/display/names';
import { serverNow } from '#core/http/serverTime';
import { ActionError } from '#ui/data/ActionError';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { SampleRow } from '../collection/sampleRules';
import { labPatientsService } from '../services/labPatientsService';
import { labRequestsService } from '../services/labRequestsService';
import { VALUE_FLAGS } from './FlagMark';
import { flagColumn, rangeColumn, testColumn } from './resultColumns';
import { isCritical, type ResultEntryRow, savedText } from './resultRules';
import { SampleHead } from './SampleHead';
import type { CriticalResultNotice, SavedResults } from './saveResults';

interface CriticalNotificationDialogProps {
  sample: SampleRow;
  /**
   * `notices` is what has to be told, `lines` the whole table as it stood at the save, and
   * `failure` the reason why a part of it was not saved.
   */
  saved: SavedResults & { lines: readonly ResultEntryRow[] };
  onDone: () => void;
}

/**
 * The draft starts with `phone`, so that value has to stay in this list.
 */
const METHODS = [
  { value: 'phone', label: 'Phone' },
  { value: 'in-person', label: 'In person' },
  { value: 'message', label: 'Message' },
];

/**
 * Built once outside the component, so the table gets the same array each time the dialog is
 * drawn.
 */
const columns: Column<ResultEntryRow>[] = [
  testColumn,
  {
    id: 'value',
    title: 'Result',
    cell: line => (
      <span className="lab-saved">
        <strong>{savedText(line)}</strong> {readableUnits(line.unit)}
      </span>
    ),
  },
  rangeColumn,
  flagColumn,
];
const keyOfLine = ({ key }: ResultEntryRow) => key;

/** "Dr. Alice Namaliu", where it is known who ordered; while they are away, whoever hears of it instead. */
function clinicianOf({ whose }: SampleRow, notices: readonly CriticalResultNotice[]): string {
  // The first notice speaks for all of them. `||` lets an empty name fall through too. If the
  // outcome is empty as well, the dialog looks up the patient's own phone number.
  return notices[0]?.hearerName || withDoctorTitle(whose.clinician);
}

/**
 * An empty flag marks a corrected value that is not critical, so it is drawn as a warning. `||
 * undefined` leaves a data attribute out altogether, where React would write a false one as
 * "false" and a selector for its mere presence would still match. A value of more than 12
 * characters counts as words: "Staphylococcus" with 14 does, "6.8" does not.
 */
const ValueToRead = ({ testName, value, unit, flag, referenceRange, before }: CriticalResultNotice) => (
  <Alert color={flag ? 'critical' : 'warning'} p="sm">
    <div className="lab-read" data-critical={flag !== '' || undefined}>
      <span>{testName}</span>
      <strong data-words={value.length > 12 || undefined}>
        {value} <small>{readableUnits(unit)}</small>
      </strong>
      <span>
        {[flag && VALUE_FLAGS.label(flag), referenceRange && `range ${referenceRange}`]
          .filter(Boolean)
          .join(' · ')}
      </span>
      {before && <b>Corrected: {before} was wrong</b>}
    </div>
  </Alert>
);

/** A saved value is critical: whom one told, how, and who read it back. */
export function CriticalNotificationDialog({ sample, saved, onDone }: CriticalNotificationDialogProps) {
  const prompt = usePrompt();
  const { notices, lines, failure } = saved;
  // One flagged notice among several is enough to make this a critical result; it is a correction
  // only if no notice has a flag.
  const isCorrection = notices.every(({ flag }) => !flag);
  // A ref, because it has to outlast a failed attempt and nothing that is drawn depends on it.
  const noted = useRef(new Set<string>());
  const clinician = clinicianOf(sample, notices);
  const phone = notices[0]?.hearerPhone;
  const { patientId } = sample.whose;
  // Whoever came by themselves has no doctor who would ring them.
  const alone = useLoaded({
    choice: [patientId],
    when: !clinician && patientId !== '',
    load: signal => labPatientsService.getById(patientId, signal),
  }).data?.phoneNumber;
  const draft = useDraft({
    first: { notifiedTo: clinician, method: 'phone', readBackBy: '', notes: '' },
    // Spaces alone are no name. Read-back and notes may stay empty and are then left out of what
    // is sent.
    check: ({ notifiedTo }) => ({ notifiedTo: notifiedTo.trim() ? undefined : 'Say whom you told' }),
    save: async ({ notifiedTo, method, readBackBy, notes }) => {
      // Made anew at each press, so `notifiedAt` is the time of that attempt and not of the
      // opening of the dialog.
      const notice = {
        notifiedTo: notifiedTo.trim(),
        method,
        notifiedAt: new Date(serverNow()).toISOString(),
        ...(readBackBy.trim() && { readBackBy: readBackBy.trim() }),
        ...(notes.trim() && { notes: notes.trim() }),
      };
      // Several values of one panel belong to the same record.
      const told = new Map(notices.map(({ resultId, notifiedAt }) => [resultId, notifiedAt]));
      // Where one fails, pressing again would take the others for a colleague's doing.
      const open = [...told].filter(([id]) => !noted.current.has(id));
      // The calls run side by side. `Promise.all` rejects at the first failure, but the others run
      // on and can still enter `noted`. If A succeeds and B fails, the next press sends B only.
      await Promise.all(
        open.map(async ([id, notifiedAt]) => {
          // This `notifiedAt` came with the saved result's notice; the new time travels in
          // `notice`. Where several notices share a `resultId`, the Map has kept the last one's.
          const known = { requestId: sample.requestId, notifiedAt };
          await labRequestsService.notifyDoctorCritical(id, notice, known);
          // Only after the await: an id whose call failed has to stay open for the next attempt.
          noted.current.add(id);
        }),
      );
    },
    done: 'Notification recorded',
    failed: 'The notification could not be recorded. Please try again.',
    onDone,
  });
  const leave = async () => {
    const isSure = await prompt.confirm({
      title: 'Nobody has been told yet',
      message: isCorrection
        ? 'The corrected result is saved, but whoever heard of the critical value still takes it for true. It stays under "Results dispatch" until somebody is told.'
        : 'The result is saved, but no notification is recorded. It stays under "Results dispatch" until somebody is told.',
      confirmLabel: 'Close without telling',
      cancelLabel: 'Go back',
      danger: true,
    });
    // Ends the dialog by the same callback as a recorded notification; after any other answer it
    // stays open with its draft.
    if (isSure) onDone();
  };

  return (
    <Dialog
      title={`${isCorrection ? 'Corrected' : 'Critical'} result: tell the clinician now`}
      size={960}
      onClose={onDone}
      onLeave={() => void leave()}
      busy={draft.busy}
    >
      <SampleHead sample={sample} />
      {failure && (
        <Alert role="alert" color="warning" mb="sm" title="Some results are not saved yet">
          {failure.replace(/[.\s]*$/, '.')} Tell the clinician first; the values you typed are still there
          afterwards.
        </Alert>
      )}
      <div className="lab-tell">
        <div className="lab-lines">
          <DataTable
            label="Results"
            rows={lines}
            columns={columns}
            rowKey={keyOfLine}
            critical={isCritical}
          />
        </div>
        <div className="lab-call" data-several={notices.length > 1 || undefined}>
          {notices.map(notice => (
            <ValueToRead key={`${notice.resultId} ${notice.testName}`} {...notice} />
          ))}
          <ActionError of={draft} mb={0} />
          <TextInput
            label="Notified To (clinician / ward)"
            withAsterisk
            data-autofocus
            placeholder="e.g. Dr. testdoc / Ward 3"
            description={
              phone ? `${clinician}: ${phone}` : alone && `No doctor is known. Call the patient: ${alone}`
            }
            descriptionProps={{ fz: 'sm', c: 'gray.8' }}
            {...draft.field('notifiedTo')}
          />
          <Input.Wrapper label="Method">
            <SegmentedControl fullWidth aria-label="Method" data={METHODS} {...draft.field('method')} />
          </Input.Wrapper>
          <TextInput
            label="Read-back confirmed by"
            placeholder="Name of receiver"
            {...draft.field('readBackBy')}
          />
          <Textarea label="Notes" rows={2} placeholder="Optional" {...draft.field('notes')} />
          {/* No form: one Enter too many, or a scanner's, would say that somebody was told. */}
          <Button
            fullWidth
            leftSection={<IconPhone size={16} />}
            loading={draft.busy}
            onClick={() => draft.submit()}
          >
            Record Notification
          </Button>
        </div>
      </div>
    </Dialog>
  );
}
