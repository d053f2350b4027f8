import { Code } from '@mantine/core';
import type { Fields } from '#core/kit/answers';
import { ImportDialog } from '#ui/files/ImportDialog';
import { pharmacyService } from '../services/pharmacyService';
import type { ListChange } from './listChange';
import { importReportOf, MEDICINES_CSV_HEADER, readMedicines } from './medicinesCsv';

const readFile = async (file: File): Promise<Fields[]> => readMedicines(await file.text());
const check = async (rows: readonly Fields[]) =>
  importReportOf(await pharmacyService.importFacilityDrugsCsv(rows, true));
const apply = async (rows: readonly Fields[]) => {
  const { summary } = await pharmacyService.importFacilityDrugsCsv(rows, false);
  return `Imported: ${summary?.add ?? 0} added, ${summary?.update ?? 0} updated`;
};

export function MedicinesCsvImportModal({ reload, onDone, onClose }: ListChange) {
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
