import { RecordSearch, type RecordSearchProps } from '#ui/inputs/RecordSearch';
import { findStock, type StockResult, StockResultLine } from './stockResults';

interface StockMedicineSearchProps
  extends Pick<RecordSearchProps<StockResult>, 'label' | 'placeholder' | 'error' | 'required' | 'mb'> {
  value: StockResult | null;
  onChange: (picked: StockResult | null) => void;
  /** Chooses a medicine and none of its batches. No quantity is shown: whoever counts must not know it. */
  withoutBatch?: boolean;
}

const find = findStock('', 20);

async function findMedicines(search: string): Promise<StockResult[]> {
  const found = await findStock('', 100)(search);
  const once = new Map(found.map(result => [result.drugCode || result.medicineName, result]));
  return [...once.values()].slice(0, 20).map(result => ({ ...result, batchNumber: '', expiryDate: '' }));
}

/** Chooses a batch of the pharmacy's stock; a name that was only typed is no medicine. */
export const StockMedicineSearch = ({ withoutBatch = false, ...props }: StockMedicineSearchProps) => (
  <RecordSearch
    placeholder="Search medicine…"
    {...props}
    what="medicines"
    none="No medication found"
    search={withoutBatch ? findMedicines : find}
    itemKey={result => result.key}
    itemName={result => result.medicineName}
    drawItem={result => <StockResultLine of={result} withoutQuantity={withoutBatch} />}
  />
);
