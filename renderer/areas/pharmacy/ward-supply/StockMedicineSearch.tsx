import { RecordSearch, type RecordSearchProps } from '#ui/inputs/RecordSearch';
import { findMedicines, findStock, type StockResult, StockResultLine } from './stockResults';

interface StockMedicineSearchProps
  extends Pick<RecordSearchProps<StockResult>, 'label' | 'placeholder' | 'error' | 'required' | 'mb'> {
  value: StockResult | null;
  onChange: (picked: StockResult | null) => void;
  /** Chooses a medicine and none of its batches. */
  withoutBatch?: boolean;
  /** Whoever counts must not know how many there should be. */
  withoutQuantity?: boolean;
}

const find = findStock('', 20);

/** Chooses a batch of the pharmacy's stock; a name that was only typed is no medicine. */
export const StockMedicineSearch = ({
  withoutBatch = false,
  withoutQuantity = false,
  ...props
}: StockMedicineSearchProps) => (
  <RecordSearch
    placeholder="Search medicine…"
    {...props}
    what="medicines"
    none="No medication found"
    search={withoutBatch ? findMedicines : find}
    itemKey={result => result.key}
    itemName={result => result.medicineName}
    drawItem={result => <StockResultLine of={result} withoutQuantity={withoutQuantity} />}
  />
);
