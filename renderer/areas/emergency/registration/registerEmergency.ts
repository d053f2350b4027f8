import type { Duplicate } from '#areas/patients/services/patient';
import { patientOf } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import { classifyBodyMapKind } from '#areas/patients/shared/body-maps/bodyMapComplaint';
import { PLACEHOLDER_AVATAR, setLastAddedPatient } from '#areas/patients/shared/lastAddedPatient';
import { statusOf } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { asText, type Fields, firstOf, idOf, inside, isRecord, recordOf } from '#core/kit/answers';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { getFacilityId } from '#core/session/sessionStore';
import { patientName } from '#ui/people/patientFacts';
import { emergencyService } from '../services/emergencyService';
import type { EmergencyVisit } from '../services/emergencyVisit';
import type { AddedEmergency } from '../shared/emergencyTypes';
import {
  type EmergencyRegistrationForm,
  newPatientOf,
  quickRequest,
  visitRequest,
} from './registrationRules';

/** What an earlier try has done already: nobody is registered twice. */
export interface RegistrationSteps {
  /** For which names and numbers the patient below was made. */
  madeFor?: string;
  patientId?: string;
  /** When the patient came, where the registration was cut off and goes on later. */
  arrivedAt?: string;
  older?: Promise<Duplicate[] | undefined>;
}

/** An emergency waits no longer than this for what is only good to know. */
export const LOOK_UP_MS = 5_000;

export interface Registered {
  /** The visit's number; nothing as long as it waits on this device. */
  visitNumber?: string;
  waits: boolean;
  visitId?: string;
  patientId: string;
  name: string;
  /** Whose visit it is, as the server answered: a number may have been misread. */
  patient?: Fields;
  /** Whose records may be of the same person; nothing where nobody could look. */
  duplicates: Duplicate[] | undefined;
  /** The injury or burn that calls for a body map. */
  bodyMap: 'burn' | 'injury' | null;
  /** The doctor could not be told; the visit stands all the same. */
  doctorMissing?: boolean;
  added?: AddedEmergency;
}

export interface ArrivalNames {
  departmentName?: string;
  doctorName?: string;
}

const isWaiting = (answer: unknown) =>
  isRecord(answer) &&
  Boolean(answer._isLocal || answer._offlineQueued || (isRecord(answer.data) && answer.data._isLocal));

/** Who the patient may be: nobody else would know of the allergies in an older record. Nothing when it could not be read. */
async function findOlderRecords(patient: Fields): Promise<Duplicate[] | undefined> {
  const { firstName, lastName, dateOfBirth, gender, phoneNumber } = patient as Record<string, string>;
  if (!firstName || !lastName) return [];
  const query = { firstName, lastName, dateOfBirth, gender, phone: phoneNumber };
  const found = await patientService
    .findDuplicates(query, AbortSignal.timeout(LOOK_UP_MS))
    .catch(() => undefined);
  return found?.filter(({ matchType }) => matchType !== 'phone');
}

/** Patient and visit in one request, for somebody who can't wait. */
async function registerQuickly(
  form: EmergencyRegistrationForm,
  arrivedAt: string | undefined,
): Promise<Registered> {
  const request = quickRequest(form);
  // Without a connection the request arrives hours after the patient.
  const arrivalDate = arrivedAt ?? (getIsNetworkAvailable() ? undefined : serverNow().toISOString());
  const body: Fields = arrivalDate ? { ...request, arrivalDate } : request;
  const [{ value: answer, waits }, older] = await Promise.all([
    watchQueuedWrites(() => emergencyService.quickRegister(body)),
    findOlderRecords(request),
  ]);
  const typed = [form.firstName, form.lastName].map(text => text.trim()).filter(Boolean);
  const fallback = form.unidentified || typed.length === 0 ? 'Unidentified person' : typed.join(' ');
  if (waits || isWaiting(answer))
    return { waits: true, patientId: '', name: fallback, duplicates: older, bodyMap: null };
  const both = recordOf(answer) ?? {};
  const patient = isRecord(both.patient) ? both.patient : both;
  const visit = isRecord(both.emergencyVisit) ? both.emergencyVisit : {};
  const visitId = idOf(visit);
  const { _id: patientId, name } = patientOf(patient);
  return {
    waits: false,
    visitNumber: asText(visit.visitNumber) || visitId,
    visitId,
    patientId,
    name: name || fallback,
    duplicates: older?.filter(({ _id }) => _id !== patientId),
    bodyMap: patientId && visitId ? classifyBodyMapKind(form.chiefCondition, body.chiefComplaint) : null,
  };
}

/**
 * A possible duplicate never holds up an emergency: the patient is made anyway, also when the request waits on this
 * device, and who it may be is shown afterwards.
 */
async function makePatient(form: EmergencyRegistrationForm, steps: RegistrationSteps): Promise<void> {
  const patient = newPatientOf(form, getFacilityId());
  const key = JSON.stringify(patient);
  if (steps.patientId && steps.madeFor === key) return;
  steps.older = findOlderRecords(patient);
  const made = await patientService.create({ ...patient, forceCreateNew: true });
  steps.madeFor = key;
  steps.patientId = made._id;
}

function remember(
  form: EmergencyRegistrationForm,
  visit: EmergencyVisit | undefined,
  patientId: string,
  names: ArrivalNames,
) {
  const picked = form.way === 'search' ? form.picked : null;
  // What was typed for another way of naming somebody may be of another person.
  const typed =
    form.way === 'register' ? [form.firstName, form.lastName].map(text => text.trim()).filter(Boolean) : [];
  const number = form.way === 'search' && !picked ? form.searchId.trim() : '';
  const own = picked ? patientName(picked) : typed.join(' ') || (number && `Unknown Emergency ${number}`);
  const name = visit?.patientName || own;
  const veltoId = number || asText(firstOf(visit?.mrn, picked?.veltoId, picked?.mrn));
  const [firstName = '', ...rest] = name.split(' ');
  const doctor = names.doctorName ?? 'Not Assigned';
  const department = names.departmentName ?? 'Emergency';
  const avatar = picked ? patientOf({ ...picked }).profilePhoto : '';
  setLastAddedPatient({
    _id: patientId,
    id: patientId,
    patientId,
    veltoId,
    firstName,
    lastName: rest.join(' '),
    name,
    avatar: avatar === PLACEHOLDER_AVATAR ? '' : avatar,
    doctor,
    department,
    type: 'ED',
    status: 'Active',
  });
  return { name, added: { patientId, veltoId, doctor, department } };
}

/** The number on a hospital's own card looks like any other: what no authority gave may be the hospital's. */
async function openVisit(request: Fields): Promise<EmergencyVisit> {
  try {
    return await emergencyService.create(request);
  } catch (error) {
    const { nationalId, ...others } = request;
    if (!nationalId || statusOf(error) !== 404) throw error;
    return emergencyService.create({ ...others, mrn: nationalId });
  }
}

/** Registers whoever has just arrived and opens their visit; pressed again after a failure it does only the rest. */
export async function registerEmergency(
  form: EmergencyRegistrationForm,
  names: ArrivalNames,
  steps: RegistrationSteps,
): Promise<Registered> {
  if (form.way === 'quick') return registerQuickly(form, steps.arrivedAt);
  if (form.way === 'register') await makePatient(form, steps);
  const patientId = form.way === 'register' ? (steps.patientId ?? '') : idOf(form.picked);
  if (form.way === 'register' && !patientId) throw new Error('Failed to register patient. Please try again.');
  const request = visitRequest(form, {
    patientId,
    departmentName: names.departmentName,
    facilityId: getFacilityId(),
    arrivalDate: steps.arrivedAt ?? serverNow().toISOString(),
  });
  const { value: visit, waits } = await watchQueuedWrites(() => openVisit(request));
  const isQueued = waits || Boolean(visit._isLocal);
  const visitId = visit._id;
  let doctorMissing = false;
  if (form.doctorId && visitId)
    await emergencyService.assignDoctor(visitId, { doctorId: form.doctorId }).catch(() => {
      doctorMissing = true;
    });
  const patientOfVisit = visit.patientId || patientId;
  const { name, added } = remember(form, isQueued ? undefined : visit, patientOfVisit, names);
  const older = form.way === 'register' ? await steps.older : [];
  const canMap = !isQueued && patientOfVisit !== '' && visitId !== '';
  return {
    waits: isQueued,
    visitNumber: isQueued ? undefined : visit.visitNumber || visitId,
    visitId: isQueued ? undefined : visitId,
    patientId: patientOfVisit,
    name,
    patient: isQueued ? undefined : inside(visit.patient),
    duplicates: older?.filter(({ _id }) => _id !== patientOfVisit),
    bodyMap: canMap ? classifyBodyMapKind(form.chiefCondition, form.symptoms) : null,
    doctorMissing,
    added: isQueued ? added : { ...request, ...added },
  };
}
