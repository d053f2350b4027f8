import { asText } from '#core/kit/answers';
import { parseDay } from '#core/kit/dates';
import { choicesOf, inCapitals } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';

export * from './vocabularyOfRosters';

const choices = <const Words extends readonly string[]>(words: Words) =>
  words.map(word => ({ value: word as Words[number], label: word as string }));

/** Roles are stored and sent exactly as they are written here. */
export const NURSE_ROLES: readonly string[] = ['Nurse', 'Head Nurse'];
export const LAB_STAFF_ROLES: readonly string[] = [
  'Lab Admin',
  'Lab Scientist',
  'Pathologist',
  'Lab Technician',
  'Phlebotomist',
  'Lab Receptionist',
];
/** Who has neither licence, specialisation nor nursing level. */
export const NON_CLINICAL_ROLES: readonly string[] = [
  'Support Staff',
  'Admin',
  'Receptionist',
  'Department Admin',
  'Catering Supervisor',
  'Catering Staff',
  'Maintenance Supervisor',
  'Maintenance Technician',
  ...LAB_STAFF_ROLES,
];

export const isNurseRole = (role: unknown): boolean => NURSE_ROLES.includes(asText(role));
/** A "Charge Nurse" has a ward and beds too. */
export const hasBeds = (role: unknown): boolean => /nurse/i.test(asText(role));
export const hasLicence = (role: string): boolean => role !== '' && !NON_CLINICAL_ROLES.includes(role);

export const STAFF_ROLE_OPTIONS = choices([
  'Nurse',
  'Doctor',
  'Pharmacist',
  'Radiologist',
  'Lab Technician',
  'Receptionist',
  'Support Staff',
]);
/** For whom a unit can ask in its staffing requirements. */
export const STAFFING_ROLE_OPTIONS = [...STAFF_ROLE_OPTIONS, ...choices(['Billing Officer'])];
/** Every role that somebody can be given. */
export const ALL_STAFF_ROLES: readonly string[] = [
  'Doctor',
  'Nurse',
  'Head Nurse',
  'Pharmacist',
  'Radiologist',
  'Receptionist',
  'Support Staff',
  'Billing Officer',
  'Admin',
  'Department Admin',
  'Catering Supervisor',
  'Catering Staff',
  'Maintenance Supervisor',
  'Maintenance Technician',
  ...LAB_STAFF_ROLES,
];

/** Where somebody is now. */
export const STAFF_PRESENCE = vocabulary({
  on_shift: ['On Shift', 'good'],
  on_break: ['Break', 'warning'],
  on_leave: ['On leave', 'neutral'],
  off_shift: ['Off duty', 'neutral'],
  not_clocked_out: ['Not Clocked Out', 'warning'],
});

/** What somebody works on a day, as one letter. */
export const SHIFT_CODES = {
  morning: { letter: 'M', label: 'Morning', color: 'blue' },
  afternoon: { letter: 'A', label: 'Afternoon', color: 'yellow' },
  evening: { letter: 'E', label: 'Evening', color: 'orange' },
  night: { letter: 'N', label: 'Night', color: 'violet' },
  '24h': { letter: 'F', label: '24 Hours (Full Day)', color: 'teal' },
  split: { letter: 'S', label: 'Split Shift (multiple blocks)', color: 'cyan' },
  leave: { letter: 'L', label: 'On Leave', color: 'red' },
  off: { letter: '-', label: 'Off', color: 'gray' },
} as const;
export type ShiftCode = keyof typeof SHIFT_CODES;

/** One that nobody knows counts as off. */
export const shiftCode = (code: string): (typeof SHIFT_CODES)[ShiftCode] =>
  Object.hasOwn(SHIFT_CODES, code) ? SHIFT_CODES[code as ShiftCode] : SHIFT_CODES.off;

/** Working hours by the name under which staff records keep them. */
export const SHIFT_TIMING_PRESETS: Readonly<Record<string, { startTime: string; endTime: string }>> = {
  'Morning (8AM - 2PM)': { startTime: '08:00', endTime: '14:00' },
  'Afternoon (2PM - 8PM)': { startTime: '14:00', endTime: '20:00' },
  'Night (8PM - 8AM)': { startTime: '20:00', endTime: '08:00' },
  '24 Hours': { startTime: '00:00', endTime: '23:59' },
};

const two = (time: string) => Number.parseInt(time.slice(0, 2), 10) || 0;

/** Which of the three shifts of a day one of the roster's shift times belongs to. */
export function shiftKeyForDefinition(definition: {
  isNight?: boolean;
  startTime?: string;
}): 'morning' | 'afternoon' | 'night' {
  const hour = two(asText(definition.startTime));
  if (definition.isNight || hour < 6 || hour >= 22) return 'night';
  return hour < 14 ? 'morning' : 'afternoon';
}

/** Which staffing requirements hold on a day. Nothing here knows public holidays. */
export function dayTypesForDate(day: string): ('any' | 'weekday' | 'weekend')[] {
  const weekday = parseDay(day)?.getDay();
  return ['any', weekday === 0 || weekday === 6 ? 'weekend' : 'weekday'];
}

/** "emergency_medicine" reads "Emergency Medicine". */
export const titleCaseCode = (value: unknown): string => inCapitals(asText(value).toLowerCase());

/** What a doctor can be a specialist in. */
export const STAFF_SPECIALIZATIONS = choicesOf({
  anesthesiology: 'Anesthesiology',
  cardiology: 'Cardiology',
  cardiothoracic_surgery: 'Cardiothoracic Surgery',
  cardiovascular_surgery: 'Cardiovascular Surgery',
  dermatology: 'Dermatology',
  emergency_medicine: 'Emergency Medicine',
  endocrinology: 'Endocrinology',
  ent: 'ENT (Otolaryngology)',
  family_medicine: 'Family Medicine',
  gastroenterology: 'Gastroenterology',
  general_practice: 'General Practice',
  geriatrics: 'Geriatrics',
  gynecology: 'Gynecology',
  hematology: 'Hematology',
  infectious_disease: 'Infectious Disease',
  internal_medicine: 'Internal Medicine',
  neonatology: 'Neonatology',
  nephrology: 'Nephrology',
  neurology: 'Neurology',
  neurosurgery: 'Neurosurgery',
  obstetrics_gynecology: 'Obstetrics & Gynecology',
  oncology: 'Oncology',
  ophthalmic_surgery: 'Ophthalmic Surgery',
  ophthalmology: 'Ophthalmology',
  orthopedic_surgery: 'Orthopedic Surgery',
  orthopedics: 'Orthopedics',
  pathology: 'Pathology',
  pediatric_surgery: 'Pediatric Surgery',
  pediatrics: 'Pediatrics',
  plastic_surgery: 'Plastic Surgery',
  psychiatry: 'Psychiatry',
  pulmonology: 'Pulmonology',
  radiology: 'Radiology',
  rheumatology: 'Rheumatology',
  sports_medicine: 'Sports Medicine',
  surgery: 'Surgery',
  urologic_surgery: 'Urologic Surgery',
  urology: 'Urology',
  vascular_surgery: 'Vascular Surgery',
});

/** In words, also where the record holds words already. */
export const specializationLabel = (value: string): string =>
  STAFF_SPECIALIZATIONS.find(each => each.value === value)?.label ??
  (/[ A-Z]/.test(value) ? value : titleCaseCode(value));

/** How far a nurse has come in her profession. */
export const NURSING_LEVELS = vocabulary({
  student: ['Student nurse'],
  enrolled: ['Enrolled nurse'],
  graduate: ['Graduate nurse'],
  registered: ['Registered nurse'],
  senior: ['Senior registered nurse'],
  specialist: ['Clinical nurse specialist'],
});

/** What a nurse has been trained in, and whether it has to be renewed. */
export const NURSE_COMPETENCIES = [
  { value: 'icu_certified', label: 'ICU Certified', requiresRenewal: false },
  { value: 'critical_care', label: 'Critical Care', requiresRenewal: false },
  { value: 'ot_scrub_trained', label: 'OT / Scrub Trained', requiresRenewal: false },
  { value: 'anesthesia_assist', label: 'Anesthesia Assist', requiresRenewal: false },
  { value: 'acls', label: 'ACLS', requiresRenewal: true },
  { value: 'bls', label: 'BLS', requiresRenewal: true },
  { value: 'pals', label: 'PALS', requiresRenewal: true },
  { value: 'trauma_certified', label: 'Trauma Certified', requiresRenewal: false },
  { value: 'neonatal_care', label: 'Neonatal Care', requiresRenewal: false },
  { value: 'wound_care', label: 'Wound Care', requiresRenewal: false },
];

export const EMPLOYMENT_TYPES = vocabulary({
  full_time: ['Full time'],
  part_time: ['Part time'],
  casual: ['Casual'],
  agency: ['Agency'],
  student: ['Student'],
});

/** What became of a department's request for somebody, or to be rid of them. */
export const STAFF_REQUEST_STATUS = vocabulary({
  pending: ['Pending'],
  approved: ['Approved'],
  rejected: ['Rejected'],
  completed: ['Done', 'neutral'],
});
