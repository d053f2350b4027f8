import { apiClient } from '#core/http/apiClient';
import { idOf, listOf } from '#core/kit/answers';
import { PatientCell } from '#ui/people/PatientCell';
import { type PatientLike, patientName, patientNumber } from '#ui/people/patientFacts';
import { RecordSearch, type RecordSearchProps } from './RecordSearch';

export interface FoundPatient extends PatientLike {
  _id?: string;
  id?: string;
}

type PatientSearchProps = Partial<Omit<RecordSearchProps<FoundPatient>, 'value' | 'onChange'>> &
  Pick<RecordSearchProps<FoundPatient>, 'value' | 'onChange'>;

export const searchPatients = async (search: string, signal?: AbortSignal): Promise<FoundPatient[]> =>
  listOf(await apiClient.get('/patients/search', { search, limit: 10 }, { signal }), 'patients');

const nameAndNumber = (patient: FoundPatient) =>
  [patientName(patient), patientNumber(patient)].filter(Boolean).join(' · ');

/** Chooses a patient; the number stays beside the name, since names repeat. */
export function PatientSearch(props: PatientSearchProps) {
  return (
    <RecordSearch
      what="patients"
      placeholder="Name, patient ID or phone"
      search={searchPatients}
      itemKey={idOf}
      itemName={nameAndNumber}
      drawItem={patient => <PatientCell patient={patient} />}
      {...props}
    />
  );
}
