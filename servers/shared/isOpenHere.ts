import { isPlatformAdmin } from '../kit/accounts';
import type { Call, Route } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import { governs } from './levels';
import { isPatientHere } from './patientHere';
import { readable } from './recordRows';
import { servedHospitals } from './servedHospitals';

/**
 * Patients have a rule of their own, facilities are known to each other, and vaccines go with the child. What people are told,
 * and talk about, is theirs wherever it was written: a pharmacist works in another house than the doctor.
 */
const KNOWN_EVERYWHERE = ['patients', 'facilities', 'accounts', 'chat-rooms', 'notifications'];
const GO_WITH_PATIENT = ['immunization', 'vaccine-schedules', 'studies'];

const places = new WeakMap<Call, readonly string[]>();

/** Where somebody works, asked once for each request: a list may have thousands of rows. */
function placesOf(call: Call): readonly string[] {
  let known = places.get(call);
  if (!known) {
    known = [...call.hospitals, ...servedHospitals(call)].filter(Boolean);
    places.set(call, known);
  }
  return known;
}

/**
 * Whether a record that a request names is there for whoever asks: it belongs to their facility or
 * concerns it, as a referral does its receiver, or it is shared with them and only read. Servers ask this for every route.
 */
export function isOpenHere(call: Call, route: Route, table: string, row: Row): boolean {
  if (call.server === 'surveillance' || KNOWN_EVERYWHERE.includes(table)) return true;
  const { requestId, patientId } = row;
  const request = requestId && call.server === 'lis' ? call.table('lis:requests').get(requestId) : undefined;
  if (request) return isOpenHere(call, route, 'requests', request);
  // A laboratory works for hospitals: what it found belongs to the one that asked.
  const facilityId = (call.server === 'lis' && row.requestingFacilityId) || row.facilityId;
  const here = placesOf(call);
  if (here.length === 0 && !isPlatformAdmin(call.user)) return true;
  const patient = call.table<Patient>('ehr:patients').get(patientId);
  if (GO_WITH_PATIENT.includes(table) && patient) return isPatientHere(call, patient);
  if (here.includes(String(facilityId))) return true;
  const written = JSON.stringify(row);
  if (here.some(place => written.includes(place))) return true;
  if (!facilityId) return !patient || isPatientHere(call, patient);
  if (isPlatformAdmin(call.user) && !patientId) {
    const facility = call.table<Fields>('ehr:facilities').get(facilityId);
    return !facility || governs(call, facility.countryCode);
  }
  return route.method === 'GET' && readable(call, table, patientId, [{ facilityId, ...row }]).length > 0;
}
