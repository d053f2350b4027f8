/*
 * Fills the working days of the hospital's doctors: meetings, today's clinic bookings, and a visit
 * for whoever has come to one. withClinics hands some of the desk's bookings to the first doctor,
 * adds the full clinics in a large sample, and only then moves times that would lie ahead.
 * withClinicVisits reads the appointments back from the sample's rows, so these must be there
 * before it runs, as must the patients that both clinics draw on. The status of a booking is what
 * links the steps: it decides which times are set, whose times move and who gets a visit.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Appointment } from './appointments';
import type { Encounter } from './encounters';
import { harbour } from './facilities';
import { pickFor } from './fitting';
import type { Patient } from './patients';
import { earlierToday, soFar } from './soFar';
import { doctorsOf } from './staff';
import { REASONS } from './words';

/**
 * The last number is the length, which doctorEvents gives as minutes past the hour: 12 and 60 run
 * from 12:00 to 13:00.
 */
const MEETINGS: [title: string, type: string, place: string, hour: number, minutes: number][] = [
  ['Ward round', 'ward_round', 'Medical Ward', 8, 45],
  ['Tumour board', 'mdt_meeting', 'Meeting room 2', 12, 60],
  ['Handover to the late shift', 'team_meeting', 'Doctors’ room', 15, 30],
];

/** What doctors have besides patients, on working days around today. */
export function doctorEvents(sample: Sample): object[] {
  return doctorsOf(sample, harbour._id)
    .slice(0, 6)
    .flatMap(doctor =>
      Array.from({ length: 21 }, (_, index) => index - 7).flatMap(day => {
        // Noon without a zone is read as local time, as getDay is, so the weekday is that of the
        // date itself. The days run from 7 before today to 13 after it.
        const weekday = new Date(`${sample.day(day)}T12:00:00`).getDay();
        if (weekday === 0 || weekday === 6) return [];
        // The tumour board meets on Wednesdays only, the others on each working day.
        return MEETINGS.filter(([, type]) => type !== 'mdt_meeting' || weekday === 3).map(
          ([title, type, locationName, hour, minutes]) => {
            // Type is part of the id, so two meetings of one type on the same day would get the
            // same id.
            const _id = sampleId('doctor event', `${doctor._id} ${day} ${type}`);
            return {
              _id,
              id: _id,
              title,
              type,
              locationName,
              doctorId: doctor.userId,
              status: day < 0 ? 'completed' : 'scheduled',
              startTime: sample.time(day, hour),
              endTime: sample.time(day, hour, minutes),
              facilityId: harbour._id,
              createdAt: sample.time(Math.min(day, 0) - 7, 9),
            };
          },
        );
      }),
    );
}

/**
 * Forty slots of 12 minutes are 480 minutes, so a full clinic runs from 8:00 to 16:00.
 */
const MINUTES = 12;

/** How far each of the day's bookings is, as in the middle of a clinic. */
function statusAt(slot: number, count: number): string {
  // The point reached is a fixed share of the bookings, not the clock. Of 40, slots 0 to 15 are
  // over (5 and 14 as no-shows), 16 is with the doctor, 17 to 19 wait, and from 20 on they are
  // still to come.
  const now = Math.floor(count * 0.4);
  if (slot < now) return slot % 9 === 5 ? 'no_show' : 'completed';
  if (slot === now) return 'in_progress';
  return slot < now + 4 ? 'checked_in' : slot % 3 ? 'scheduled' : 'confirmed';
}

/** The first ones of the hospital's patients are in it already. */
const othersOf = (sample: Sample) =>
  sample
    .rows<Patient>('ehr/patients')
    .filter(each => !each.isDeceased && each.facilityId === harbour._id)
    .slice(280);

/** A full clinic of 40 for each of six doctors of the large hospital, beside the bookings of the desk. */
function fullClinics(sample: Sample): Appointment[] {
  const patients = othersOf(sample);
  // Without patients the remainder below would be NaN and the lookup would find nobody.
  if (sample.size !== 'large' || patients.length === 0) return [];
  const dice = sample.dice('clinics');
  const count = 40;
  return doctorsOf(sample, harbour._id)
    .slice(0, 6)
    .flatMap((doctor, at) =>
      Array.from({ length: count }, (_, slot) => {
        // Doctors take 40 patients each in turn: the second starts at patient 40. With fewer than
        // 240 the list starts over and people come up again.
        const patient = patients[(at * count + slot) % patients.length]!;
        const _id = sampleId('clinic appointment', `${doctor._id} ${slot}`);
        const startTime = sample.time(0, 8, slot * MINUTES);
        const status = statusAt(slot, count);
        const isWalkIn = slot % 5 === 4;
        return {
          _id,
          id: _id,
          patientId: patient._id,
          patientName: patient.fullName,
          veltoId: patient.veltoId,
          clinic: harbour.name,
          providerId: doctor.userId,
          doctorId: doctor.userId,
          doctorName: doctor.name,
          departmentId: doctor.departmentId,
          department: doctor.department,
          scheduledDate: startTime,
          startTime,
          endTime: sample.time(0, 8, (slot + 1) * MINUTES),
          durationMinutes: MINUTES,
          bookingType: 'queue',
          mode: 'in_person',
          isWalkIn,
          status,
          type: isWalkIn ? 'walk_in' : 'consultation',
          checkedInAt: ['scheduled', 'confirmed'].includes(status) ? undefined : startTime,
          startedAt: ['in_progress', 'completed'].includes(status) ? startTime : undefined,
          isProvisional: false,
          reasonForVisit: pickFor(dice, patient, REASONS),
          facilityId: harbour._id,
          createdAt: sample.time(-3, 10),
        };
      }),
    );
}

/**
 * Statuses whose start, at least, must be in the past.
 */
const OVER = ['in_progress', 'completed', 'no_show'];

/** Before the clinic has begun, those who were in it today came at night: nobody is seen at an hour that lies ahead. */
function asItHappened(row: Appointment): Appointment {
  const { startTime, endTime, scheduledDate, checkedInAt, startedAt } = row;
  // Whoever is with the doctor needs only to have begun; for the others the end must have passed
  // too. A missing time parses to NaN, which fails the comparison below, so such a row is moved.
  const last = row.status === 'in_progress' ? startedAt : endTime;
  if (!OVER.includes(row.status) || Date.parse(String(last)) <= Date.now()) return row;
  const times = { startTime, endTime, scheduledDate, checkedInAt, startedAt };
  // Unset times are left out, or String would turn them into the word "undefined".
  const told = Object.entries(times).filter(([, time]) => time);
  return { ...row, ...Object.fromEntries(told.map(([name, time]) => [name, earlierToday(String(time))])) };
}

/** Gives the first doctor one of today's bookings each half hour, so that their day is a day. */
export function withClinics(sample: Sample, booked: readonly Appointment[]): Appointment[] {
  const [doctor] = doctorsOf(sample, harbour._id);
  // Moments are compared as text, which puts them in order as long as both sides have the same ISO
  // form.
  const [from, to] = [sample.time(0), sample.time(1)];
  // Start times the first doctor already has. A booking is handed over only while its start is
  // free, and then takes it.
  const taken = new Set(
    booked.filter(row => row.providerId === doctor?.userId).map(({ startTime }) => startTime),
  );
  // An iterator, so that each waiting booking gets the next person. Once it runs out, who is
  // undefined, its spread adds nothing, and the row keeps its own patient.
  const outpatients = othersOf(sample).values();
  const rows = booked.map(row => {
    const isToday = row.startTime >= from && row.startTime < to;
    if (!doctor || !isToday || row.isProvisional || taken.has(row.startTime)) return row;
    taken.add(row.startTime);
    const { userId, name, departmentId, department } = doctor;
    // Whoever waits at the clinic is in the hospital for nothing else.
    const here = ['checked_in', 'in_progress'].includes(row.status) ? outpatients.next().value : undefined;
    const who = here && { patientId: here._id, patientName: here.fullName, veltoId: here.veltoId };
    return {
      ...row,
      ...who,
      providerId: userId,
      doctorId: userId,
      doctorName: name,
      departmentId,
      department,
    };
  });
  // Times move last: the checks above for today and for a free start need the hours as booked.
  return [...rows, ...fullClinics(sample)].map(asItHappened);
}

/** Whoever has come to their appointment and is in the hospital for nothing else has a visit. */
export function withClinicVisits(sample: Sample, stays: readonly Encounter[]): Encounter[] {
  // Grows with each visit made, so a patient with two such appointments gets one visit.
  const present = new Set(stays.filter(stay => stay.status === 'active').map(stay => stay.patientId));
  const came = sample
    .rows<Appointment>('ehr/appointments')
    .filter(({ status }) => status === 'checked_in' || status === 'in_progress');
  const [doctor] = doctorsOf(sample, harbour._id);
  const visits = came.flatMap((appointment): Encounter[] => {
    const { patientId, providerId: doctorId, doctorName, departmentId, department } = appointment;
    // In smaller samples only the first doctor's patients get a visit.
    if (present.has(patientId) || (sample.size !== 'large' && doctorId !== doctor?.userId)) return [];
    present.add(patientId);
    const _id = sampleId('clinic visit', appointment._id);
    // A checked-in booking may start later than now, but the visit is already active.
    const startedAt = soFar(appointment.startTime);
    return [
      {
        _id,
        id: _id,
        patientId,
        doctorId,
        doctorName,
        departmentId,
        department,
        type: 'OPD',
        encounterType: 'OPD',
        status: 'active',
        startedAt,
        createdAt: startedAt,
        diagnosis: '',
        icdCode: '',
        reasonForVisit: String(appointment.reasonForVisit),
        facilityId: harbour._id,
      },
    ];
  });
  return [...stays, ...visits];
}
