/*
 * Asks for two days, fetches the register between them and hands it to the user as a CSV file. The
 * draft starts with the last 30 days, checks the dates, then fetches, saves and logs in that
 * order. The dialog itself holds no state beyond that draft.
 */
import { SimpleGrid } from '@mantine/core';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { addDays, today } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { saveFile } from '#ui/files/saveFile';
import { DateInput } from '#ui/inputs/DateInput';
import { pharmacyService } from '../services/pharmacyService';

/** The register between two days, as the server writes it. */
export function ExportRegisterDialog({ onClose }: { onClose: () => void }) {
  const draft = useDraft({
    first: { start: addDays(today(), -30), end: today() },
    // The comparison is strict, so one and the same day for start and end passes and exports that
    // single day.
    check: ({ start, end }) => ({
      ...(!start && { start: 'Choose a start and end date to export.' }),
      ...(!end && { end: 'Choose a start and end date to export.' }),
      ...(start && end && start > end && { end: 'The end lies before the start.' }),
    }),
    save: async ({ start, end }) => {
      const file = await pharmacyService.exportControlledLogs(start, end).catch(() => {
        throw new Error('Could not export the register. Please try again.');
      });
      const name = `controlled-drugs-register-${start}_to_${end}.csv`;
      // Stops before the log entry when no file was saved, so no export is logged that never
      // reached a file.
      if (!(await saveFile({ name, content: file }))) return;
      // Not awaited: the export is finished without waiting for the log.
      void activityLogService.log({
        action: 'EXPORT',
        module: 'pharmacy',
        page: 'controlled-drugs-log',
        resourceType: 'ControlledDrugRegister',
        reason: `${start} to ${end}`,
      });
    },
    done: false,
    onDone: onClose,
  });
  return (
    <FormDialog title="Export the register" size={460} draft={draft} submit="Export" onClose={onClose}>
      <SimpleGrid cols={2} mb="md">
        <DateInput label="From" {...draft.field('start')} />
        <DateInput label="To" {...draft.field('end')} />
      </SimpleGrid>
    </FormDialog>
  );
}
