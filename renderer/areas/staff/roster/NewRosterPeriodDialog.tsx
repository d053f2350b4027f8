/*
 * Asks for the dates, optional name and optional leave cut-off of a new roster period. The dates
 * are prefilled from the end of the unit's latest period, checked for presence and order, and then
 * passed to `onCreate`. The caller does the actual creating; the dialog only shapes the values and
 * closes through `onDone`.
 */
import { TextInput } from '@mantine/core';
import { endOfDay, formatDay, hospitalDay } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import type { UnitType } from '../services/rosterService';
import { nextDates } from './rosterRules';

export interface NewPeriod {
  startDate: string;
  endDate: string;
  name?: string;
  requestCutoffAt?: string;
}

interface NewRosterPeriodDialogProps {
  unitName: string;
  /**
   * Only picks the example shown in the name field; it is not part of what is created.
   */
  unitType: UnitType;
  /** Where the unit's latest period ends. */
  lastEnd: string;
  onClose: () => void;
  onCreate: (period: NewPeriod) => Promise<unknown>;
}

/** Which days are to be rostered. */
export function NewRosterPeriodDialog(props: NewRosterPeriodDialogProps) {
  const { unitName, unitType, lastEnd, onClose, onCreate } = props;
  // Both days are compared as strings, which follows the calendar only while they are written year
  // first with padded months and days. A period ending today still counts, so the subtitle says
  // the new one follows it; one that ended yesterday does not.
  const follows = lastEnd >= hospitalDay();
  const draft = useDraft({
    first: { name: '', ...nextDates(lastEnd), cutoff: '' },
    // The order check comes last and needs both dates, so it never replaces a "Choose" message.
    // Equal dates pass, which allows a period of a single day.
    check: ({ startDate, endDate }) => ({
      ...(!startDate && { startDate: 'Choose the first day.' }),
      ...(!endDate && { endDate: 'Choose the last day.' }),
      ...(startDate && endDate && endDate < startDate && { endDate: 'The last day is before the first.' }),
    }),
    // Blank optional fields are left out instead of being sent as empty strings; a name of spaces
    // only counts as blank. The cut-off is picked as a day but sent as the timestamp of that day's
    // end, so requests made during the day itself are still in time.
    save: ({ name, startDate, endDate, cutoff }) =>
      onCreate({
        startDate,
        endDate,
        ...(name.trim() && { name: name.trim() }),
        ...(cutoff && { requestCutoffAt: endOfDay(cutoff)?.toISOString() }),
      }),
    done: false,
    failed: 'Could not create the period.',
    onDone: onClose,
  });
  return (
    <FormDialog
      title="New roster period"
      sub={[unitName, follows && `starts the day after the last period ends (${formatDay(lastEnd)})`]
        .filter(Boolean)
        .join(' · ')}
      draft={draft}
      submit="Create period"
      onClose={onClose}
    >
      <TextInput
        label="Name (optional)"
        placeholder={unitType === 'theatre' ? 'September theatre sessions' : 'September block 1'}
        mb="sm"
        {...draft.field('name')}
      />
      <DateInput label="Start" withAsterisk max="" mb="sm" {...draft.field('startDate')} />
      <DateInput label="End" withAsterisk max="" mb="sm" {...draft.field('endDate')} />
      <DateInput
        label="Leave request cut-off (optional)"
        description="The deadline for leave requests affecting this period. Requests after it need backfilling."
        max=""
        mb="md"
        {...draft.field('cutoff')}
      />
    </FormDialog>
  );
}
