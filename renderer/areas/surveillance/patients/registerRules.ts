import { ageText } from '#core/display/ages';
import { counted } from '#core/display/counts';
import { asNumber, asText, expectList, type Fields, firstOf, inside, isRecord } from '#core/kit/answers';
import { ageOf, formatDay, parseMoment, timeNow } from '#core/kit/dates';

/** The first that says something: servers send 0 and false for what is not there. */
const told = (...values: unknown[]): string =>
  values.map(value => (value ? asText(value) : '')).find(Boolean) ?? '';
const shown = (...values: unknown[]): string => told(...values) || '—';
const joined = (...parts: unknown[]): string => parts.map(asText).filter(Boolean).join(' ').trim();

export interface PatientTableRow {
  id: string;
  mrn: string;
  name: string;
  age: string;
  type: string;
  doctor: string;
  status: string;
  img?: string;
}

const years = (count: number) => counted(count, 'Year');

export function patientRow(patient: Fields): PatientTableRow {
  const born = told(patient.dateOfBirth);
  const age = asNumber(patient.age) || (born ? ageOf(born) : undefined);
  return {
    id: shown(patient.patientId, patient.id, patient._id),
    mrn: shown(patient.mrn, patient.patientId, patient.id),
    name: shown(patient.patientName, joined(patient.firstName, patient.lastName)),
    age: age === undefined ? '—' : age === 0 ? ageText(born) : years(age),
    type: told(patient.type, patient.admissionType) || 'OPD',
    doctor: shown(patient.doctorName, patient.assignedDoctor),
    status: shown(patient.status, patient.condition),
    img: told(patient.profilePhoto, patient.profilePicture, patient.photo) || undefined,
  };
}

export interface BirthTableRow {
  id: string;
  /** None where the child has no record of its own yet. */
  patientId: string | null;
  mrn: string;
  registrationNumber: string;
  name: string;
  age: string;
  time: string;
  date: string;
  admin: string;
  img?: string;
}

const DAY = 86_400_000;

export function birthRow(birth: Fields, now = timeNow().getTime()): BirthTableRow {
  const [child, mother] = [inside(birth.childPatient), inside(birth.mother)];
  const born = parseMoment(told(birth.dateOfBirth));
  const days = born && Math.floor((now - born.getTime()) / DAY);
  const isMoment = /T\d/.test(told(birth.dateOfBirth));
  const at = parseMoment(told(birth.timeOfBirth)) ?? (isMoment ? born : undefined);
  return {
    id: shown(birth.id, birth._id),
    patientId: told(child.id, child._id, birth.childPatientId) || null,
    mrn: shown(child.mrn),
    registrationNumber: shown(birth.registrationNumber, birth.id),
    name: shown(joined(birth.childFirstName, birth.childLastName), child.firstName),
    age: days === undefined ? '—' : days < 1 ? 'Today' : counted(days, 'Day'),
    time: at?.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit', hour12: false }) ?? '—',
    date: formatDay(born),
    admin: shown(
      birth.administeredByName,
      birth.attendingClinicianName,
      birth.attendingClinicianId,
      birth.attendedBy,
      birth.administeredBy,
    ),
    img:
      told(child.profilePhoto, child.profilePicture, mother.profilePhoto, mother.profilePicture) || undefined,
  };
}

export interface DeathTableRow {
  id: string;
  patientId: string | null;
  mrn: string;
  isDeceased: true;
  name: string;
  type: string;
  age: string;
  time: string;
  cause: string;
  status: string;
  img?: string;
  certifiedBy: string;
  placeOfDeath: string;
  registrationNumber: string;
  gender: string;
  dob: string;
  bloodGroup: string;
}

function ageAtDeath(death: Fields, born: string): string {
  const [from, on] = [parseMoment(born), parseMoment(told(death.dateOfDeath))];
  const hours = asNumber(death.ageAtDeathHours);
  const completed = from && on ? ageOf(from, on) : undefined;
  // A newborn's age is told in hours, which "0 Yrs" would hide.
  if (completed !== undefined && (completed > 0 || hours === undefined)) return `${completed} Yrs`;
  if (hours === undefined) return '—';
  if (hours < 24) return `${hours}h`;
  const days = Math.round(hours / 24);
  return counted(days, 'Day');
}

export function deathRow(death: Fields): DeathTableRow {
  const deceased = inside(death.deceased);
  const born = told(deceased.dateOfBirth);
  return {
    id: shown(death.id, death._id),
    patientId: told(deceased.id, deceased._id) || null,
    mrn: shown(deceased.mrn),
    isDeceased: true,
    name: shown(joined(deceased.firstName, deceased.lastName)),
    type: death.isNeonatal === true ? 'Neonatal' : shown(deceased.patientType, death.type),
    age: ageAtDeath(death, born),
    time: formatDay(told(death.dateOfDeath)),
    cause: shown(death.causeOfDeath),
    status: shown(death.bodyStatus),
    img: told(deceased.profilePhoto, deceased.profilePicture, deceased.photo) || undefined,
    certifiedBy: shown(death.certifiedBy),
    placeOfDeath: shown(death.placeOfDeath),
    registrationNumber: shown(death.registrationNumber),
    gender: shown(deceased.gender),
    dob: formatDay(born),
    bloodGroup: shown(deceased.bloodGroup),
  };
}

export type NicuStatus = 'Critical' | 'Warning' | 'Stable' | 'Not assessed';

export interface NicuCardRow {
  id: string;
  patientId: string | null;
  mrn: string;
  name: string;
  status: NicuStatus;
  dayInNicu: number;
  weight: string;
  heartRate: string;
  temp: string;
  location: string;
  bed: string;
  hospital: string;
  gender: string;
  img?: string;
}

const STATES: Readonly<Record<string, NicuStatus>> = {
  stable: 'Stable',
  warning: 'Warning',
  critical: 'Critical',
};

/** As the ward calls it, else by the Apgar score; nothing is known of a child without either. */
function nicuStatus(record: Fields, birth: Fields): NicuStatus {
  const word = STATES[told(record.nicuStatus, record.status).toLowerCase()];
  if (word) return word;
  const score = (minute: number) =>
    [birth, record]
      .flatMap(each => [each[`apgarScore${minute}`], each[`apgar${minute}`]])
      .map(asNumber)
      .find(each => each !== undefined);
  const apgar = score(5) ?? score(1);
  if (apgar === undefined) return 'Not assessed';
  return apgar <= 3 ? 'Critical' : apgar <= 6 ? 'Warning' : 'Stable';
}

const given = (...values: unknown[]) => {
  const value = values.find(each => each !== undefined && each !== null);
  return value === undefined ? '—' : asText(value);
};
const kilos = (grams: unknown) => {
  const weight = asNumber(grams);
  return weight ? `${(weight / 1000).toFixed(2)} Kg` : '';
};

export function nicuCard(record: Fields, now = timeNow().getTime()): NicuCardRow {
  const patient = inside(firstOf(record.patient, record.childPatient, record.newborn));
  const birth = inside(firstOf(record.birthRegistry, record.birth, record));
  const [latest, vitals] = [inside(record.latestVitals), inside(record.vitals)];
  const since = parseMoment(told(record.admittedAt, record.nicuAdmissionDate, record.createdAt));
  const ward = firstOf(record.ward, record.wardId, record.room);
  const wardName = isRecord(ward) ? told(ward.name, ward.wardName) : asText(ward);
  const bed = told(record.bedNumber, inside(record.bedAssignment).bedNumber, inside(record.bed).number);
  return {
    id: told(record.id, record._id),
    patientId: told(patient.id, patient._id, record.patientId, record.childPatientId) || null,
    mrn: shown(patient.mrn, record.mrn, record.registrationNumber),
    name: record.childFirstName
      ? joined(record.childFirstName, record.childLastName)
      : shown(record.patientName, record.name, joined(patient.firstName, patient.lastName)),
    status: nicuStatus(record, birth),
    dayInNicu: since ? Math.max(1, Math.floor((now - since.getTime()) / DAY) + 1) : 1,
    weight: kilos(latest.weightGrams) || kilos(record.birthWeightGrams) || shown(record.weight),
    heartRate: given(latest.heartRate, record.heartRate, vitals.heartRate),
    temp: given(latest.temperature, record.temperature, vitals.temperature),
    location: shown(record.city, record.village, record.placeOfBirth, record.location, patient.city),
    bed: bed ? [`No.${bed}`, wardName].filter(Boolean).join(' - ') : wardName || '—',
    hospital: shown(inside(record.facility).name, record.facilityName, record.hospital),
    gender: shown(record.childGender, record.gender, patient.gender),
    img: told(patient.profilePhoto, patient.profilePicture, record.avatar, record.profilePhoto) || undefined,
  };
}

const PAGE_SIZE = 10;

export interface RegisterPage<Row> {
  rows: Row[];
  totalPages: number;
}

/** One page of a register; fails where the answer holds no list. */
export function registerPage<Row>(
  answer: unknown,
  name: string,
  rowOf: (record: Fields) => Row,
): RegisterPage<Row> {
  const records = expectList(answer, name).filter(isRecord);
  const root = inside(answer);
  const paging = inside(firstOf(root.meta, root.pagination));
  const count = (value: unknown) => asNumber(value) || undefined;
  const totalPages =
    count(paging.totalPages) ??
    count(paging.lastPage) ??
    (Math.ceil((count(paging.total) ?? records.length) / PAGE_SIZE) || 1);
  return { rows: records.map(record => rowOf(record)), totalPages };
}
