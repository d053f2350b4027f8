/*
 * Records leave on behalf of a staff member and shows, while the form is being filled in, what the
 * chosen dates would do to the rosters. One draft holds all the fields, and its person and dates
 * feed both the cover box and the save. Saving first asks isLeaveMeant for a go-ahead, then
 * creates the leave through staffService and hands the answer to leaveRecorded for the closing
 * message. After a successful save onSaved runs before onClose.
 */
import { Alert, Select, Text, Textarea } from '@mantine/core';
import { getUserDisplayName } from '#core/display/names';
import { idOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { leaveRecorded } from '../services/leaveRequest';
import { rosterService } from '../services/rosterService';
import { staffService } from '../services/staffService';
import { isLeaveMeant } from '../shared/isLeaveMeant';
import { COVER_IMPACT_LABELS, LEAVE_TYPE_OPTIONS } from '../vocabulary';

/**
 * Keyed by the severity that the preview returns. One that is not listed here falls back to gray
 * in CoverBox.
 */
const COLORS: Readonly<Record<string, string>> = { none: 'green', thin: 'yellow', critical: 'red' };

/** What the leave does to the rosters, while it is being typed. */
function CoverBox({ staffId, startDate, endDate }: { staffId: string; startDate: string; endDate: string }) {
  // The same three values make up the choice and the request, so keep them in step when a field is
  // added.
  const impact = useLoaded({
    choice: [staffId, startDate, endDate],
    load: signal => rosterService.previewLeaveImpact({ staffId, startDate, endDate }, signal),
  });
  // Before an answer has come, and after a failed call, there is no data: the severity becomes ''
  // and the count 0. Once loading ends, that reads as "Cover impact unavailable" on gray, without
  // a number of shifts. The save does not look at this box.
  const { worstSeverity = '', shiftsAffected = 0 } = impact.data ?? {};
  const label = COVER_IMPACT_LABELS.has(worstSeverity)
    ? COVER_IMPACT_LABELS.label(worstSeverity)
    : 'Cover impact unavailable';
  return (
    <Alert color={COLORS[worstSeverity] ?? 'gray'} role="status" mb="sm">
      {impact.loading ? (
        'Checking cover…'
      ) : (
        <>
          <b>{label}</b>
          {shiftsAffected > 0 && ` · ${shiftsAffected} rostered shift(s) would be freed`}
        </>
      )}
    </Alert>
  );
}

interface RecordLeaveDialogProps {
  onClose: () => void;
  onSaved: () => void;
}

/** Leave that somebody has asked for in person or by phone. */
export function RecordLeaveDialog({ onClose, onSaved }: RecordLeaveDialogProps) {
  const nameOf = (person: FoundStaff | null) => getUserDisplayName(person, 'Staff Member');
  // The id under userId comes first, and the found record's own id serves only when that gives
  // nothing. Preview, question and creation all use this one function, so they concern the same
  // person.
  const keyOf = (person: FoundStaff | null) => idOf(person?.userId) || idOf(person);
  const prompt = usePrompt();
  const draft = useDraft({
    first: {
      person: null as FoundStaff | null,
      type: LEAVE_TYPE_OPTIONS[0].label as string,
      startDate: today(),
      endDate: today(),
      notes: '',
    },
    // A spread of false adds no key, so a valid form yields an empty object. Dates are compared as
    // text, which orders year-month-day strings properly: '2025-03-09' is less than '2025-03-10'.
    // The order is tested only when both dates are filled in.
    check: ({ person, startDate, endDate }) => ({
      ...(!person && { person: 'Choose the staff member this leave is for.' }),
      ...(!startDate && { startDate: 'Start and end date are required.' }),
      ...(!endDate && { endDate: 'Start and end date are required.' }),
      ...(startDate &&
        endDate &&
        endDate < startDate && { endDate: 'End date cannot be before the start date.' }),
    }),
    save: async ({ person, type, startDate, endDate, notes }) => {
      // Blank notes leave the type alone as the reason. With a type labelled "Sick" and the notes
      // " flu ", the reason becomes "Sick — flu".
      const reason = notes.trim() ? `${type} — ${notes.trim()}` : type;
      // The select holds labels only, so the code is looked up again by label. Two types with the
      // same label would both get the code of the first.
      const leaveType = LEAVE_TYPE_OPTIONS.find(({ label }) => label === type)?.code ?? 'other';
      const body = { startDate, endDate, reason, leaveType };
      const question = { title: `Record the leave of ${nameOf(person)}?`, confirmLabel: 'Record leave' };
      // A refusal is thrown, not returned, because a normal return would count as saved and lead
      // on to onDone, which closes the dialog.
      if (!(await isLeaveMeant(prompt, { staffId: keyOf(person), startDate, endDate }, question)))
        throw new Error('Nothing was recorded.');
      return leaveRecorded(nameOf(person), await staffService.createLeaveForStaff(keyOf(person), body));
    },
    done: said => said,
    failed: 'Failed to record leave',
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const { person, startDate, endDate } = draft.values;
  return (
    <FormDialog title="Record Leave for Staff" draft={draft} submit="Save Leave" onClose={onClose}>
      <Text size="sm" mb="sm">
        For leave asked for in person or by phone. It is recorded as approved straight away, in your name, and
        the affected shifts are freed.
      </Text>
      <StaffSearch
        label="Staff Member"
        required
        placeholder="Search by name, email or employee ID"
        description={person ? `Leave will be recorded for ${nameOf(person)}.` : undefined}
        mb="sm"
        {...draft.field('person')}
      />
      <Select
        label="Leave Type"
        withAsterisk
        allowDeselect={false}
        data={LEAVE_TYPE_OPTIONS.map(({ label }) => label)}
        mb="sm"
        {...draft.field('type')}
      />
      <DateInput
        label="Start Date"
        withAsterisk
        max=""
        mb="sm"
        {...draft.field('startDate')}
        onChange={event => {
          // Replaces the handler that the field spread brings along, so it has to stay below that
          // spread. A start moved past the end takes the end with it: with an end of 12 May, a
          // start of 14 May sets both to 14 May, while a start of 11 May leaves the end alone. An
          // empty end date is filled the same way.
          const { value } = event.target;
          draft.change({ startDate: value, ...(endDate < value && { endDate: value }) });
        }}
      />
      <DateInput label="End Date" withAsterisk min={startDate} max="" mb="sm" {...draft.field('endDate')} />
      {person && startDate && endDate >= startDate && (
        <CoverBox staffId={keyOf(person)} startDate={startDate} endDate={endDate} />
      )}
      <Textarea
        label="Notes"
        rows={3}
        placeholder="Optional details (e.g. reason, covering staff, contact info while away)"
        mb="md"
        {...draft.field('notes')}
      />
    </FormDialog>
  );
}
