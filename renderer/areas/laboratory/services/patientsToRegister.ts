import { keptItem } from '#core/cache/keptItem';
import { statusOf } from '#core/http/ApiError';
import { asText, entriesIn, type Fields, firstOf } from '#core/kit/answers';
import { getLisAuthToken } from '#core/lab/lisClient';
import { getServerIdForLocalId } from '#core/offline/database';
import { getFacilityId } from '#core/session/sessionStore';
import { createEhrPatient, findEhrPatients, recordBody } from './healthRecords';
import { labPatientsService } from './labPatientsService';

/** Only the laboratory's own identifiers stay on this device, also when somebody else signs in. */
const kept = () =>
  keptItem(`velto_lab_patients_to_register_${getFacilityId()}`, stored => entriesIn(stored).map(asText));
const LOCK = 'velto-lab-patients-to-register';
const EVERY = 60_000;

const waiting = () => kept().read();
const keep = (ids: readonly string[]) => kept().write([...new Set(ids)]);

/** Whom the health records could not take is registered there once they answer: hospitals look for them there. */
export const registerLater = (patientId: string): boolean => keep([...waiting(), patientId]);

/** By these somebody may be the same person. A family shares a phone, and a village a name. */
const MAY_BE_SAME = ['identifier', 'demographic', 'phone_dob_gender'];

const identityOf = ({ firstName, lastName, gender, dateOfBirth, phoneNumber }: Fields): string => {
  const phone = asText(phoneNumber).replace(/\D/g, '').slice(-7);
  const born = asText(dateOfBirth).slice(0, 10);
  return [firstName, lastName, gender, born, phone].map(each => asText(each).trim().toLowerCase()).join('|');
};

/** Nothing where a person has to say who it is: whoever comes again is found twice at the counter. */
async function numberInRecords(patient: Fields): Promise<string> {
  const { firstName, lastName, dateOfBirth, phoneNumber: phone, nationalId: identifier } = patient;
  const asked = { firstName, lastName, dateOfBirth: asText(dateOfBirth).slice(0, 10), phone, identifier };
  const alike = (await findEhrPatients(asked)).filter(({ matchType }) => MAY_BE_SAME.includes(matchType));
  if (alike.length === 0) {
    const made = await createEhrPatient(recordBody(patient));
    return asText(firstOf(made.mrn, made.veltoId));
  }
  // The first try may have arrived although no answer came.
  const isSame = alike.length === 1 && identityOf({ ...alike[0] }) === identityOf(patient);
  return isSame ? alike[0]!.veltoId : '';
}

async function register(patientId: string): Promise<void> {
  const patient = await labPatientsService.getRecord(patientId);
  if (asText(patient.veltoId)) return;
  const number = await numberInRecords(patient);
  if (number) await labPatientsService.linkLabPatient(patientId, number);
}

/** Refused for good: not a matter of who is signed in, or of patience. */
const isFinal = (failure: unknown): boolean => [400, 404, 409, 422].includes(statusOf(failure) ?? 0);

async function registerAll(): Promise<void> {
  for (const id of waiting()) {
    // Whom the laboratory's server doesn't know yet waits for that.
    const known = id.startsWith('local_') ? await getServerIdForLocalId(id) : id;
    if (!known) continue;
    const isDone = await register(known).then(() => true, isFinal);
    if (isDone) keep(waiting().filter(each => each !== id));
  }
}

/** One window at a time, or each would register them. */
export async function registerWaitingPatients(): Promise<void> {
  if (!getLisAuthToken() || waiting().length === 0) return;
  await navigator.locks.request(LOCK, { ifAvailable: true }, lock => (lock ? registerAll() : undefined));
}

/** As long as the laboratory's page is open. */
export function watchPatientsToRegister(): () => void {
  const send = () => void registerWaitingPatients().catch(() => {});
  send();
  const timer = setInterval(send, EVERY);
  return () => clearInterval(timer);
}
