import { API_BASE_URL } from '#core/config/settings';
import { ApiError } from '#core/http/ApiError';
import { type Answer, exchange } from '#core/http/exchange';
import { asText, expectList, expectRecord, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { queryOf } from '#core/kit/paths';
import { getLisAuthToken } from '#core/lab/lisClient';
import { type LabPatient, labPatientOf } from './labPatientsService';

/** Somebody whom the health records know. */
export interface EhrPatientMatch extends LabPatient {
  _source: 'ehr';
}

/** The laboratory's people have no session in the health records, which take the laboratory's own for this. */
function ask(address: string, token: string, init: RequestInit = {}): Promise<Answer> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' };
  return exchange(API_BASE_URL + address, { ...init, headers }, {});
}

const matchOf = (patient: Fields): EhrPatientMatch => ({
  ...labPatientOf({ ...patient, veltoId: firstOf(patient.mrn, patient.veltoId) }),
  _source: 'ehr',
});

/** Whom the health records know by these fields. Fails where they cannot be asked. */
export async function findEhrPatients(fields: Fields): Promise<EhrPatientMatch[]> {
  const token = getLisAuthToken();
  const given = Object.entries(fields).map(([name, value]) => [name, asText(value).trim()]);
  const query = queryOf(Object.fromEntries(given));
  if (!query) return [];
  if (!token || !API_BASE_URL) throw new Error('EHR registry unavailable');
  const { ok, status, body } = await ask(`/patients/global-lookup${query}`, token);
  if (!ok) throw new Error(`EHR patient lookup failed (${status})`);
  return expectList(body, 'patients').map(matchOf);
}

/** The same for those to whom nobody found and nobody asked are one. */
export const lookupEhrPatients = (fields: Fields): Promise<EhrPatientMatch[]> =>
  findEhrPatients(fields).catch(() => []);

export const filled = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => asText(value).trim() !== ''));

/** What the health records are told of a new patient: those who treat them read the allergies there. */
export function recordBody(body: Fields): Fields {
  const { firstName, lastName, gender, dateOfBirth, phoneNumber, ...more } = body;
  const { nationalId, village, allergies, chronicConditions } = more;
  return {
    firstName,
    lastName,
    gender,
    dateOfBirth,
    phoneNumber,
    ...filled({ nationalId, village, chronicConditions }),
    ...(Array.isArray(allergies) && { allergies }),
  };
}

/** Registers somebody in the health records, so that hospitals find the results later. */
export async function createEhrPatient(patient: Fields): Promise<Fields> {
  const token = getLisAuthToken();
  if (!token || !API_BASE_URL) throw new Error('EHR registry unavailable');
  const { ok, status, body } = await ask('/patients', token, {
    method: 'POST',
    body: JSON.stringify(patient),
  });
  if (!ok)
    throw new ApiError(`EHR patient create failed (${status})`, {
      status,
      data: isRecord(body) ? body : {},
    });
  return isRecord(body) && isRecord(body.data) ? body.data : expectRecord(body);
}
