import { asText, type Fields, filledFields, idOf } from '#core/kit/answers';
import { dateOnly, formatTime, hospitalNow, onHospitalClock, toIsoDay } from '#core/kit/dates';
import { hospitalMoment } from '#core/session/sessionStore';
import type { Problems } from '#ui/dialogs/useDraft';
import type { FoundStaff } from '#ui/inputs/StaffSearch';
import type { NextOfKin } from '../../services/death';
import {
  isDateInFuture,
  isTimeLaterThanNowToday,
  normalizeMannerOfDeath,
  writeCauses,
} from '../../services/deathRules';

export interface DeathForm {
  dateOfDeath: string;
  timeOfDeath: string;
  isTimeUnknown: boolean;
  causeOfDeath: string;
  causeOfDeathIcdCode: string;
  codeSetKey: string;
  /** What the cause was due to, one after the other. */
  causeSequence: string[];
  contributingConditions: string;
  mannerOfDeath: string;
  bodyLocation: string;
  pronouncingDoctor: FoundStaff | null;
  clinicalNotes: string;
  morgueBayId: string;
  /** The number on it, for this device: servers find it by the identifier. */
  morgueBay: string;
  witnessName: string;
  witnessDesignation: string;
  nextOfKin: NextOfKin[];
  address: string;
  nationality: string;
  requestAutopsy: boolean;
  autopsyPriority: string;
  autopsyDoctorId: string;
  autopsyReason: string;
}

export const NOBODY: NextOfKin = { name: '', relation: '', phone: '' };

/** An empty form; of somebody who has died on a ward, time and place are known. */
export function firstDeathForm(known: { diedAt?: string; place?: string } = {}): DeathForm {
  const died = onHospitalClock(known.diedAt ?? '');
  return {
    dateOfDeath: died ? toIsoDay(died) : '',
    timeOfDeath: died ? formatTime(died) : '',
    isTimeUnknown: false,
    causeOfDeath: '',
    causeOfDeathIcdCode: '',
    codeSetKey: '',
    causeSequence: [],
    contributingConditions: '',
    mannerOfDeath: '',
    bodyLocation: known.place ?? '',
    pronouncingDoctor: null,
    clinicalNotes: '',
    morgueBayId: '',
    morgueBay: '',
    witnessName: '',
    witnessDesignation: '',
    nextOfKin: [NOBODY],
    address: '',
    nationality: '',
    requestAutopsy: false,
    autopsyPriority: 'routine',
    autopsyDoctorId: '',
    autopsyReason: '',
  };
}

interface CheckOptions {
  isNurse?: boolean;
  /** Where they lay is the place, unless another one is named. */
  isPlaceKnown?: boolean;
  dateOfBirth?: string;
  /** On the hospital's clock. */
  now?: Date;
}

/** What is missing or cannot be; nurses may leave the manner to the doctor. */
export function checkDeath(
  form: DeathForm,
  { isNurse = false, isPlaceKnown = true, dateOfBirth = '', now = hospitalNow() }: CheckOptions = {},
): Problems<DeathForm> {
  const { dateOfDeath, timeOfDeath, isTimeUnknown } = form;
  const problems: Problems<DeathForm> = {};
  if (!dateOfDeath) problems.dateOfDeath = 'When did they die?';
  else if (isDateInFuture(dateOfDeath, now)) problems.dateOfDeath = 'This day is still to come.';
  else if (dateOfBirth && dateOfDeath < dateOnly(dateOfBirth))
    problems.dateOfDeath = 'This is before they were born.';
  if (!isTimeUnknown && !timeOfDeath) problems.timeOfDeath = 'Enter the time, or say that nobody knows it.';
  else if (!isTimeUnknown && isTimeLaterThanNowToday(dateOfDeath, timeOfDeath, now))
    problems.timeOfDeath = 'This time is still to come.';
  if (!form.causeOfDeath.trim()) problems.causeOfDeath = 'What did they die of?';
  if (!isNurse && !form.mannerOfDeath) problems.mannerOfDeath = 'Choose one; it may be undetermined.';
  if (!isPlaceKnown && !form.bodyLocation.trim()) problems.bodyLocation = 'Where did they die?';
  if (!form.pronouncingDoctor) problems.pronouncingDoctor = 'Who certifies the death?';
  return problems;
}

/** Whoever has no account is known by name. */
export const doctorIdOf = (doctor: FoundStaff | null): string =>
  asText(doctor?.userId) || idOf(doctor?.userId) || idOf(doctor) || asText(doctor?.name);

export const momentOfDeath = ({ dateOfDeath, timeOfDeath, isTimeUnknown }: DeathForm): string =>
  hospitalMoment(dateOfDeath, isTimeUnknown ? '00:00' : timeOfDeath);

export const isNamed = ({ name, phone }: NextOfKin) => Boolean(name.trim() || phone.trim());

/** The record of the death as the server gets it; `ward` is where the patient lay, where nobody has named a place. */
export function deathRecordOf(form: DeathForm, deceasedId: string, ward = ''): Fields {
  const nextOfKin = form.nextOfKin.filter(isNamed);
  return {
    deceasedId,
    dateOfDeath: momentOfDeath(form),
    placeOfDeath: form.bodyLocation.trim() || ward || 'Facility',
    causeOfDeath: writeCauses({
      chain: [form.causeOfDeath, ...form.causeSequence],
      contributing: form.contributingConditions,
    }),
    certifiedBy: doctorIdOf(form.pronouncingDoctor),
    ...filledFields({
      mannerOfDeath: normalizeMannerOfDeath(form.mannerOfDeath),
      causeOfDeathIcdCode: form.causeOfDeathIcdCode,
      codeSetKey: form.codeSetKey,
      clinicalNotes: form.clinicalNotes.trim(),
      morgueBayId: form.morgueBayId,
      witnessName: form.witnessName.trim(),
      witnessDesignation: form.witnessDesignation.trim(),
      nextOfKin: nextOfKin.length > 0 ? nextOfKin : undefined,
    }),
  };
}

/** What the registration knows better than the patient's record. */
export function patientChangesOf({ nextOfKin, address, nationality }: DeathForm): Fields {
  const { name = '', relation = '', phone = '' } = nextOfKin[0] ?? {};
  return filledFields({
    address: address.trim(),
    nationality: nationality.trim(),
    emergencyContactName: name.trim(),
    emergencyContactRelationship: relation,
    emergencyContactPhone: phone.trim(),
  });
}
