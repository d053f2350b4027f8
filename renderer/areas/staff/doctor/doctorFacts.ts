import { doctorsService } from '#areas/doctor/services/doctorsService';
import type { Appointment } from '#areas/frontdesk/services/appointment';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { encountersService } from '#areas/frontdesk/services/encountersService';
import { readAllPages } from '#core/kit/allPages';
import { type Fields, inside, isRecord, type Page, recordOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { editorResult, editorWeek } from '../hours/editorWeek';
import { type AssignedPatientRow, normalizeAssignedPatientRow } from '../services/assignedPatient';
import type { StaffMember } from '../services/staffMember';
import { staffService } from '../services/staffService';
import { normalizeAvailability, type WeeklyAvailability } from '../services/weeklyHours';
import { type WeeklySlot, weeklySlotOf, weekWithSlot } from './slotRules';

/** The first hundred appointments of one doctor, and how many there are. */
export const loadAppointments = (doctorId: string, signal?: AbortSignal): Promise<Page<Appointment>> =>
  appointmentsService.getAllList({ providerId: doctorId, limit: 100 }, signal);

/** Whom a doctor treats here now or has treated lately, each with their stay or visit. */
export const loadPatients = async (doctorId: string, signal?: AbortSignal): Promise<AssignedPatientRow[]> => {
  const { rows } = await readAllPages<Fields>(
    (page, limit) => encountersService.getDoctorFacilityPatients(doctorId, { page, limit }, signal),
    { keys: ['patients'] },
  );
  return rows.map(row => normalizeAssignedPatientRow({ careRole: 'doctor', ...inside(row.patient), ...row }));
};

/** The usual week by which the roster goes. Where no days are kept, it is that of the working days. */
export async function loadAvailability(
  doctorId: string,
  person: StaffMember,
  signal?: AbortSignal,
): Promise<WeeklyAvailability> {
  const { availability } = recordOf(await staffService.getShiftsForStaff(doctorId, signal)) ?? {};
  if (isRecord(availability) && Object.keys(availability).length > 0) return availability;
  return editorResult(editorWeek(person)).availability;
}

export const loadSlots = async (doctorId: string, signal?: AbortSignal): Promise<WeeklySlot[]> =>
  (await doctorsService.listAvailabilitySlots(doctorId, signal))
    .map(weeklySlotOf)
    .filter(({ dayOfWeek }) => dayOfWeek !== undefined);

const IN_UTC = { timeZone: 'UTC', hour: 'numeric', minute: '2-digit', hour12: true } as const;
const DAY_IN_UTC = { weekday: 'short', month: 'short', day: 'numeric', year: 'numeric' } as const;

/** These times are the servers' own, and say so: everywhere else they are those of the clock on the wall. */
export const utcTime = (moment: string): string => {
  const date = parseMoment(moment);
  return date ? `${date.toLocaleString('en-US', IN_UTC)} UTC` : '--';
};
export const utcDateTime = (moment: string): string => {
  const date = parseMoment(moment);
  return date ? `${date.toLocaleString('en-US', { ...DAY_IN_UTC, ...IN_UTC })} UTC` : '--';
};

export interface SlotForm {
  dayOfWeek: string;
  startTime: string;
  endTime: string;
  slotDurationMinutes: number | '';
  maxPatientsPerSlot: number | '';
  department: string;
  clinic: string;
  roomNumber: string;
}

const slotBody = ({ dayOfWeek, ...form }: SlotForm): Fields =>
  Object.fromEntries(
    Object.entries({ ...form, dayOfWeek: Number(dayOfWeek) }).filter(([, value]) => value !== ''),
  );

const PASSED_ON = [400, 404];
const statusIn = (error: unknown) => Number(inside(error).status);

/** Some servers keep the week with the doctor, others with the staff record, and with or without a name around it. */
async function writeWeek(doctorId: string, availability: WeeklyAvailability): Promise<void> {
  const ways = [
    () => doctorsService.updateAvailability(doctorId, { availability }),
    () => doctorsService.updateAvailability(doctorId, availability),
    () => staffService.updateAvailability(doctorId, { availability }),
    () => staffService.updateAvailability(doctorId, availability),
  ];
  for (const write of ways) {
    try {
      await write();
      return;
    } catch (error) {
      if (!PASSED_ON.includes(statusIn(error))) throw error;
    }
  }
  const { firstName, lastName, email, phone } = await staffService.getById(doctorId);
  await staffService.update(doctorId, { firstName, lastName, email, phone, availability });
}

const notSynced = (reason: string) =>
  `Slot saved, but the shift roster didn’t sync: ${reason}. Please check the working hours under Edit.`;

/** Saves a bookable time. Answers what could not be done besides, in a sentence: the time itself is saved by then. */
export async function saveSlot(
  doctorId: string,
  form: SlotForm,
  { former, readWeek }: { former?: WeeklySlot; readWeek?: () => Promise<WeeklyAvailability> },
): Promise<string | undefined> {
  // The week is written whole: what a colleague has changed since the page was opened stays.
  const week = await readWeek?.().catch(() => undefined);
  const body = slotBody(form);
  const { waits } = await watchQueuedWrites(() =>
    former
      ? doctorsService.updateAvailabilitySlot(doctorId, former._id, body)
      : doctorsService.addWeeklySlot(doctorId, body),
  );
  // A whole week that waited here would undo what colleagues change until it is sent.
  if (waits) return notSynced('this device is offline');
  if (week === undefined)
    return 'Slot saved, but the shift roster could not sync because this doctor’s availability failed to load. Please update the working hours under Edit.';
  const { startTime, endTime } = form;
  const slot = { dayOfWeek: Number(form.dayOfWeek), startTime, endTime };
  try {
    await writeWeek(doctorId, normalizeAvailability(weekWithSlot(week, slot, former)));
    return undefined;
  } catch (error) {
    const reason = error instanceof Error && error.message ? error.message : 'unknown error';
    return notSynced(reason);
  }
}
