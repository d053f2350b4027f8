/*
 * Asks for a day, a shift, a role and a note, and adds one more slot to a roster period. The
 * caller may fill in a part of it by `initial`; the rest gets defaults. The draft holds what is
 * entered, checks it and saves it through rosterService, then has the given lists reloaded and
 * closes the dialog.
 */
import { Select, Textarea } from '@mantine/core';
import { hospitalDay } from '#core/kit/dates';
import type { LoadedState } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { type RosterPeriod, rosterService, type ShiftDefinition } from '../services/rosterService';
import { STAFFING_ROLE_OPTIONS } from '../vocabulary';
import { periodLabel } from './rosterRules';

/**
 * What is known beforehand, such as the day and shift the dialog was opened from. Each part may be
 * missing.
 */
export interface ExtraShift {
  date?: string;
  shiftDefinitionId?: string;
  role?: string;
}

interface ExtraShiftDialogProps {
  period: RosterPeriod;
  shiftDefs: readonly ShiftDefinition[];
  initial?: ExtraShift;
  reload: readonly LoadedState<unknown>[];
  onClose: () => void;
}

/** Within the period: today where it runs, else its first day. */
const firstDay = ({ startDate, endDate }: RosterPeriod, day = hospitalDay()): string =>
  day > startDate && day <= endDate ? day : startDate;

/** One more place on a shift than the unit needs. */
export function ExtraShiftDialog({
  period,
  shiftDefs,
  initial = {},
  reload,
  onClose,
}: ExtraShiftDialogProps) {
  const { startDate, endDate } = period;
  // An empty role falls back as a missing one does.
  const role = initial.role || 'Nurse';
  const isKnown = STAFFING_ROLE_OPTIONS.some(({ value }) => value === role);
  // A role outside the usual options is put in front of them, as the field could not show its
  // value otherwise.
  const roles = [...(isKnown ? [] : [{ value: role, label: role }]), ...STAFFING_ROLE_OPTIONS];
  // With no shift given the first definition is chosen, and with no definitions the value stays
  // empty, which the check refuses.
  const draft = useDraft({
    first: {
      shiftDate: initial.date ?? firstDay(period),
      shiftDefinitionId: initial.shiftDefinitionId ?? shiftDefs[0]?._id ?? '',
      roleRequired: role,
      notes: '',
    },
    // Days are compared as text, which follows the calendar as long as they are written year
    // first. A day given by `initial` isn't moved into the period, so it can fail here as well.
    // Both ends of the period are allowed.
    check: ({ shiftDate, shiftDefinitionId }) => ({
      ...((shiftDate < startDate || shiftDate > endDate) && { shiftDate: 'Choose a day of this period.' }),
      ...(!shiftDefinitionId && { shiftDefinitionId: 'Choose a shift.' }),
    }),
    // A note of blanks is left out of the request instead of being sent empty.
    save: ({ notes, ...shift }) =>
      rosterService.addSlot(period._id, { ...shift, ...(notes.trim() && { notes: notes.trim() }) }),
    done: 'Shift added',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Extra shift"
      sub={periodLabel(period)}
      draft={draft}
      submit="Add shift"
      onClose={onClose}
    >
      <DateInput label="Date" min={startDate} max={endDate} mb="sm" {...draft.field('shiftDate')} />
      <Select
        label="Shift"
        mb="sm"
        allowDeselect={false}
        data={shiftDefs.map(({ _id, label, code, startTime, endTime }) => ({
          value: _id,
          label: `${label || code} (${startTime}–${endTime})`,
        }))}
        {...draft.field('shiftDefinitionId')}
      />
      <Select label="Role" mb="sm" allowDeselect={false} data={roles} {...draft.field('roleRequired')} />
      <Textarea
        label="Note (optional)"
        placeholder="e.g. 1:1 special for bed 4"
        maxLength={200}
        mb="md"
        {...draft.field('notes')}
      />
    </FormDialog>
  );
}
