import { useCallback } from 'react';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import type { Ward } from '../services/bedManagementService';
import { type FoundInBed, searchBedPatients } from './searchBedPatients';

interface InpatientSearchProps {
  wards: readonly Ward[];
  /** Shows the ward with this bed marked. */
  onChoose: (wardId: string, bedId: string) => void;
}

/** Finds where somebody lies. */
export function InpatientSearch({ wards, onChoose }: InpatientSearchProps) {
  const search = useCallback(
    (text: string, signal: AbortSignal) => searchBedPatients(text, wards, signal),
    [wards],
  );
  return (
    <RecordSearch<FoundInBed>
      what="inpatients"
      placeholder="Patient, ID or bed"
      size="xs"
      value={null}
      onChange={found => found && onChoose(found.wardId, found.bedId)}
      search={search}
      itemKey={({ key }) => key}
      itemName={({ patientName }) => patientName}
      drawItem={({ patientName, who, bedNumber, wardName }) => (
        <span className="bw-inpatient">
          <b>{patientName}</b>
          {who && <small>{who}</small>}
          <small>
            Bed {bedNumber}, {wardName}
          </small>
        </span>
      )}
    />
  );
}
