import { birthDayText, gestationOn, type PregnancyNow } from '#core/clinical/pregnancy';
import { counted } from '#core/display/counts';
import { isUuid } from '#core/http/readPaths';
import { serverNow } from '#core/http/serverTime';
import { asText, type Fields, idOf } from '#core/kit/answers';
import {
  ageOf,
  type DateValue,
  dateOnly,
  formatDateTime,
  formatDay,
  formatTime,
  hospitalDay,
  onHospitalClock,
  parseDay,
  toIsoDay,
} from '#core/kit/dates';
import type { Problems } from '#ui/dialogs/useDraft';
import type { FoundPatient } from '#ui/inputs/PatientSearch';
import type { FoundStaff } from '#ui/inputs/StaffSearch';
import { patientName } from '#ui/people/patientFacts';
import type { Birth } from '../../services/birth';
import {
  checkAttendingClinician,
  combineDateTime,
  gramsOrNull,
  isBackDated,
  isInFuture,
  normalizeGender,
} from '../../services/birthRules';
import {
  type BirthVaccines,
  buildBirthVaccinations,
  checkBirthDoseLots,
} from '../../services/birthVaccinations';
import type { BirthByOperation, BirthDesk } from '../birthDesks';

/** What the forms of the three desks differ in. */
interface FormRules {
  needsClinician: boolean;
  needsPlace: boolean;
  /** A supervisor approves what is registered late; else whoever registers answers for it. */
  needsApprover: boolean;
  asksComplications: boolean;
  /** The part of the system that the audit trail names, for new registrations and for changed ones. */
  logsNew: string;
  logsChanged: string;
}

export const BIRTH_FORM_RULES: Readonly<Record<BirthDesk, FormRules>> = {
  doctor: {
    needsClinician: true,
    needsPlace: false,
    needsApprover: false,
    asksComplications: true,
    logsNew: 'doctor',
    logsChanged: 'doctor',
  },
  frontdesk: {
    needsClinician: false,
    needsPlace: true,
    needsApprover: false,
    asksComplications: true,
    logsNew: 'admin',
    logsChanged: 'admin',
  },
  nurse: {
    needsClinician: true,
    needsPlace: true,
    needsApprover: true,
    asksComplications: false,
    logsNew: '',
    logsChanged: 'nursing',
  },
};

/** Below this age nobody gives birth: a newborn that is called after her mother is no mother of that name. */
const YOUNGEST = 10;

export const mayBeMother = ({ gender, dateOfBirth }: Fields): boolean =>
  !/^m(ale)?$/i.test(asText(gender)) && (ageOf(dateOfBirth as DateValue) ?? YOUNGEST) >= YOUNGEST;

/** Why a baby can't be registered to somebody whom a card or a search has named. */
export const whyNoMother = (patient: FoundPatient): string | undefined =>
  mayBeMother(patient as Fields)
    ? undefined
    : `${patientName(patient)} is a man or a child by their record: choose who gave birth.`;

export interface BirthForm {
  /** In a change: who bore the baby, where it was registered to somebody else. */
  mother: FoundPatient | null;
  // What all babies of a delivery have in common.
  babies: number | null;
  placeOfBirth: string;
  clinician: FoundStaff | null;
  nurse: FoundStaff | null;
  fatherName: string;
  birthDate: string;
  backDateReason: string;
  backDateReasonNote: string;
  approver: FoundStaff | null;
  // What was found of this one.
  outcome: string;
  sex: string;
  birthTime: string;
  deliveryMode: string;
  gestationalAgeWeeks: number | '';
  birthWeightGrams: number | '';
  apgar1: number | '';
  apgar5: number | '';
  firstName: string;
  lastName: string;
  bloodGroup: string;
  complications: string;
  admitToNicu: boolean;
  nicuAdmissionReason: string;
  nicuBedId: string;
  birthVaccines: BirthVaccines;
  stillbirthType: string;
  probableCause: string;
}

/** An empty form: nothing that nobody has said is stored as a finding. */
export const createBirthFormDefaults = (): BirthForm => ({
  mother: null,
  babies: null,
  placeOfBirth: '',
  clinician: null,
  nurse: null,
  fatherName: '',
  birthDate: '',
  backDateReason: 'documentation_delay',
  backDateReasonNote: '',
  approver: null,
  outcome: '',
  sex: '',
  birthTime: '',
  deliveryMode: '',
  gestationalAgeWeeks: '' as const,
  birthWeightGrams: '' as const,
  apgar1: '' as const,
  apgar5: '' as const,
  firstName: '',
  lastName: '',
  bloodGroup: '',
  complications: '',
  admitToNicu: false,
  nicuAdmissionReason: '',
  nicuBedId: '',
  birthVaccines: {},
  stillbirthType: '',
  probableCause: '',
});

/** For the next baby of the same delivery. */
export function nextBaby(form: BirthForm): BirthForm {
  const { babies, placeOfBirth, clinician, nurse, fatherName, birthDate, gestationalAgeWeeks } = form;
  const { backDateReason, backDateReasonNote, approver } = form;
  return {
    ...createBirthFormDefaults(),
    babies,
    placeOfBirth,
    clinician,
    nurse,
    fatherName,
    birthDate,
    gestationalAgeWeeks,
    backDateReason,
    backDateReasonNote,
    approver,
  };
}

const staffOf = (userId: string, name: string): FoundStaff | null =>
  userId || name ? { userId, name: name || 'Not named' } : null;

/** The form of a registration that is changed; what it does not say stays open. */
export function formOfBirth(birth: Birth): BirthForm {
  const moment = onHospitalClock(birth.bornAt ? new Date(birth.bornAt) : '');
  return {
    ...createBirthFormDefaults(),
    babies: birth.isMultiple ? Math.max(2, birth.setSize ?? 2) : 1,
    placeOfBirth: birth.placeOfBirth,
    clinician: staffOf(birth.clinicianId, birth.clinicianName),
    nurse: staffOf(birth.nurseId, birth.nurseName),
    fatherName: birth.fatherName,
    birthDate: moment ? toIsoDay(moment) : '',
    birthTime: moment ? formatTime(moment) : '',
    outcome: birth.isStillbirth ? 'stillbirth' : 'live_birth',
    sex: birth.gender && normalizeGender(birth.gender),
    deliveryMode: birth.deliveryMode,
    gestationalAgeWeeks: birth.gestationalAgeWeeks ?? '',
    birthWeightGrams: birth.weightGrams ?? '',
    apgar1: birth.apgar1 ?? '',
    apgar5: birth.apgar5 ?? '',
    firstName: birth.firstName,
    lastName: birth.lastName,
    bloodGroup: birth.bloodGroup,
    complications: birth.complications,
    admitToNicu: birth.nicuAdmissionId !== '',
    nicuAdmissionReason: birth.nicuAdmissionId ? birth.nicuReason || 'other' : '',
    stillbirthType: birth.classification,
    probableCause: birth.isStillbirth ? birth.probableCause : '',
  };
}

/** How many weeks the pregnancy had on the day of the birth, by the clinic that followed it. */
export const recordedWeeks = (pregnancy: PregnancyNow | undefined, birthDate: string): number | undefined =>
  pregnancy?.dueOn && !pregnancy.bornAt
    ? gestationOn(pregnancy.dueOn, birthDate || hospitalDay())?.weeks
    : undefined;

/** By a scan late in pregnancy two weeks are nothing. */
export const weeksQuestion = (weeks: number | '', recorded: number | undefined): string =>
  weeks === '' || recorded === undefined || Math.abs(weeks - recorded) <= 2
    ? ''
    : `${weeks} weeks? Her antenatal record says ${recorded}.`;

type When = Pick<BirthForm, 'birthDate' | 'birthTime'>;

/** As it was typed. */
export const bornText = ({ birthDate, birthTime }: When): string =>
  formatDateTime(`${birthDate}T${birthTime}`);

export const momentOf = ({ birthDate, birthTime }: When): string =>
  birthTime ? combineDateTime(birthDate, birthTime) : '';

const DAY = 86_400_000;
const LEAST_BETWEEN_BIRTHS = 24 * 7 * DAY;

/** Two births that one woman can't have had; those of one day are twins. */
function cannotFollow(lastBirthAt: string, form: When): boolean {
  const apart = Math.abs(Date.parse(momentOf(form)) - Date.parse(lastBirthAt));
  return apart > DAY && apart < LEAST_BETWEEN_BIRTHS;
}

/** Twins without names are told apart by when they came: a slip in the time turns one into the other. */
export const doubtAboutOrder = (form: When, former?: When): string =>
  former && Date.parse(momentOf(form)) < Date.parse(momentOf(former))
    ? `The one before was born on ${bornText(former)}, this one on ${bornText(form)}.`
    : '';

/** What the record says of a woman that has to do with a birth. */
export interface KnownOfMother {
  pregnancy?: PregnancyNow;
  lastBirthAt: string;
  lastBirthIsOnOrBefore?: boolean;
  dateOfBirth?: string;
  deceasedDate?: string;
}

/** Before that it is no birth. */
export const LEAST_WEEKS = 20;
/** Hardly anybody gives birth at a greater age. */
const OLDEST = 55;

/** Why she can hardly have given birth then, which is how the wrong one of two namesakes gets a child; else nothing. */
export function doubtAboutMother(
  { pregnancy, lastBirthAt, lastBirthIsOnOrBefore, dateOfBirth, deceasedDate }: KnownOfMother,
  form: When,
): string {
  const died = dateOnly(deceasedDate);
  if (died && died < form.birthDate) return `She died on ${formatDay(died)}.`;
  const age = ageOf(dateOfBirth, parseDay(form.birthDate)) ?? 0;
  if (age > OLDEST) return `She was ${age} years old on that day.`;
  if (cannotFollow(lastBirthAt, form))
    return `She gave birth ${birthDayText(lastBirthAt, lastBirthIsOnOrBefore)}: less than 24 weeks lie between.`;
  // Of an earlier pregnancy, registered late, this one says nothing.
  const weeks = recordedWeeks(pregnancy, form.birthDate) ?? -1;
  return weeks > 0 && weeks < LEAST_WEEKS
    ? `By her antenatal record she was ${counted(weeks, 'week')} pregnant on that day.`
    : '';
}

/** The account of a member of staff, under which registers name them. */
export const accountOf = (person: FoundStaff | null): string =>
  person ? idOf(person.userId) || idOf(person) : '';

/** Whether somebody has to say why it is registered late; of a registration that is changed, only for a new time. */
export const isLate = (form: BirthForm, before?: BirthForm): boolean =>
  isBackDated(momentOf(form)) && (!before || momentOf(before) !== momentOf(form));

const outside = (value: number | '', low: number, high: number) =>
  value !== '' && (!Number.isInteger(value) || value < low || value > high);

const MAY_STAY_OPEN = new Set(['sex', 'birthDate', 'birthTime', 'deliveryMode', 'placeOfBirth', 'clinician']);

/** What is wrong with a form, by field. */
export function checkBirth(
  form: BirthForm,
  desk: BirthDesk,
  before?: BirthForm,
  userId = '',
): Problems<BirthForm> {
  const rules = BIRTH_FORM_RULES[desk];
  const isStill = form.outcome === 'stillbirth';
  const moment = momentOf(form);
  const problems: Problems<BirthForm> = {};
  if (!form.babies) problems.babies = 'How many babies were born?';
  if (form.mother) problems.mother = whyNoMother(form.mother);
  if (!form.outcome) problems.outcome = 'Was the baby born alive?';
  if (!form.sex) problems.sex = 'Which sex?';
  if (!form.birthDate) problems.birthDate = 'Enter the date of birth.';
  if (!form.birthTime) problems.birthTime = 'Enter the time of birth.';
  if (form.birthDate && form.birthTime) {
    if (!moment) problems.birthDate = 'Enter a valid date and time of birth.';
    else if (isInFuture(moment)) problems.birthTime = 'The date and time of birth cannot be in the future.';
  }
  if (!form.deliveryMode) problems.deliveryMode = 'How was the baby born?';
  const clinician = accountOf(form.clinician);
  // Whoever was named before stays, also where the register holds no more than a name.
  const isKept = before !== undefined && accountOf(before.clinician) === clinician && form.clinician !== null;
  if (rules.needsClinician && !isKept) problems.clinician = checkAttendingClinician(clinician);
  if (rules.needsPlace && !isStill && !form.placeOfBirth.trim())
    problems.placeOfBirth = 'Place of birth is required.';
  const latest = isStill ? 44 : 45;
  if (outside(form.gestationalAgeWeeks, 20, latest))
    problems.gestationalAgeWeeks = `Gestational age must be a whole number of weeks from 20 to ${latest}.`;
  if (form.birthWeightGrams !== '' && gramsOrNull(form.birthWeightGrams) === null)
    problems.birthWeightGrams = 'Birth weight must be between 200 and 8000 g.';
  if (!isStill) {
    if (outside(form.apgar1, 0, 10)) problems.apgar1 = 'APGAR (1 min) must be a whole number from 0 to 10.';
    if (outside(form.apgar5, 0, 10)) problems.apgar5 = 'APGAR (5 min) must be a whole number from 0 to 10.';
    if (form.admitToNicu && !form.nicuAdmissionReason)
      problems.nicuAdmissionReason = 'Why does the baby need the newborn unit?';
    problems.birthVaccines = checkBirthDoseLots(form.birthVaccines) || undefined;
    if (isLate(form, before)) {
      if (form.backDateReason === 'other' && rules.needsApprover && !form.backDateReasonNote.trim())
        problems.backDateReasonNote = 'Describe the reason for back-dating this birth.';
      if (rules.needsApprover && !accountOf(form.approver))
        problems.approver =
          'Birth is more than 24 hours ago — select the supervisor who approved the back-dated entry.';
      else if (rules.needsApprover && accountOf(form.approver) === userId)
        problems.approver = 'Nobody approves their own late entry: select another supervisor.';
    }
  }
  // What a registration never said need not be made up to correct the rest of it.
  const wasOpen = (name: string) =>
    MAY_STAY_OPEN.has(name) && before?.[name as keyof BirthForm] === form[name as keyof BirthForm];
  return Object.fromEntries(Object.entries(problems).filter(([name, text]) => text && !wasOpen(name)));
}

export interface Delivery {
  desk: BirthDesk;
  motherId: string;
  /** The baby's place among those of the delivery, from 1. */
  order: number;
  groupId: string;
  /** Whoever registers. */
  userId: string;
  operation?: BirthByOperation;
}

const given = (text: string): string | undefined => text.trim() || undefined;
const measured = (value: number | ''): number | undefined => (value === '' ? undefined : value);
const uuid = (id: string): string | undefined => (isUuid(id) ? id : undefined);

const ofSet = ({ babies }: BirthForm, { order, groupId }: Pick<Delivery, 'order' | 'groupId'>): Fields =>
  (babies ?? 1) > 1
    ? { isMultipleBirth: true, birthOrderInSet: order, multipleDeliveryGroupId: groupId }
    : { isMultipleBirth: false, birthOrderInSet: 1 };

/** What the register keeps of a birth, without what belongs to the moment of registering. */
export const birthFacts = (form: BirthForm, desk: BirthDesk): Fields => ({
  ...(form.mother && { motherId: idOf(form.mother) }),
  childFirstName: given(form.firstName),
  childLastName: given(form.lastName),
  childGender: normalizeGender(form.sex),
  dateOfBirth: momentOf(form),
  placeOfBirth: given(form.placeOfBirth),
  deliveryMode: form.deliveryMode || undefined,
  apgarScore1: measured(form.apgar1),
  apgarScore5: measured(form.apgar5),
  birthWeightGrams: measured(form.birthWeightGrams),
  fatherName: given(form.fatherName),
  attendingClinicianId: uuid(accountOf(form.clinician)),
  assignedNurseId: uuid(accountOf(form.nurse)) ?? null,
  gestationalAgeWeeks: measured(form.gestationalAgeWeeks),
  ...(BIRTH_FORM_RULES[desk].asksComplications && { complications: given(form.complications) }),
});

export const stillbirthFacts = (form: BirthForm): Fields => ({
  ...(form.mother && { motherId: idOf(form.mother) }),
  infantFirstName: given(form.firstName),
  infantLastName: given(form.lastName),
  infantGender: normalizeGender(form.sex),
  dateOfDelivery: momentOf(form),
  birthWeightGrams: gramsOrNull(form.birthWeightGrams) ?? undefined,
  gestationalAgeWeeks: measured(form.gestationalAgeWeeks),
  classification: form.stillbirthType || undefined,
  deliveryMode: form.deliveryMode || undefined,
  probableCauseOfDeath: given(form.probableCause),
  notes: given(form.probableCause),
  attendingClinicianId: uuid(accountOf(form.clinician)),
});

/** Why it is registered late, and who answers for that. */
export function backDating(form: BirthForm, desk: BirthDesk, userId: string): Fields {
  const { needsApprover } = BIRTH_FORM_RULES[desk];
  const note = given(form.backDateReasonNote) ?? 'Delayed entry from delivery register';
  return {
    backDateReason: form.backDateReason || 'documentation_delay',
    ...(form.backDateReason === 'other' && { backDateReasonNote: note }),
    backDateApprovedBy: uuid(needsApprover ? accountOf(form.approver) : userId),
  };
}

const nicuFacts = (form: BirthForm): Fields => ({
  admissionReason: form.nicuAdmissionReason || 'other',
  admissionWeightGrams: measured(form.birthWeightGrams),
  apgarScore1: measured(form.apgar1),
  apgarScore5: measured(form.apgar5),
  // A unit's own record takes no others.
  gestationalAgeWeeks: outside(form.gestationalAgeWeeks, 22, 44)
    ? undefined
    : measured(form.gestationalAgeWeeks),
  bedId: form.nicuBedId || undefined,
});

/** A new registration of a live birth, with the cot and the doses that go along with it. */
export function birthBody(form: BirthForm, delivery: Delivery, now = serverNow()): Fields {
  const { desk, motherId, userId, operation } = delivery;
  const late = isLate(form);
  const doses = buildBirthVaccinations(form.birthVaccines, late ? new Date(momentOf(form)) : now);
  return {
    ...birthFacts(form, desk),
    birthOutcome: 'live_birth',
    motherId,
    ...ofSet(form, delivery),
    ...operation,
    ...(late && backDating(form, desk, userId)),
    ...(form.admitToNicu && { nicuAdmission: nicuFacts(form) }),
    ...(doses.length > 0 && { birthVaccinations: doses }),
  };
}

export const stillbirthBody = (form: BirthForm, delivery: Delivery): Fields => ({
  ...stillbirthFacts(form),
  motherId: delivery.motherId,
  ...ofSet(form, delivery),
});

/** For a baby that comes into the newborn unit later than its registration. */
export const admissionBody = (form: BirthForm, birth: Birth): Fields => ({
  patientId: birth.childPatientId,
  birthRegistryId: birth._id,
  ...nicuFacts(form),
});

/** Only what was changed; what somebody has emptied is sent as nothing, or the old value would stay. */
export function changedFacts(before: Fields, after: Fields): Fields {
  const isSame = (name: string) => JSON.stringify(before[name]) === JSON.stringify(after[name]);
  return Object.fromEntries(
    Object.entries(after)
      .filter(([name]) => !isSame(name))
      .map(([name, value]) => [name, value ?? null]),
  );
}
