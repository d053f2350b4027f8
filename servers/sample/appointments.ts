/*
 * Fills an appointment book around today for the harbour facility. The main loop walks from past
 * days into future ones, spreads bookings over doctors and half-hour slots, and lets day and slot
 * decide the status, from which arrival and start times follow. Patients and staff come from the
 * sample's rows, and one dice serves the whole loop. Two telephone bookings are appended at the
 * end; they use the same doctors but neither the dice nor the slot plan.
 */
import { type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import { pickFor } from './fitting';
import { type Patient, whoLived, withinLife } from './patients';
import { soFar } from './soFar';
import { doctorsOf, type StaffMember } from './staff';
import { REASONS } from './words';

/**
 * The index signature lets rows carry further fields such as nurseId, mode and checkedInAt, so the
 * compiler won't notice a misspelt extra field.
 */
export interface Appointment {
  _id: string;
  patientId: string;
  patientName: string;
  veltoId: string;
  providerId: string;
  doctorName: string;
  departmentId: string;
  department: string;
  /**
   * Holds the same full timestamp as startTime, not a bare date.
   */
  scheduledDate: string;
  startTime: string;
  endTime: string;
  durationMinutes: number;
  bookingType: string;
  status: string;
  isWalkIn: boolean;
  facilityId: string;
  [more: string]: unknown;
}

const TYPES = ['consultation', 'follow_up', 'follow_up', 'procedure', 'vaccination', 'screening', 'lab_work'];
/**
 * Half hours counted from 8:00, so slot 15 begins at 15:30 and ends at 16:00.
 */
const SLOTS = 16;

/** How far a booking of that day and hour has come, as on a usual working morning at half past ten. */
function statusAt(day: number, slot: number, chance: number): string {
  if (day > 0) return chance < 0.5 ? 'scheduled' : 'confirmed';
  if (chance < 0.06) return 'cancelled';
  // Cancellations have already taken the chances below 0.06, so a no-show gets those from 0.06 up
  // to 0.12.
  if (day < 0) return chance < 0.12 ? 'no_show' : 'completed';
  if (slot < 4) return 'completed';
  if (slot === 4) return 'in_progress';
  return slot < 7 ? 'checked_in' : chance < 0.6 ? 'scheduled' : 'confirmed';
}

/** Whoever waits has come by now, whenever they were booked. */
function arrivalOf(status: string, startTime: string, n: number): string | undefined {
  if (status !== 'checked_in') return ['in_progress', 'completed'].includes(status) ? startTime : undefined;
  // Between 6 and 75 minutes ago, varied by n: for n = 3, 87 % 70 is 17, which makes 23 minutes.
  // The comparison below works on text, so both times must be ISO strings of the same form.
  const latest = new Date(Date.now() - (6 + ((n * 29) % 70)) * 60_000).toISOString();
  return startTime < latest ? startTime : latest;
}

export function appointments(sample: Sample): Appointment[] {
  const dice = sample.dice('appointments');
  const patients = sample
    .rows<Patient>('ehr/patients')
    .filter(each => !each.isDeceased && each.facilityId === harbour._id);
  const doctors = doctorsOf(sample, harbour._id);
  const nurse = sample.rows<StaffMember>('ehr/staff').find(each => each.role === 'Nurse');
  if (patients.length === 0) return [];
  const [first, last, aDay] = sample.size === 'large' ? [-365, 60, 95] : [-45, 30, 14];
  const rows: Appointment[] = [];
  for (let day = first; day <= last; day++) {
    // A date with a time but no zone is read as local time, and getDay answers in local time too,
    // so the weekday belongs to the date as written.
    const weekday = new Date(`${sample.day(day)}T12:00:00`).getDay();
    // Weekends stay empty except today, so the current day has bookings whenever the sample is
    // opened.
    if ((weekday === 0 || weekday === 6) && day !== 0) continue;
    // The step of 37 visits different places until all are used, provided the number of doctors is
    // no multiple of 37 and doctors times 16 covers the day's bookings: 95 a day need at least six
    // doctors. Adding 40,000 keeps the remainder from going negative on past days.
    for (let n = 0; n < (day === 0 ? Math.max(aDay, 34) : aDay); n++) {
      // Spread over doctors and half hours so that nobody is booked twice at one time.
      const place = (n * 37 + day * 11 + 40_000) % (doctors.length * SLOTS);
      const doctor = doctors[place % doctors.length]!;
      const slot = Math.floor(place / doctors.length);
      const drawn = dice.pick(patients);
      const status = statusAt(day, slot, dice.next());
      const startTime = sample.time(day, 8 + Math.floor(slot / 2), (slot % 2) * 30);
      const patient = day < 0 ? whoLived(patients, drawn, startTime) : drawn;
      const _id = sampleId('appointment', `${day} ${n}`);
      // Future days can have no walk-ins, and for them the dice isn't even asked.
      const isWalkIn = day <= 0 && dice.chance(0.15);
      rows.push({
        _id,
        id: _id,
        patientId: patient._id,
        patientName: patient.fullName,
        veltoId: patient.veltoId,
        providerId: doctor.userId,
        doctorId: doctor.userId,
        doctorName: doctor.name,
        // Some are for a dressing or an injection.
        nurseId: n % 9 === 4 ? nurse?.userId : undefined,
        departmentId: doctor.departmentId,
        department: doctor.department,
        clinic: harbour.name,
        scheduledDate: startTime,
        startTime,
        endTime: sample.time(day, 8 + Math.floor(slot / 2), (slot % 2) * 30 + 30),
        durationMinutes: 30,
        type: isWalkIn ? 'walk_in' : dice.pick(TYPES),
        bookingType: isWalkIn ? 'queue' : 'timed',
        mode: dice.chance(0.06) ? 'teleconsult' : 'in_person',
        status,
        checkedInAt: arrivalOf(status, startTime, n),
        startedAt: ['in_progress', 'completed'].includes(status)
          ? new Date(Date.parse(startTime) + (4 + ((n * 7) % 26)) * 60_000).toISOString()
          : undefined,
        isWalkIn,
        isProvisional: false,
        reasonForVisit: pickFor(dice, patient, REASONS),
        facilityId: harbour._id,
        createdAt: withinLife(patient, sample.time(Math.min(day, 0) - dice.int(1, 12), 10)),
      });
    }
  }
  return [...rows, ...callIns(sample, doctors)];
}

const CALLERS = [
  ['Naomi', 'Wartovo', 'female', '1988-07-19', 15],
  ['Elijah', 'Pundari', 'male', '1961-02-03', 14],
] as const;

/** Booked by telephone this morning, by people who are no patients yet. */
function callIns(sample: Sample, doctors: ReturnType<typeof doctorsOf>): Appointment[] {
  return CALLERS.map(([callerFirstName, callerLastName, callerGender, callerDob, hour], n) => {
    const doctor = doctors[n % doctors.length]!;
    const startTime = sample.time(0, hour);
    const _id = sampleId('appointment', `call ${n}`);
    return {
      _id,
      id: _id,
      patientId: '',
      patientName: `${callerFirstName} ${callerLastName}`,
      veltoId: '',
      callerFirstName,
      callerLastName,
      callerGender,
      callerDob,
      callerPhone: `7123 450${n}`,
      callerPhoneCountryCode: '+675',
      callerVillage: 'Hanuabada',
      providerId: doctor.userId,
      doctorId: doctor.userId,
      doctorName: doctor.name,
      departmentId: doctor.departmentId,
      department: doctor.department,
      clinic: harbour.name,
      scheduledDate: startTime,
      startTime,
      endTime: sample.time(0, hour, 15),
      durationMinutes: 15,
      type: 'consultation',
      bookingType: 'queue',
      mode: 'in_person',
      status: 'scheduled',
      isWalkIn: false,
      isProvisional: true,
      facilityId: harbour._id,
      createdAt: soFar(sample.time(0, 8, 10 + n * 25)),
    };
  });
}
