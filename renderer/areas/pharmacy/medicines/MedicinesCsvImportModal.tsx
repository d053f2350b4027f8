import { Code } from '@mantine/core';
import type { Fields } from '#core/kit/answers';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { fileText } from '#ui/files/fileText';
import { ImportDialog } from '#ui/files/ImportDialog';
import { pharmacyService } from '../services/pharmacyService';
import type { ListChange } from './listChange';
import { importConcernsOf, importReportOf, MEDICINES_CSV_HEADER, readMedicines } from './medicinesCsv';

const readFile = async (file: File): Promise<Fields[]> => readMedicines(await fileText(file));
const check = async (rows: readonly Fields[]) =>
  importReportOf(await pharmacyService.importFacilityDrugsCsv(rows, true));

export function MedicinesCsvImportModal({ reload, onDone, onClose }: ListChange) {
  const prompt = usePrompt();
  const apply = async (rows: readonly Fields[]) => {
    // The list may have changed while the report was read.
    const concerns = importConcernsOf(await pharmacyService.importFacilityDrugsCsv(rows, true));
    const isSure =
      concerns.length === 0 ||
      (await prompt.confirm({
        title: 'Import anyway?',
        message: (
          <ul className="ui-bullets">
            {concerns.map(text => (
              <li key={text}>{text}</li>
            ))}
          </ul>
        ),
        confirmLabel: 'Import anyway',
        cancelLabel: 'Do not import',
        danger: true,
      }));
    if (!isSure) throw new Error('Nothing was imported. Change the file, and choose it again.');
    const { summary } = await pharmacyService.importFacilityDrugsCsv(rows, false);
    return `Imported: ${summary?.add ?? 0} added, ${summary?.update ?? 0} updated`;
  };
  return (
    <ImportDialog
      title="Import medicines from CSV"
      template={{ name: 'medicines.csv', content: `${MEDICINES_CSV_HEADER}\n` }}
      read={readFile}
      check={check}
      apply={apply}
      reload={reload}
      onDone={onDone}
      onClose={onClose}
    >
      Columns (only Generic Name is required):
      <Code block my={6}>
        {MEDICINES_CSV_HEADER}
      </Code>
      Status: formulary, restricted or non_formulary (blank = formulary). AWaRe: access, watch or reserve. A
      row for a medicine already in your list updates it.
    </ImportDialog>
  );
}
