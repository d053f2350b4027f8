/*
 * Searches one ward's stock, or the pharmacy's when no ward is given, and hands each pick to the
 * caller without keeping it.
 */
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { isRecalled } from '../services/recalledStock';
import { RECALLS_UNKNOWN, useOpenRecalls } from '../stock/useOpenRecalls';
import { findMedicines, findStock, type StockResult, StockResultLine } from './stockResults';

interface WardStockSearchProps {
  /** Searches this ward's stock; without it the pharmacy's. */
  wardId?: string;
  label?: string;
  /**
   * Not called when the field is emptied: the search's null is dropped before it gets here.
   */
  onSelect: (picked: StockResult) => void;
}

/** Adds one medicine after the other to a list: each pick empties the field for the next one. */
export function WardStockSearch({ wardId, label, onSelect }: WardStockSearchProps) {
  // A recalled result is marked and not left out, and picking it reaches onSelect like any other.
  // While the recalls are unknown a missing mark proves nothing, so the field says so.
  const { keys, areUnknown } = useOpenRecalls();
  // The key mounts a new field when the ward changes, so nothing typed or found for the former
  // ward stays behind.
  return (
    <RecordSearch
      key={wardId}
      label={label}
      placeholder={wardId ? 'Search ward stock...' : 'Search pharmacy stock...'}
      what="medicines"
      none={
        wardId
          ? 'No stock found. This medication may not have been issued to this ward'
          : 'No stock found. This medication may not be available in the linked pharmacy'
      }
      mb="sm"
      description={areUnknown && RECALLS_UNKNOWN}
      value={null}
      onChange={picked => picked && onSelect(picked)}
      search={wardId ? findStock(wardId) : findMedicines}
      itemKey={result => result.key}
      itemName={result => result.medicineName}
      drawItem={result => (
        <StockResultLine of={result} isRecalled={isRecalled(keys, result.drugCode, result.batchNumber)} />
      )}
    />
  );
}
