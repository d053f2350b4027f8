/*
 * Searches for patients in widening steps and stops widening once it has found enough. Rows from
 * the different sources are brought to one form, filtered by the typed term where the source may
 * not have done so, and merged under one key for each patient. The order of the steps matters,
 * because the first record found for a patient is the one that is kept.
 */
import { apiClient } from '#core/http/apiClient';
import { asText, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { getFacilityId, getParentFacilityId } from '#core/session/sessionStore';
import { pharmacyList } from './pharmacyCalls';

interface PatientQuery extends Fields {
  search?: string;
  query?: string;
  limit?: number | string;
}

/**
 * A UUID or 24 hexadecimal digits, in either case; other text in an id field does not count as a
 * record's id.
 */
const RECORD_ID = /^([0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}|[0-9a-f]{24})$/i;
const recordIdIn = (...values: unknown[]): string =>
  values.map(asText).find(value => RECORD_ID.test(value)) ?? '';

function nameOf(patient: Fields): string {
  const { fullName, name, firstName, middleName, lastName } = patient;
  const joined = [firstName, middleName, lastName].map(asText).filter(Boolean).join(' ');
  // A blank full name falls through to `name`, then to the joined parts: "Mary" and "Kila" give
  // "Mary Kila".
  return [fullName, name, joined].map(each => asText(each).trim()).find(Boolean) ?? '';
}

function matches(patient: Fields, term: string): boolean {
  const { veltoId, patientNumber, mrn, nationalId, phoneNumber, phone } = patient;
  const text = [nameOf(patient), veltoId, patientNumber, mrn, nationalId, phoneNumber, phone]
    .map(asText)
    .filter(Boolean)
    .join(' ');
  return holdsTyped(text, term);
}

/**
 * Some rows wrap the patient in `patient`, others are the patient.
 */
const itself = (row: Fields): Fields => (isRecord(row.patient) ? row.patient : row);
const none = (): Fields[] => [];
/**
 * `none` stands as the second argument of `then`, so it covers a failed request and not an error
 * thrown while the answer is read.
 */
const read = (address: string, query: Fields): Promise<Fields[]> =>
  apiClient.get(address, query, { noOffline: true }).then(answer => listOf(answer, 'patients'), none);

/** Somebody whom the pharmacy has served, as far as its own records name them. */
function servedPatient(row: Fields): Fields | undefined {
  const patient = isRecord(row.patient) ? row.patient : {};
  const id = recordIdIn(row.patientId, patient.id, patient._id, patient.patientId);
  const fullName = nameOf(patient) || asText(row.patientName);
  // Without an id nobody could be picked, and without a name nobody recognised, so such a row is
  // dropped.
  if (!id || !fullName) return undefined;
  const { gender, age, dateOfBirth } = patient;
  const mrn = asText(firstOf(patient.mrn, row.patientMrn));
  return {
    id,
    fullName,
    veltoId: asText(firstOf(patient.veltoId, row.patientVeltoId, patient.mrn, row.patientMrn)),
    ...(mrn && { mrn }),
    ...(dateOfBirth !== undefined && { dateOfBirth }),
    ...(gender !== undefined && { gender }),
    ...(age !== undefined && { age }),
    _source: 'pharmacy-order',
  };
}

async function findElsewhere(parent: string | null | undefined, term: string): Promise<Fields[]> {
  // The parent hospital comes first, then a search without a facility; with no parent there is
  // just the second.
  for (const facilityId of parent ? [parent, undefined] : [undefined]) {
    const listed = await read('/patients', { facilityId, search: term, page: 1, limit: 100 });
    const found = listed.map(itself).filter(patient => matches(patient, term));
    if (found.length > 0) return found;
  }
  return [];
}

/**
 * Ids are compared in lower case. Without one, name and `veltoId` together decide, so two people
 * who share a name stay apart if their numbers differ.
 */
const keyOf = (patient: Fields): string => {
  const id = recordIdIn(firstOf(patient.id, patient._id, patient.patientId));
  return id
    ? `id:${id.toLowerCase()}`
    : `n:${nameOf(patient).toLowerCase()}|${asText(patient.veltoId).toLowerCase()}`;
};

/**
 * Finds patients for the pharmacy: those of the hospital that it belongs to, then everybody, then whom it has
 * served itself. A failed call counts as nobody found there.
 */
export async function searchPharmacyPatients(
  query: PatientQuery = {},
): Promise<{ data: { patients: Fields[] } }> {
  const parent = getParentFacilityId();
  const term = asText(firstOf(query.search, query.query)).trim();
  // "3" becomes 3; a missing, zero or unreadable limit becomes 8.
  const limit = Number(query.limit) || 8;

  // `facilityId` comes after the spread, so it replaces one that the caller's query may hold.
  const search = (facilityId?: string | null) =>
    read('/patients/search', { ...query, facilityId: facilityId ?? undefined });
  let found = await search(parent);
  // Without a parent the first search was already unrestricted, and repeating it would gain
  // nothing.
  if (found.length === 0 && parent) found = await search();
  if (found.length === 0 && term) found = await findElsewhere(parent, term);
  found = found.map(itself);

  // With a limit of 8 and 3 found, the pharmacy's own records are read too; with 8 found they are
  // not.
  if (term && found.length < limit) {
    // Each request has its own `catch`, so that one failing leaves the rows of the other.
    const [history, orders] = await Promise.all([
      pharmacyList(
        'dispensing',
        { search: term, limit: 50, facilityId: getFacilityId() ?? undefined },
        undefined,
        'history',
        'patients',
      ).catch(none),
      pharmacyList('orders', { limit: 100 }, undefined, 'orders', 'patients').catch(none),
    ]);
    for (const row of [...history, ...orders]) {
      const served = servedPatient(row);
      if (served && matches(served, term)) found.push(served);
    }
  }
  const once = new Map<string, Fields>();
  // The first entry wins, so a hospital's record is kept over the shorter one built from an order.
  for (const patient of found) if (!once.has(keyOf(patient))) once.set(keyOf(patient), patient);
  return { data: { patients: [...once.values()].slice(0, limit) } };
}
