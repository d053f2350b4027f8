import { doctorsService } from '#areas/doctor/services/doctorsService';
import type { Patient } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import type { Page } from '#core/kit/answers';
import { isSameText } from '#core/kit/words';
import { getFacilityScope } from '#core/session/requestScope';
import type { Appointment } from '../../services/appointment';

const LIFETIME_MS = 5 * 60_000;

/** An appointment that brings its patient along needs no second read, not even to learn that there is no photo. */
const isComplete = ({ patient, picture }: Appointment): boolean =>
  picture !== '' || 'profilePhoto' in patient;

/** What tells an appointment's patient from all others; a mere name where it says nothing better. */
function patientKeyOf(appointment: Appointment): { id?: string; search?: string; isName?: boolean } {
  const { patientId: id, veltoId, mrn, patientName, isProvisional } = appointment;
  if (id) return { id };
  const number = veltoId || mrn;
  if (number) return { search: number };
  // A caller is no patient yet, whoever else has that name.
  return patientName && !isProvisional ? { search: patientName, isName: true } : {};
}

/** The patient that a search was made for. Of several with one name nobody can say which one it is. */
function matchOf({ rows, total }: Page<Patient>, search: string, isName = false): Patient | undefined {
  if (!isName)
    return rows.find(({ veltoId, mrn }) => [veltoId, mrn].some(number => isSameText(number, search)));
  const named = rows.filter(({ name }) => isSameText(name, search));
  const isWhole = (total ?? rows.length) <= rows.length;
  return named.length === 1 && isWhole ? named[0] : undefined;
}

/** Those whose doctor is known by an identifier alone. */
const unnamedDoctorOf = ({ doctorId, doctorName }: Appointment) => (doctorName ? '' : doctorId);

export interface AppointmentPeople {
  patientOf: (appointment: Appointment) => Patient | undefined;
  /** The doctor's name, also where the appointment has only their identifier. */
  doctorOf: (appointment: Appointment) => string;
}

export const nobody: AppointmentPeople = {
  patientOf: () => undefined,
  doctorOf: ({ doctorName }) => doctorName,
};

/**
 * Finds the photos, numbers and names that the list of appointments lacks, with as few reads as possible: each
 * patient is asked for once, and kept for some minutes. It lives as long as its dashboard.
 */
export function createPeopleFinder(now = Date.now) {
  const patients = new Map<string, { patient?: Patient; at: number }>();

  const readPatient = async (key: ReturnType<typeof patientKeyOf>, signal?: AbortSignal) => {
    const { id, search = '', isName } = key;
    if (id) return patientService.getById(id, signal);
    const found = await patientService.search({ search, limit: 10, ...getFacilityScope() }, signal);
    return matchOf(found, search, isName);
  };

  return async (appointments: readonly Appointment[], signal?: AbortSignal): Promise<AppointmentPeople> => {
    for (const [key, { at }] of patients) if (now() - at > LIFETIME_MS) patients.delete(key);
    const wanted = new Map<string, ReturnType<typeof patientKeyOf>>();
    for (const appointment of appointments) {
      const key = patientKeyOf(appointment);
      const name = key.id ?? key.search;
      if (name && !isComplete(appointment) && !patients.has(name)) wanted.set(name, key);
    }
    const doctors = new Map(appointments.map(each => [unnamedDoctorOf(each), '']));
    doctors.delete('');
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
        doctors.set(id, (await doctorsService.getById(id, signal)).name),
      ),
    ]);
    return {
      patientOf(appointment) {
        const { id, search } = patientKeyOf(appointment);
        return patients.get(id ?? search ?? '')?.patient;
      },
      doctorOf: appointment => appointment.doctorName || doctors.get(appointment.doctorId) || '',
    };
  };
}
