import { nameWithMark } from '#core/display/babies';
import { apiClient } from '#core/http/apiClient';
import { type Fields, idOf, isRecord, listOf } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { knownPatients, onePerPatient, rememberPatients } from '#ui/people/knownPatients';
import { PatientCell } from '#ui/people/PatientCell';
import { type PatientLike, patientName, patientNumber } from '#ui/people/patientFacts';
import { RecordSearch, type RecordSearchProps } from './RecordSearch';
import { ScanCardButton } from './ScanCardButton';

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
    .join(' ');
  return holdsTyped(text, search);
}

const NOBODY_HERE = 'There is no connection to the server, and this device knows no such patient.';

/**
 * Finds patients, also those whom only this device knows yet: they are added to every list, match or not.
 * Without the server it finds whom this device has shown lately, which never proves that there is nobody.
 */
export async function searchPatients(
  search: string,
  signal?: AbortSignal,
  limit = 10,
): Promise<FoundPatient[]> {
  const answer = await apiClient.get('/patients/search', { search, limit }, { signal });
  const found = onePerPatient(
    listOf(answer, 'patients').filter(patient => !isFromDevice(patient) || matches(patient, search.trim())),
  );
  if (!isRecord(answer) || answer._offlineCache !== true) {
    rememberPatients(found);
    return found;
  }
  const shown = knownPatients().filter(patient => matches(patient, search.trim()));
  const known = onePerPatient([...found, ...shown]).slice(0, limit);
  if (known.length === 0) throw new Error(NOBODY_HERE);
  return known;
}

/** What every field that finds a patient is told to take. */
export const PATIENT_HINT = 'Name, patient number or phone';

const LONG_NAME = 24;

function nameAndNumber(patient: FoundPatient): string {
  const texts = [nameWithMark(patientName(patient), patient), patientNumber(patient)];
  // Behind a long name, the number would stand outside the field.
  const shown = texts[0]!.length > LONG_NAME ? texts.reverse() : texts;
  return shown.filter(Boolean).join(' · ');
}

/** Chooses a patient; the number stays beside the name, since names repeat. */
export function PatientSearch(props: PatientSearchProps) {
  return (
    <RecordSearch
      what="patients"
      placeholder={PATIENT_HINT}
      search={searchPatients}
      itemKey={idOf}
      itemName={nameAndNumber}
      drawItem={patient => <PatientCell patient={patient} />}
      aside={<ScanCardButton disabled={props.disabled} onUse={props.onChange} />}
      {...props}
    />
  );
}
