import { keptItem } from '#core/cache/keptItem';
import { emitDataChanged } from '#core/events/dataChanged';
import { statusOf } from '#core/http/ApiError';
import { asText, entriesIn, type Fields, firstOf } from '#core/kit/answers';
import { getLisAuthToken } from '#core/lab/lisClient';
import { getServerIdForLocalId } from '#core/offline/database';
import { getFacilityId } from '#core/session/sessionStore';
import { createEhrPatient, type EhrPatientMatch, findEhrPatients, recordBody } from './healthRecords';
import { type LabPatient, labPatientsService } from './labPatientsService';

/** Only the laboratory's own identifiers stay on this device, also when somebody else signs in. */
const toRegister = () =>
  keptItem(`velto_lab_patients_to_register_${getFacilityId()}`, stored => entriesIn(stored).map(asText));
const LOCK = 'velto-lab-patients-to-register';
const EVERY = 60_000;

const waiting = () => toRegister().read();
const keep = (ids: readonly string[]) => toRegister().write([...new Set(ids)]);

/** Whom the health records could not take is registered there once they answer: hospitals look for them there. */
export const registerLater = (patientId: string): boolean => keep([...waiting(), patientId]);

/** By these somebody may be the same person. A family shares a phone, and a village a name. */
const MAY_BE_SAME = ['identifier', 'demographic', 'phone_dob_gender', 'name_age', 'newborn'];

/** Who in the health records may be somebody whom the laboratory knows. */
async function alikeInRecords(patient: Fields): Promise<EhrPatientMatch[]> {
  const { firstName, lastName, gender, phoneNumber: phone, nationalId: identifier } = patient;
  const dateOfBirth = asText(patient.dateOfBirth).slice(0, 10);
  const found = await findEhrPatients({ firstName, lastName, dateOfBirth, gender, phone, identifier });
  return found.filter(({ matchType }) => MAY_BE_SAME.includes(matchType));
}

const identityOf = ({ firstName, lastName, gender, dateOfBirth, phoneNumber }: Fields): string => {
  const phone = asText(phoneNumber).replace(/\D/g, '').slice(-7);
  const born = asText(dateOfBirth).slice(0, 10);
  return [firstName, lastName, gender, born, phone].map(each => asText(each).trim().toLowerCase()).join('|');
};

/** Nothing where a person has to say who it is; `others` are those of whom somebody has said that it is none of them. */
async function numberInRecords(patient: Fields, others?: readonly string[]): Promise<string> {
  const alike = (await alikeInRecords(patient)).filter(({ veltoId }) => !others?.includes(veltoId));
  if (alike.length === 0) {
    const made = await createEhrPatient({ ...recordBody(patient), ...(others && { forceCreateNew: true }) });
    return asText(firstOf(made.mrn, made.veltoId));
  }
  // The first try may have arrived although no answer came.
  const isSame = alike.length === 1 && identityOf({ ...alike[0] }) === identityOf(patient);
  return isSame ? alike[0]!.veltoId : '';
}

/** Whether the patient is in the health records now. */
async function register(patientId: string, others?: readonly string[]): Promise<boolean> {
  const patient = await labPatientsService.getRecord(patientId);
  if (asText(patient.veltoId)) return true;
  const number = await numberInRecords(patient, others);
  if (number) await labPatientsService.linkLabPatient(patientId, number);
  return number !== '';
}

/** Refused for good: not a matter of who is signed in, or of patience. */
const isFinal = (failure: unknown): boolean => [400, 404, 409, 422].includes(statusOf(failure) ?? 0);

async function registerAll(): Promise<void> {
  for (const id of waiting()) {
    // Whom the laboratory's server doesn't know yet waits for that.
    const known = id.startsWith('local_') ? await getServerIdForLocalId(id) : id;
    if (!known) continue;
    // Of whom it is not clear who they are, or whom they refuse, somebody at the counter has to say it.
    const isOver = await register(known).then(() => true, isFinal);
    if (!isOver) continue;
    keep(waiting().filter(each => each !== id));
    emitDataChanged('lab-patients');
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

/**
 * Those who are in no hospital's records until somebody says who they are, at whichever computer they were registered. Whom this one
 * is about to register needs nobody.
 */
export async function listUnclearPatients(signal?: AbortSignal): Promise<LabPatient[]> {
  const here = await Promise.all(waiting().map(async id => (await getServerIdForLocalId(id)) ?? id));
  return (await labPatientsService.listUnregistered(signal)).filter(({ _id }) => !here.includes(_id));
}

export const whoMayBe = async (patientId: string): Promise<EhrPatientMatch[]> =>
  alikeInRecords(await labPatientsService.getRecord(patientId));

/** Somebody has recognised the patient in the health records. */
export const joinRecord = (patientId: string, veltoId: string): Promise<unknown> =>
  labPatientsService.linkLabPatient(patientId, veltoId);

/** Somebody has seen the `others` who are like the patient: it is none of them. */
export async function registerAsNew(patientId: string, others: readonly string[]): Promise<void> {
  const { veltoId } = await labPatientsService.getRecord(patientId);
  if (others.includes(asText(veltoId)))
    throw new Error(
      `A colleague has just said that this is the person with ID ${asText(veltoId)}, and the results are in that record. Clear it up with them.`,
    );
  if (!(await register(patientId, others)))
    throw new Error('Somebody like this was registered meanwhile. Is it the same person?');
}
