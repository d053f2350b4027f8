import { localCache } from '#core/cache/localCache';
import { type Fields, idOf, isRecord } from '#core/kit/answers';

const COPY = 'known-patients';
const MOST = 400;

/** What finds a patient and tells them from others; nothing clinical. */
const KEPT = [
  ...['_id', 'id', 'patientId', 'veltoId', 'mrn', 'nhid', 'name', 'fullName', 'firstName', 'lastName'],
  ...['gender', 'dateOfBirth', 'phoneNumber', 'phoneCountryCode', 'village', 'isDeceased'],
];

const shortened = (patient: Fields): Fields =>
  Object.fromEntries(KEPT.filter(field => patient[field]).map(field => [field, patient[field]]));

/** A list of visits names somebody as often as they came: the first entry of each stays. */
export function onePerPatient<Patient extends Fields>(patients: readonly Patient[]): Patient[] {
  const ids = new Set<string>();
  return patients.filter(patient => {
    const id = idOf(patient);
    const isNew = !id || !ids.has(id);
    ids.add(id);
    return isNew;
  });
}

/** The patients whom this device has shown lately, the last ones first. */
export const knownPatients = (): Fields[] => localCache.getCachedResponse<Fields[]>(COPY) ?? [];

/** Keeps patients that the server has listed, so that they are found while it is out of reach. */
export function rememberPatients(patients: readonly unknown[]): void {
  const shown = patients.filter(isRecord).filter(patient => idOf(patient) && !patient._isLocal);
  if (shown.length === 0) return;
  const known = onePerPatient([...shown.map(shortened), ...knownPatients()]);
  localCache.cacheResponseLater(COPY, known.slice(0, MOST));
}
