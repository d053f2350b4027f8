/*
 * Takes the dates, type and reason of a colleague's leave and records it on their staff record.
 * The draft checks the dates first; saving then translates the type, asks for confirmation and
 * only after that calls staffService. The text that leaveRecorded makes of the answer becomes the
 * success message.
 */
import { Select, SimpleGrid, Textarea } from '@mantine/core';
import { leaveRecorded } from '#areas/staff/services/leaveRequest';
import { staffService } from '#areas/staff/services/staffService';
import { isLeaveMeant } from '#areas/staff/shared/isLeaveMeant';
import { LEAVE_TYPE_OPTIONS } from '#areas/staff/vocabulary';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import type { Colleague } from './staffRules';

interface LeaveOfColleagueDialogProps {
  colleague: Colleague;
  onClose: () => void;
}

/** Records leave that a colleague has asked for. */
export function LeaveOfColleagueDialog({ colleague, onClose }: LeaveOfColleagueDialogProps) {
  const prompt = usePrompt();
  // The type is kept as its label, since the Select offers labels only; the code is looked up when
  // saving.
  const draft = useDraft({
    first: { startDate: '', endDate: '', type: LEAVE_TYPE_OPTIONS[0].label as string, reason: '' },
    // Dates are compared as text, which gives calendar order as long as the year comes first and
    // months and days have two digits: '2025-03-10' > '2025-03-08' puts the error on the end date.
    // Leave of a single day passes, because equal dates are allowed.
    check: ({ startDate, endDate }) => ({
      ...(!startDate && { startDate: 'Choose the start and end dates.' }),
      ...(!endDate && { endDate: 'Choose the start and end dates.' }),
      ...(endDate && startDate > endDate && { endDate: 'End date cannot be before the start date.' }),
    }),
    // Leave belongs to the staff record, not to the account.
    save: async ({ startDate, endDate, type, reason }) => {
      // A label that matches no option is saved as 'other'. With no reason typed, the label itself
      // serves as the reason.
      const leaveType = LEAVE_TYPE_OPTIONS.find(({ label }) => label === type)?.code ?? 'other';
      const body = { startDate, endDate, leaveType, reason: reason.trim() || type };
      const question = { title: `Record the leave of ${colleague.name}?`, confirmLabel: 'Record leave' };
      // A refusal throws, so nothing is sent and the save fails instead of returning a success
      // text.
      if (!(await isLeaveMeant(prompt, { staffId: colleague._id, startDate, endDate }, question)))
        throw new Error('Nothing was recorded.');
      return leaveRecorded(colleague.name, await staffService.createLeaveForStaff(colleague._id, body));
    },
    done: said => said,
    onDone: onClose,
  });
  return (
    <FormDialog
      title={`Record leave — ${colleague.name}`}
      draft={draft}
      submit="Record leave"
      onClose={onClose}
    >
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <DateInput label="From" withAsterisk max="" {...draft.field('startDate')} />
        <DateInput label="To" withAsterisk max="" min={draft.values.startDate} {...draft.field('endDate')} />
      </SimpleGrid>
      <Select
        label="Type"
        data={LEAVE_TYPE_OPTIONS.map(({ label }) => label)}
        allowDeselect={false}
        mb="md"
        {...draft.field('type')}
      />
      <Textarea label="Reason (optional)" rows={2} mb="md" {...draft.field('reason')} />
    </FormDialog>
  );
}
