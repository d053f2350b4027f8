/*
 * Takes a request for leave or a report of illness and sends each its own way. useDraft holds the
 * form, and whole prepares its typed days for the rules. Two checks follow: checkLeaveForm on the
 * device and, if that finds nothing, checkLeave on the server. The server's verdict reaches the
 * draft through the refused ref, because the draft has to exist before the check that depends on
 * its values.
 */
import { Alert, Box, Group, Select, Text, Textarea } from '@mantine/core';
import { useEffect, useRef } from 'react';
import { counted } from '#core/display/counts';
import { READING_TIME } from '#ui/data/tellDone';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { DateInput } from '#ui/inputs/DateInput';
import { type LeaveCheckResult, type LeaveType, rosterService } from '../../services/rosterService';
import { staffService } from '../../services/staffService';
import { type TypedDays, useFormDays } from '../../services/useRosterClock';
import { shortRange } from './absenceRules';
import {
  checkLeaveForm,
  earliestStart,
  type LeaveForm,
  leaveReason,
  savedOffline,
  sickOutcome,
  startsAt,
  withStart,
  withType,
} from './leaveRules';
import { withReasons } from './rosterRefusals';

interface RequestLeaveDialogProps {
  types: readonly Pick<LeaveType, 'code' | 'name'>[];
  onDone: () => Promise<void>;
  onClose: () => void;
}

/**
 * Illness is reported through rosterService and can vacate shifts, while any other code becomes a
 * request through staffService that awaits approval. Resolves to the message of success.
 */
async function send(form: LeaveForm, types: RequestLeaveDialogProps['types']): Promise<string> {
  const { startDate, endDate } = form;
  if (form.code !== 'sick') {
    await staffService.requestLeave({ startDate, endDate, reason: leaveReason(form, types) });
    return `Leave request sent for approval (${shortRange(form)}). It is listed under My leave requests.`;
  }
  // Nothing but spaces counts as no reason, and the field is then left out of the report.
  const reason = form.reason.trim();
  const { slotsVacated } = await withReasons(() =>
    rosterService.reportOwnUnavailability({
      type: 'sick',
      startDate,
      endDate,
      wholeDay: true,
      ...(reason && { reason }),
    }),
  );
  return sickOutcome(form, slotsVacated);
}

/** A nurse asks for leave, or says that she is ill. */
export function RequestLeaveDialog({ types, onDone, onClose }: RequestLeaveDialogProps) {
  // A ref and not state: the draft's check reads it when it runs, and setting it needs no render.
  const refused = useRef(false);
  const { today, whole } = useFormDays();
  // Starts with the first type on offer, or 'annual' if there is none, and with both days still
  // undefined.
  const draft = useDraft<TypedDays<LeaveForm>, string>({
    first: { code: types[0]?.code ?? 'annual', startDate: undefined, endDate: undefined, reason: '' },
    // The problems of the form itself are spread last, so a more exact message about startDate
    // replaces the general one.
    check: form => ({
      ...(refused.current && { startDate: 'This cannot be requested: see below.' }),
      ...checkLeaveForm(whole(form), today),
    }),
    save: form => send(whole(form), types),
    done: false,
    reload: { reload: onDone },
    // With waits the request is stored on the device and not yet sent, so the words come from
    // savedOffline and not from send.
    onDone: (said, waits) => {
      if (waits) Toast.warning(savedOffline(draft.values.code), READING_TIME);
      else Toast.success(said);
      onClose();
    },
  });
  const values = whole(draft.values);
  const { code, startDate, endDate } = values;
  const problems = checkLeaveForm(values, today);
  const isPossible = Object.keys(problems).length === 0;
  // The server decides in the end: a check that fails keeps nobody from asking.
  const check = useLoaded({
    choice: [code, startDate, endDate],
    when: isPossible,
    // The reason is not part of the choice, so typing one does not ask the server again.
    load: signal => rosterService.checkLeave({ code, startDate, endDate }, signal),
  });
  // Only an explicit false blocks. Without data, as before the first answer, the comparison gives
  // false and the request may go out.
  useEffect(() => {
    refused.current = check.data?.ok === false;
  }, [check.data]);
  return (
    <FormDialog title="Request leave" size={480} draft={draft} submit="Submit request" onClose={onClose}>
      <Select
        label="Type"
        allowDeselect={false}
        mb="md"
        data={types.map(type => ({ value: type.code, label: type.name }))}
        value={code}
        onChange={next => next && draft.change(withType(values, next, today))}
      />
      <Group grow align="flex-start" mb="md">
        <DateInput
          label="From"
          required
          min={earliestStart(code, today)}
          max=""
          value={startDate}
          error={draft.field('startDate').error}
          onChange={event => draft.change(withStart(values, event.target.value))}
        />
        <DateInput label="To" required min={startDate} max="" {...draft.field('endDate')} value={endDate} />
      </Group>
      <Textarea label="Reason (optional)" rows={2} maxLength={500} mb="md" {...draft.field('reason')} />
      {startDate && problems.startDate && (
        <Alert role="status" mb="md" color="red" title="Cannot be requested">
          {startsAt(code)}
        </Alert>
      )}
      {/* As high as a short answer: the buttons below stay where they are. */}
      <Box mih={96}>
        {check.loading && (
          <Text size="sm" c="dimmed" role="status">
            Checking…
          </Text>
        )}
        {check.data && <LeaveCheck of={check.data} />}
      </Box>
    </FormDialog>
  );
}

/**
 * A refusal is red even with warnings; yellow needs ok and at least one warning, green needs ok
 * and none. The balance shows when it is tracked and has a number, so 0 still appears, as 0.0.
 */
function LeaveCheck({ of: { ok, requestedDays, errors, warnings, balance } }: { of: LeaveCheckResult }) {
  return (
    <Alert
      role="status"
      mb="md"
      color={!ok ? 'red' : warnings.length > 0 ? 'yellow' : 'green'}
      title={`${counted(requestedDays, 'day')} — ${ok ? 'can' : 'cannot'} be requested`}
    >
      {[...errors, ...warnings].map(text => (
        <div key={text}>{text}</div>
      ))}
      {balance.tracked && balance.available !== undefined && (
        <div>{balance.available.toFixed(1)} day(s) remaining after this.</div>
      )}
    </Alert>
  );
}
