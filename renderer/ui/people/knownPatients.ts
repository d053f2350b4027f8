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

/** The patients whom this device has shown lately, the last ones first. */
export const knownPatients = (): Fields[] => localCache.getCachedResponse<Fields[]>(COPY) ?? [];

/** Keeps patients that the server has listed, so that they are found while it is out of reach. */
export function rememberPatients(patients: readonly unknown[]): void {
  const shown = patients.filter(isRecord).filter(patient => idOf(patient) && !patient._isLocal);
  if (shown.length === 0) return;
  const ids = new Set(shown.map(idOf));
  const others = knownPatients().filter(patient => !ids.has(idOf(patient)));
  localCache.cacheResponseLater(COPY, [...shown.map(shortened), ...others].slice(0, MOST));
}
