/*
 * Looks up inpatients by what is typed and hands the chosen one to the parent. The field's value
 * is held at null, so a choice is passed on and not kept here.
 */
import { useCallback } from 'react';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import type { Ward } from '../services/bedManagementService';
import type { Stay } from '../services/stay';
import { type FoundInpatient, searchBedPatients } from './searchBedPatients';

interface InpatientSearchProps {
  wards: readonly Ward[];
  unplaced: readonly Stay[];
  onChoose: (found: FoundInpatient) => void;
}

/** Finds where somebody lies, or that they wait for a bed. */
export function InpatientSearch({ wards, unplaced, onChoose }: InpatientSearchProps) {
  // Keeps its identity until one of the lists changes, so callers should pass the same array while
  // nothing is new. The signal is passed on so that a search can be abandoned.
  const search = useCallback(
    (text: string, signal: AbortSignal) => searchBedPatients(text, wards, unplaced, signal),
    [wards, unplaced],
  );
  return (
    <RecordSearch<FoundInpatient>
      what="inpatients"
      placeholder="Patient, number or bed"
      size="xs"
      value={null}
      onChange={found => found && onChoose(found)}
      search={search}
      itemKey={({ key }) => key}
      itemName={({ patientName }) => patientName}
      drawItem={({ patientName, who, place }) => (
        <span className="bw-inpatient">
          <b>{patientName}</b>
          {who && <small>{who}</small>}
          <small>{place}</small>
        </span>
      )}
    />
  );
}
