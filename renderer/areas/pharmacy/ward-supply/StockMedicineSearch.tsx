import { RecordSearch, type RecordSearchProps } from '#ui/inputs/RecordSearch';
import { isRecalled } from '../services/recalledStock';
import { hasExpired } from '../stock/expiry';
import { RECALLS_UNKNOWN, useOpenRecalls } from '../stock/useOpenRecalls';
import { findMedicines, findStock, type StockResult, StockResultLine } from './stockResults';

interface StockMedicineSearchProps
  extends Pick<RecordSearchProps<StockResult>, 'label' | 'placeholder' | 'error' | 'required' | 'mb'> {
  value: StockResult | null;
  onChange: (picked: StockResult | null) => void;
  /** Chooses a medicine and none of its batches. */
  withoutBatch?: boolean;
  /** Leaves out what is gone, recalled or expired: nobody can be given it. */
  onlyUsable?: boolean;
  /** Whoever counts must not know how many there should be. */
  withoutQuantity?: boolean;
}

const find = findStock('', 20);

/** Chooses a batch of the pharmacy's stock; a name that was only typed is no medicine. */
export function StockMedicineSearch({
  withoutBatch = false,
  onlyUsable = false,
  withoutQuantity = false,
  ...props
}: StockMedicineSearchProps) {
  const { keys, areUnknown } = useOpenRecalls();
  const recalled = (batch: StockResult) => isRecalled(keys, batch.drugCode, batch.batchNumber);
  const findUsable = async (search: string) => {
    const found = await findStock('', 100)(search);
    const usable = found.filter(
      each => (each.quantity ?? 1) > 0 && !hasExpired(each.expiryDate) && !recalled(each),
    );
    return usable.slice(0, 20);
  };
  return (
    <RecordSearch
      placeholder="Search medicine…"
      description={areUnknown && RECALLS_UNKNOWN}
      {...props}
      what="medicines"
      none={onlyUsable ? 'None in stock that can be given' : 'No medication found'}
      search={withoutBatch ? findMedicines : onlyUsable ? findUsable : find}
      itemKey={result => result.key}
      itemName={result => result.medicineName}
      drawItem={result => (
        <StockResultLine of={result} isRecalled={recalled(result)} withoutQuantity={withoutQuantity} />
      )}
    />
  );
}
