/*
 * Turns the doctor's record into display text and prepares the lists around it. Profile fields
 * pass through one rule that writes "--" for what is missing, and both the page and the exported
 * text rely on that mark. The loaders wrap the services: today's appointments are unwrapped to
 * their rows, and slots are cut to today and later, then sorted by date and start time.
 */
import { type Appointment, appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { asNumber, asText, type Fields } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import {
  type AvailabilitySlot,
  type DoctorPerformance,
  type DoctorProfile,
  doctorsService,
} from '../services/doctorsService';

/**
 * Both the text shown for a gap and the mark that isUsable looks for, so the two must stay the
 * same value.
 */
const MISSING = '--';
/**
 * Trims first, so a value of blanks alone also reads "--".
 */
const shown = (value: unknown) => asText(value).trim() || MISSING;
export const isUsable = (value: string): boolean => value !== '' && value !== MISSING;

/** "2019-03-04" reads 04/03/2019. */
const britishDay = (value: unknown) => {
  // Keeps the first ten characters, which cuts the time off a full timestamp before the parts are
  // reversed.
  const day = asText(value).slice(0, 10);
  return day ? day.split('-').reverse().join('/') : MISSING;
};

export interface ProfileView {
  fullName: string;
  profilePicture: string;
  specialization: string;
  experience: string;
  hospital: string;
  room: string;
  /**
   * Kept as it came, without "--": it prefills the slot form, where "--" would pass as a filled-in
   * department.
   */
  department: string;
  isAvailable: boolean;
  bio: string;
  doctorId: string;
  phone: string;
  email: string;
  address: string;
  firstJoined: string;
  emergencyContact: string;
}

/** The doctor's record as the page shows it; what is missing reads "--". */
export function profileOf(doctor: DoctorProfile): ProfileView {
  // Zero years counts as missing and reads "--", while 7 gives "7+ years experience".
  const years = doctor.yearsOfExperience;
  return {
    fullName: shown(doctor.name),
    profilePicture: shown(doctor.profilePicture),
    specialization: shown(doctor.specializationDisplay || doctor.specialization),
    experience: years ? `${years}+ years experience` : MISSING,
    hospital: shown(doctor.hospitalName),
    room: shown(doctor.room),
    department: doctor.department,
    isAvailable: doctor.isAvailable,
    bio: shown(doctor.bio),
    doctorId: shown(doctor.employeeId),
    phone: shown(doctor.phone),
    email: shown(doctor.email),
    address: shown(doctor.address),
    firstJoined: britishDay(doctor.hireDate),
    emergencyContact: shown(doctor.emergencyContactNumber),
  };
}

/**
 * Zero is kept as "0%"; only a value that is no number gives "--%".
 */
const percent = (value: unknown) => `${asNumber(value) ?? MISSING}%`;

/** The profile as a text that can be sent or printed. */
export const profileText = (profile: ProfileView, performance: DoctorPerformance = {}): string =>
  [
    `Doctor Profile — ${profile.fullName}`,
    `Specialty: ${profile.specialization}`,
    `Doctor ID: ${profile.doctorId}`,
    `Email: ${profile.email}`,
    `Phone: ${profile.phone}`,
    `Room: ${profile.room}`,
    `Address: ${profile.address}`,
    `First Joined: ${profile.firstJoined}`,
    `Emergency Contact: ${profile.emergencyContact}`,
    '',
    '--- Performance (Last 30 days) ---',
    `Consultation Quality: ${percent(performance.consultationQuality)}`,
    `Treatment Adherence: ${percent(performance.treatmentAdherence)}`,
    `Follow-up Compliance: ${percent(performance.followUpCompliance)}`,
  ].join('\n');

export const profileFileName = ({ doctorId }: ProfileView): string =>
  `doctor-profile-${isUsable(doctorId) ? doctorId : 'export'}.txt`;

export const loadProfile = async (doctorId: string, signal?: AbortSignal): Promise<ProfileView> =>
  profileOf(await doctorsService.getById(doctorId, signal));

export const loadTodaysAppointments = async (signal?: AbortSignal): Promise<Appointment[]> =>
  (await appointmentsService.getDoctorList({ dateFilter: 'today' }, signal)).rows;

/** The times of today and later that the doctor has opened for booking, besides the usual week. */
export const loadOwnSlots = async (doctorId: string, signal?: AbortSignal): Promise<AvailabilitySlot[]> =>
  (await doctorsService.listAvailabilitySlots(doctorId, signal))
    .filter(({ date }) => asText(date).slice(0, 10) >= today())
    .sort((a, b) => `${a.date} ${a.startTime}`.localeCompare(`${b.date} ${b.startTime}`));

/** Figures with names that people can read: "activePatients" is "Active patients". */
export const figuresOf = (stats: Fields): [label: string, value: string][] =>
  Object.entries(stats).flatMap(([name, value]) => {
    const number = asNumber(value);
    // Returning an empty list drops the entry, so texts and nested records among the figures never
    // reach the card.
    if (number === undefined) return [];
    // A space goes before each capital, then all is lowered: "activePatients" becomes "active
    // patients", and the first letter is raised afterwards.
    const words = name.replace(/([A-Z])/g, ' $1').toLowerCase();
    return [[capital(words), number.toLocaleString('en')]];
  });
