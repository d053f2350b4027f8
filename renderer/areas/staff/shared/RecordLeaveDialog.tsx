/*
 * Records leave on behalf of somebody else, either a person given by the caller or one searched
 * for in the dialog. Typed values live in one draft, and `whole` is applied to them before days
 * are checked, saved or shown. Once there is a person and a valid range, CoverBox previews what
 * the leave does to the rosters. Saving first asks for confirmation, then creates the leave, and
 * at the end tells the caller and closes.
 */
import { Alert, Select, Text, Textarea } from '@mantine/core';
import { getUserDisplayName } from '#core/display/names';
import { asText, idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { leaveRecorded } from '../services/leaveRequest';
import { rosterService } from '../services/rosterService';
import { staffService } from '../services/staffService';
import { type TypedDays, useFormDays } from '../services/useRosterClock';
import { COVER_IMPACT_LABELS, LEAVE_TYPE_OPTIONS } from '../vocabulary';
import { isLeaveMeant } from './isLeaveMeant';

/**
 * A severity that isn't listed here, the empty one included, makes the box gray.
 */
const COLORS: Readonly<Record<string, string>> = { none: 'green', thin: 'yellow', critical: 'red' };

/** What the leave does to the rosters, while it is being typed. */
function CoverBox({ staffId, startDate, endDate }: { staffId: string; startDate: string; endDate: string }) {
  const impact = useLoaded({
    choice: [staffId, startDate, endDate],
    load: signal => rosterService.previewLeaveImpact({ staffId, startDate, endDate }, signal),
  });
  // These defaults stand in while there is no answer or when it lacks a field, so a failed preview
  // shows no count of shifts and doesn't block saving.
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

const FOR_ANYBODY = {
  start: 'Start Date',
  end: 'End Date',
  type: 'Leave Type',
  notes: 'Notes',
  submit: 'Save Leave',
  noDates: 'Start and end date are required.',
};
/**
 * Typed after FOR_ANYBODY, so a wording added there must be added here too before the code
 * compiles.
 */
const FOR_ONE: typeof FOR_ANYBODY = {
  start: 'From',
  end: 'To',
  type: 'Type',
  notes: 'Reason (optional)',
  submit: 'Record leave',
  noDates: 'Choose the start and end dates.',
};

interface Leave {
  person: FoundStaff | null;
  type: string;
  startDate: string;
  endDate: string;
  notes: string;
}

interface RecordLeaveDialogProps {
  /** Whose leave it is, by their staff record; without it the dialog asks. */
  of?: { _id: string; name: string };
  onClose: () => void;
  onSaved?: () => void;
}

/** Leave that somebody has asked for in person or by phone. */
export function RecordLeaveDialog({ of, onClose, onSaved }: RecordLeaveDialogProps) {
  const words = of ? FOR_ONE : FOR_ANYBODY;
  const prompt = usePrompt();
  const { whole } = useFormDays();
  // An undefined day and an empty one are different starting points: the empty day has to be
  // chosen, and `check` refuses it until then.
  const first: TypedDays<Leave> = {
    person: null,
    type: LEAVE_TYPE_OPTIONS[0].label,
    // With a person already chosen, one press would free their shifts of today.
    startDate: of ? '' : undefined,
    endDate: of ? '' : undefined,
    notes: '',
  };
  const draft = useDraft({
    first,
    // The days are compared as text, which follows the calendar only while they are written year
    // first: "2026-01-09" sorts before "2026-01-10". The order of the two is judged only when both
    // are filled in, so a missing day keeps its own message. Leave of a single day passes, because
    // equal days are allowed.
    check(form) {
      const { person, startDate, endDate } = whole(form);
      return {
        ...(!of && !person && { person: 'Choose the staff member this leave is for.' }),
        ...(!startDate && { startDate: words.noDates }),
        ...(!endDate && { endDate: words.noDates }),
        ...(startDate &&
          endDate &&
          endDate < startDate && { endDate: 'End date cannot be before the start date.' }),
      };
    },
    save: async form => {
      const { person, type, startDate, endDate, notes } = whole(form);
      const { staffId, name } = whose(person);
      // The chosen type always leads the reason, and trimmed notes follow it after a dash. Notes
      // of nothing but blanks leave the type alone, without a dangling dash.
      const reason = notes.trim() ? `${type} — ${notes.trim()}` : type;
      // The form holds the label that is shown, so the code to send has to be looked up from it. A
      // label that isn't found is sent as "other".
      const leaveType = LEAVE_TYPE_OPTIONS.find(({ label }) => label === type)?.code ?? 'other';
      const question = { title: `Record the leave of ${name}?`, confirmLabel: 'Record leave' };
      // Must come before createLeaveForStaff, since creating the leave approves it and frees the
      // shifts at once. Throwing on a "no" ends the save here, so neither the request nor the
      // success message follows.
      if (!(await isLeaveMeant(prompt, { staffId, startDate, endDate }, question)))
        throw new Error('Nothing was recorded.');
      const body = { startDate, endDate, reason, leaveType };
      return leaveRecorded(name, await staffService.createLeaveForStaff(staffId, body));
    },
    // `save` already returns the finished sentence from leaveRecorded, so it is passed on
    // unchanged.
    done: said => said,
    failed: 'Failed to record leave',
    onDone: () => {
      onSaved?.();
      onClose();
    },
  });
  // A person given by the caller goes before one picked in the search. For a picked one the user
  // id is preferred and the record's own id is the fallback. `save` above uses this constant too,
  // which works because it runs only after the render has passed this line.
  const whose = (person: FoundStaff | null) => ({
    staffId: of?._id ?? (idOf(person?.userId) || idOf(person)),
    name: of?.name ?? getUserDisplayName(person, 'Staff Member'),
  });
  const { person, startDate, endDate } = whole(draft.values);
  const { staffId, name } = whose(person);
  return (
    <FormDialog
      title={of ? `Record leave — ${name}` : 'Record Leave for Staff'}
      draft={draft}
      submit={words.submit}
      onClose={onClose}
    >
      <Text size="sm" mb="sm">
        For leave asked for in person or by phone. It is recorded as approved straight away, in your name, and
        the affected shifts are freed.
      </Text>
      {!of && (
        <StaffSearch
          label="Staff Member"
          required
          placeholder="Search by name, email or employee ID"
          // Two may have the same name, and leave that was recorded stays.
          description={
            person
              ? `Leave will be recorded for ${[name, person.role, person.department].map(asText).filter(Boolean).join(', ')}.`
              : undefined
          }
          mb="sm"
          {...draft.field('person')}
        />
      )}
      <Select
        label={words.type}
        withAsterisk
        allowDeselect={false}
        data={LEAVE_TYPE_OPTIONS.map(({ label }) => label)}
        mb="sm"
        {...draft.field('type')}
      />
      <DateInput
        label={words.start}
        withAsterisk
        max=""
        mb="sm"
        {...draft.field('startDate')}
        value={startDate}
        onChange={event => {
          const { value } = event.target;
          // Moves the end along when the new start passes it: with an end on the 8th, a start on
          // the 10th sets both to the 10th, while an end on the 12th stays. An empty end sorts
          // before any day, so the first start chosen fills it as well. Clearing the start leaves
          // the end as it was.
          draft.change({ startDate: value, endDate: endDate < value ? value : endDate });
        }}
      />
      <DateInput
        label={words.end}
        withAsterisk
        min={startDate}
        max=""
        mb="sm"
        {...draft.field('endDate')}
        value={endDate}
      />
      {staffId && startDate && endDate >= startDate && (
        <CoverBox staffId={staffId} startDate={startDate} endDate={endDate} />
      )}
      <Textarea
        label={words.notes}
        rows={3}
        placeholder="Optional details (e.g. reason, covering staff, contact info while away)"
        mb="md"
        {...draft.field('notes')}
      />
    </FormDialog>
  );
}
