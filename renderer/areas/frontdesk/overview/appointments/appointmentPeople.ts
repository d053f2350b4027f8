import { doctorsService } from '#areas/doctor/services/doctorsService';
import {
  type PatientRecord,
  patientOf,
  patientService,
  patientsOf,
} from '#areas/patients/services/patientService';
import { asText, type Fields, firstOf, idOf, isRecord, recordOf, totalOf } from '#core/kit/answers';
import { getFacilityScope } from '#core/session/requestScope';
import { NOT_ASSIGNED, resolveDoctorName } from '../../appointments/appointmentNames';
import type { SentAppointment } from '../../services/appointment';

const LIFETIME_MS = 5 * 60_000;
const RECORD_ID = /^([0-9a-f]{24}|[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12})$/i;

const isRecordId = (value: unknown): value is string =>
  typeof value === 'string' && RECORD_ID.test(value.trim());
const same = (a: unknown, b: unknown) => asText(a).trim().toLowerCase() === asText(b).trim().toLowerCase();

const PHOTOS = ['profilePhoto', 'avatar', 'profilePicture', 'photo'];

/** An appointment that brings its patient along needs no second read, not even to learn that there is no photo. */
const isComplete = (patient: unknown): boolean =>
  isRecord(patient) && idOf(patient) !== '' && PHOTOS.some(name => patient[name] !== undefined);

/** What tells an appointment's patient from all others; a mere name where it says nothing better. */
function patientKeyOf(appointment: SentAppointment): { id?: string; search?: string; isName?: boolean } {
  const { patient, patientId, patientID, veltoId } = appointment;
  const ids = [isRecord(patient) ? idOf(patient) : patient, idOf(patientId), patientID, veltoId];
  const id = ids.find(isRecordId);
  if (id) return { id };
  const number = ids.map(asText).find(text => text.trim() !== '');
  if (number) return { search: number.trim() };
  const name = asText(firstOf(appointment.patientName, appointment.name)).trim();
  // A caller is no patient yet, whoever else has that name.
  return name && !appointment.isProvisional ? { search: name, isName: true } : {};
}

/** The patient that a search was made for. Of several with one name nobody can say which one it is. */
function matchOf(answer: unknown, search: string, isName = false): PatientRecord | undefined {
  const found = patientsOf(answer);
  if (!isName)
    return found.find(each => [each.veltoId, each.patientId, each.mrn].some(number => same(number, search)));
  const named = found.filter(each =>
    [each.name, [each.firstName, each.lastName].filter(Boolean).join(' ')].some(name => same(name, search)),
  );
  const isWhole = (totalOf(answer) ?? found.length) <= found.length;
  return named.length === 1 && isWhole ? named[0] : undefined;
}

const DOCTOR_FIELDS = ['doctor', 'provider', 'assignedDoctor', 'providerId', 'doctorId', 'assignedDoctorId'];

const doctorIdsOf = (appointment: SentAppointment): string[] =>
  resolveDoctorName(appointment) === NOT_ASSIGNED
    ? DOCTOR_FIELDS.map(name => appointment[name]).filter(isRecordId)
    : [];

export interface AppointmentPeople {
  patientOf: (appointment: SentAppointment) => Fields | undefined;
  /** The appointment with its doctor's record, where only that one's identifier was known. */
  withDoctor: (appointment: SentAppointment) => SentAppointment;
}

export const nobody: AppointmentPeople = { patientOf: () => undefined, withDoctor: each => each };

/**
 * Finds the photos, numbers and names that the list of appointments lacks, with as few reads as possible: each
 * patient is asked for once, and kept for some minutes. It lives as long as its dashboard.
 */
export function createPeopleFinder(now = Date.now) {
  const patients = new Map<string, { patient?: Fields; at: number }>();

  const readPatient = async (key: ReturnType<typeof patientKeyOf>, signal?: AbortSignal) => {
    const { id, search = '', isName } = key;
    if (id) return patientOf(await patientService.getById(id, signal));
    const answer = await patientService.search({ search, limit: 10, ...getFacilityScope() }, signal);
    return matchOf(answer, search, isName);
  };

  return async (
    appointments: readonly SentAppointment[],
    signal?: AbortSignal,
  ): Promise<AppointmentPeople> => {
    for (const [key, { at }] of patients) if (now() - at > LIFETIME_MS) patients.delete(key);
    const wanted = new Map<string, ReturnType<typeof patientKeyOf>>();
    for (const appointment of appointments) {
      const key = patientKeyOf(appointment);
      const name = key.id ?? key.search;
      if (name && !isComplete(appointment.patient) && !patients.has(name)) wanted.set(name, key);
    }
    const doctors = new Map<string, Fields | undefined>(
      appointments.flatMap(doctorIdsOf).map(id => [id, undefined]),
    );
    await Promise.allSettled([
      ...[...wanted].map(async ([name, key]) => {
        // Noted before it is read: a second list must not ask for the same person meanwhile.
        patients.set(name, { at: now() });
        try {
          patients.set(name, { patient: await readPatient(key, signal), at: now() });
        } catch (error) {
          if (signal?.aborted) patients.delete(name);
          throw error;
        }
      }),
      ...[...doctors.keys()].map(async id =>
        doctors.set(id, recordOf(await doctorsService.getById(id, signal), 'doctor')),
      ),
    ]);
    return {
      patientOf(appointment) {
        const { id, search } = patientKeyOf(appointment);
        return patients.get(id ?? search ?? '')?.patient;
      },
      withDoctor(appointment) {
        const doctor = doctorIdsOf(appointment)
          .map(id => doctors.get(id))
          .find(Boolean);
        return doctor ? { ...appointment, doctor } : appointment;
      },
    };
  };
}
