import { COUNTRY_CALLING_CODES, formatPhoneForDisplay } from '#core/display/phones';
import type { Fields } from '#core/kit/answers';
import { hasLicence, isNurseRole, SHIFT_TIMING_PRESETS } from '../vocabulary';
import { normalizeAvailability, type WeeklyAvailability } from './weeklyHours';

/** What a form about a member of staff holds; the answers of one role stay where another one is tried. */
export interface StaffFormValues {
  firstName: string;
  lastName: string;
  email: string;
  phone: string;
  username: string;
  role: string;
  department: string;
  designation: string;
  gender: string;
  dateOfBirth: string;
  address: string;
  emergencyContactNumber: string;
  room: string;
  platform: string;
  /** The name of usual hours; the times themselves go before it. */
  timing: string;
  startTime: string;
  endTime: string;
  workingDays: string[];
  availability?: WeeklyAvailability;
  skills: string[];
  licenseNumber: string;
  licenseExpiryDate: string;
  specialization: string;
  nursingLevel: string;
  consultationFee: number | '';
  laboratoryName: string;
}

const CALLING_CODES = Object.values(COUNTRY_CALLING_CODES).map(code => code.slice(1));

/** With its country's code a number has ten digits or more, and begins with one that there is. */
function hasCountry(phone: string): boolean {
  const digits = phone.replace(/\D/g, '');
  return !phone.startsWith('0') && digits.length > 9 && CALLING_CODES.some(code => digits.startsWith(code));
}

/** Servers take telephone numbers in their international form. A local number with a mere "+" would reach somebody abroad. */
function international(typed: string): string {
  const phone = typed.trim();
  const whole = hasCountry(phone) ? phone : formatPhoneForDisplay(phone, { fallback: '' });
  return whole === '' || whole.startsWith('+') ? whole : `+${whole}`;
}

const DESIGNATED = ['Support Staff', 'Department Admin'];

const hoursOf = ({ startTime, endTime, timing }: Partial<StaffFormValues>) =>
  startTime && endTime ? { startTime, endTime } : (SHIFT_TIMING_PRESETS[timing ?? ''] ?? {});

const given = (fields: Fields): Fields =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) =>
      Array.isArray(value) ? value.length > 0 : value !== '' && value !== undefined,
    ),
  );

/** What is sent of a member of staff who exists. Whoever is an administrator neither gets nor loses that here. */
export function buildStaffPayload(form: Partial<StaffFormValues>): Fields {
  const { role = '', firstName = '', lastName = '', phone = '', consultationFee } = form;
  const { department, gender, address, dateOfBirth, platform, room, emergencyContactNumber = '' } = form;
  const { licenseNumber, licenseExpiryDate, specialization, nursingLevel, designation } = form;
  const fee = consultationFee === '' || consultationFee === undefined ? null : Number(consultationFee);
  return {
    ...hoursOf(form),
    firstName: firstName.trim(),
    lastName: lastName.trim(),
    email: form.email,
    phone: international(phone),
    ...given({ workingDays: form.workingDays, skills: form.skills }),
    ...(form.availability && { availability: normalizeAvailability(form.availability) }),
    ...(role !== 'Admin' && given({ role })),
    ...given({ department, gender, address, dateOfBirth, platform, room }),
    ...given({ emergencyContactNumber: international(emergencyContactNumber) }),
    ...(hasLicence(role) && given({ licenseNumber, licenseExpiryDate })),
    ...(role === 'Doctor' && {
      ...given({ specialization }),
      consultationFee: Number.isNaN(fee) ? null : fee,
    }),
    ...(isNurseRole(role) && given({ nursingLevel })),
    ...(DESIGNATED.includes(role) && given({ designation })),
  };
}

const USUAL_HOURS = { startTime: '08:00', endTime: '14:00' };

/** What is sent of somebody new, who gets an account with it. */
export function newStaffBody(form: StaffFormValues, password: string): Fields {
  const { consultationFee, ...rest } = buildStaffPayload(form);
  return {
    ...USUAL_HOURS,
    ...rest,
    role: form.role,
    password,
    platform: form.platform || 'web',
    ...given({ username: form.username.trim() }),
    // What nobody has set is left to the billing office.
    ...(typeof consultationFee === 'number' && { consultationFee }),
    ...(form.role === 'Lab Admin' && given({ laboratoryName: form.laboratoryName.trim() })),
  };
}

/**
 * Of a change only what differs from what the form began with: the server keeps what this form never showed, such as
 * hours that have no name here or a fee that the billing office has set.
 */
export function changedStaffBody(form: StaffFormValues, before: StaffFormValues): Fields {
  const former = buildStaffPayload(before);
  const isUntrained = before.skills.length > 0 && form.skills.length === 0;
  const next = Object.entries({ ...buildStaffPayload(form), ...(isUntrained && { skills: [] }) });
  return Object.fromEntries(
    next.filter(([name, value]) => JSON.stringify(value) !== JSON.stringify(former[name])),
  );
}
