import { RecordSearch, type RecordSearchProps } from '#ui/inputs/RecordSearch';
import { findStock, type StockResult, StockResultLine } from './stockResults';

interface StockMedicineSearchProps
  extends Pick<RecordSearchProps<StockResult>, 'label' | 'placeholder' | 'error' | 'required' | 'mb'> {
  value: StockResult | null;
  onChange: (picked: StockResult | null) => void;
}

const find = findStock('', 20);

/** Chooses a batch of the pharmacy's stock; a name that was only typed is no medicine. */
export const StockMedicineSearch = (props: StockMedicineSearchProps) => (
  <RecordSearch
    placeholder="Search medicine…"
    {...props}
    what="medicines"
    none="No medication found"
    search={find}
    itemKey={result => result.key}
    itemName={result => result.medicineName}
    drawItem={result => <StockResultLine of={result} />}
  />
);
