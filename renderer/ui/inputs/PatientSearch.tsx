import { apiClient } from '#core/http/apiClient';
import { type Fields, idOf, listOf } from '#core/kit/answers';
import { PatientCell } from '#ui/people/PatientCell';
import { type PatientLike, patientName, patientNumber } from '#ui/people/patientFacts';
import { RecordSearch, type RecordSearchProps } from './RecordSearch';

export interface FoundPatient extends PatientLike {
  _id?: string;
  id?: string;
}

type PatientSearchProps = Partial<Omit<RecordSearchProps<FoundPatient>, 'value' | 'onChange'>> &
  Pick<RecordSearchProps<FoundPatient>, 'value' | 'onChange'>;

const isFromDevice = (patient: Fields) => Boolean(patient._isLocal || patient._syncedAt);

function matches(patient: Fields, search: string): boolean {
  const text = Object.values(patient)
    .filter(value => typeof value === 'string')
    .join(' ')
    .toLowerCase();
  return search
    .toLowerCase()
    .split(/\s+/)
    .every(word => text.includes(word));
}

/** Finds patients, also those whom only this device knows yet: they are added to every list, match or not. */
export async function searchPatients(search: string, signal?: AbortSignal): Promise<FoundPatient[]> {
  const answer = await apiClient.get('/patients/search', { search, limit: 10 }, { signal });
  return listOf(answer, 'patients').filter(
    patient => !isFromDevice(patient) || matches(patient, search.trim()),
  );
}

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
