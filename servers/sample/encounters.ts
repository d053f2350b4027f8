import { type Sample, sampleId } from '../kit/sample';
import { givesBeds, withFormerBeds } from './beds';
import { isSampleDead } from './diedHere';
import { harbour } from './facilities';
import { pickFor } from './fitting';
import { isNewborn, type Patient, yearsOf } from './patients';
import { bedPlaces, departmentNamed, wards } from './places';
import { soFar } from './soFar';
import { doctorsOf, type StaffMember } from './staff';
import { ILLNESSES, type Illness, REASONS } from './words';

/** A stay or visit. Its type says which: IPD in a ward, OPD as an outpatient, ED in the emergency department. */
export interface Encounter {
  _id: string;
  patientId: string;
  type: 'IPD' | 'OPD' | 'ED';
  /** active while the patient is in the hospital, then completed or discharged. */
  status: string;
  startedAt: string;
  endedAt?: string;
  doctorId: string;
  doctorName: string;
  departmentId: string;
  department: string;
  wardId?: string;
  ward?: string;
  bedId?: string;
  bedNumber?: string;
  diagnosis: string;
  icdCode: string;
  reasonForVisit: string;
  facilityId: string;
  [more: string]: unknown;
}

/** How money and care teams call them. */
export const ENCOUNTER_TYPES: Readonly<Record<string, string>> = {
  IPD: 'inpatient',
  OPD: 'outpatient',
  ED: 'emergency',
};

/** Children's illnesses are for children, births for women who may have one. */
function befalls({ name, department, chronic }: Illness, patient: Patient): boolean {
  const years = yearsOf(patient);
  // Whoever does not walk yet breaks no shin.
  if (years < 2 && /fracture|wound|back pain|appendicitis/i.test(name)) return false;
  if (department === 'Paediatrics') return years < 15;
  if (department.startsWith('Obstetrics')) return patient.gender === 'female' && years > 16 && years < 46;
  return years >= 15 || (!chronic && department !== 'Internal Medicine');
}

/** What brings people in at any hour. */
const EMERGENCIES = [
  'Chest pain since this morning',
  'Fell from a tree, left arm',
  'Fever and shivering',
  'Short of breath',
  'Cut on the hand',
  'Severe belly pain',
  'Snake bite on the foot',
  'Vomiting and diarrhoea',
  'Hit by a car',
];

/** Minutes until a doctor sees somebody: longest in the late morning and the early evening, when most people come. */
const waitAt = (hour: number, index: number): number =>
  14 +
  ((index * 13) % 17) +
  (hour >= 8 && hour < 21 ? 22 : 0) +
  ([9, 10, 11, 17, 18].includes(hour) ? 21 : 0);

/** A visit to the emergency department that is over, at any hour of a day. */
function emergencyVisit(sample: Sample, day: number, index: number) {
  const hour = (index * 7 + 8) % 24;
  return {
    startedAt: sample.time(day, hour, (index * 11) % 60),
    treatmentStartedAt: sample.time(day, hour, ((index * 11) % 60) + waitAt(hour, index)),
    endedAt: sample.time(day, hour, 180 + ((index * 29) % 120)),
    priority: `level_${[3, 4, 3, 5, 2, 3, 4][index % 7]}`,
  };
}

const DAY = 86_400_000;
/** Days of a stay that is over. */
const LONGEST = 8;

/** While somebody lies in a ward they come to no clinic, and lie in no other ward. */
function withoutDoubles(rows: readonly Encounter[]): Encounter[] {
  const inWards = new Map<string, Encounter[]>();
  for (const stay of rows)
    if (stay.type === 'IPD') inWards.set(stay.patientId, [...(inWards.get(stay.patientId) ?? []), stay]);
  return rows.filter(row => {
    const stays = inWards.get(row.patientId) ?? [];
    const others = row.type === 'IPD' ? stays.slice(0, stays.indexOf(row)) : stays;
    const end = row.endedAt ?? '~';
    return others.every(other => other.startedAt >= end || (other.endedAt ?? '~') <= row.startedAt);
  });
}

export function encounters(sample: Sample): Encounter[] {
  const known = sample.rows<Patient>('ehr/patients');
  // Babies who went home with their mothers have seen nobody since.
  const everybody = known.filter(each => !isNewborn(each) && !each.bornInFacility && !isSampleDead(each));
  if (everybody.length === 0) return [];
  const dice = sample.dice('encounters');
  const doctors = doctorsOf(sample, harbour._id);
  const giveBed = givesBeds();
  const rows: Encounter[] = [];
  const begun = new Set<string>();
  const now = new Date().toISOString();

  const add = (patient: Patient, type: Encounter['type'], startedAt: string, fields: Partial<Encounter>) => {
    const illness = dice.pick(ILLNESSES.filter(each => befalls(each, patient)));
    const name = type === 'ED' ? 'Emergency' : type === 'OPD' ? 'Outpatients' : illness.department;
    const { _id: departmentId, name: department } = departmentNamed(name);
    const inDepartment = doctors.filter(each => each.department === department);
    const doctor: StaffMember = dice.pick(inDepartment.length ? inDepartment : doctors);
    let _id = sampleId('encounter', rows.length);
    // It begins with the number of the stay.
    while (begun.has(_id.slice(0, 6))) _id = sampleId('encounter', _id);
    begun.add(_id.slice(0, 6));
    rows.push({
      _id,
      id: _id,
      patientId: patient._id,
      type,
      encounterType: type,
      status: 'active',
      startedAt,
      doctorId: doctor.userId,
      doctorName: doctor.name,
      departmentId,
      department,
      diagnosis: illness.name,
      icdCode: illness.code,
      reasonForVisit: pickFor(dice, patient, REASONS),
      facilityId: patient.facilityId,
      createdAt: startedAt,
      ...fields,
    });
  };

  /** Nobody came before they were born, nor died in the middle of a visit at which they went home. */
  const dayInLife = ({ dateOfBirth, deceasedDate }: Patient, day: number): number => {
    const daysTo = (moment: string) => Math.floor((Date.parse(moment) - sample.today.getTime()) / DAY);
    const last = deceasedDate ? daysTo(String(deceasedDate)) - LONGEST : day;
    return Math.max(daysTo(dateOfBirth) + 1, Math.min(day, last));
  };

  const here = everybody.filter(each => each.facilityId === harbour._id && !each.isDeceased).slice(0, 280);
  const unwell = here.filter(({ condition }) => condition && condition !== 'stable');
  const inWards = [...unwell, ...here.filter(({ condition }) => condition === 'stable')];
  for (const patient of inWards) {
    const [day, hour, minute] = [dice.int(0, 9), dice.int(0, 23), dice.int(0, 59)];
    const began = sample.time(-day, hour, minute);
    // Nobody has come later today than it is now. Thrown for anew, all that follows would depend on the hour.
    add(patient, 'IPD', began > now ? sample.time(-1, 22, minute) : began, {});
    const stay = rows.at(-1)!;
    const place = giveBed(stay, patient);
    // As many inpatients as beds with somebody in them.
    if (!place) {
      rows.pop();
      continue;
    }
    rows[rows.length - 1] = {
      ...stay,
      ...place,
      admissionDate: stay.startedAt,
      condition: patient.condition,
    };
  }
  const others = here.filter(each => !inWards.includes(each));
  for (const [index, patient] of others.slice(0, 9).entries()) {
    const edStatus = ['arrived', 'triaged', 'treatment_in_progress'][index % 3];
    const priority = edStatus === 'arrived' ? undefined : `level_${1 + (index % 5)}`;
    const reasonForVisit = EMERGENCIES[(index + 5) % EMERGENCIES.length];
    const came = soFar(sample.time(0, dice.int(0, 8), dice.int(0, 59)));
    const treatmentStartedAt =
      edStatus === 'treatment_in_progress'
        ? soFar(new Date(Date.parse(came) + 35 * 60_000).toISOString())
        : undefined;
    add(patient, 'ED', came, { edStatus, priority, reasonForVisit, treatmentStartedAt });
    const visit = rows.at(-1)!;
    if (edStatus !== 'arrived') rows[rows.length - 1] = { ...visit, ...giveBed(visit, patient) };
  }
  for (const patient of others.slice(9, 34))
    add(patient, 'OPD', soFar(sample.time(0, 8, dice.int(0, 59))), {});
  for (const patient of others.slice(34, 38)) {
    const endedAt = soFar(sample.time(0, 8, dice.int(0, 59)));
    add(patient, 'IPD', sample.time(-dice.int(2, 6), 11), { status: 'discharged', endedAt });
  }
  for (const patient of everybody.slice(0, 3000)) {
    for (let visit = dice.int(0, 2); visit > 0; visit--) {
      const day = dayInLife(patient, -dice.int(12, 500));
      const type = dice.pick(['OPD', 'OPD', 'OPD', 'ED', 'IPD'] as const);
      const endedAt = sample.time(type === 'IPD' ? day + dice.int(1, 7) : day, 16);
      const status = type === 'IPD' ? 'discharged' : 'completed';
      const startedAt = sample.time(day, dice.int(8, 15));
      const times = type === 'ED' ? emergencyVisit(sample, day, rows.length) : { startedAt, endedAt };
      add(patient, type, times.startedAt, { status, ...times });
    }
  }
  // Yesterday's visits, which today's figures are compared with.
  for (const [index, patient] of others.slice(38, 68).entries()) {
    const type = index % 4 === 0 ? 'ED' : 'OPD';
    const hour = 8 + (index % 7);
    const treatmentStartedAt = type === 'ED' ? sample.time(-1, hour, index + waitAt(hour, index)) : undefined;
    const priority = type === 'ED' ? `level_${2 + (index % 4)}` : undefined;
    const ended = { status: 'completed', endedAt: sample.time(-1, 16, index), treatmentStartedAt, priority };
    add(patient, type, sample.time(-1, hour, index), ended);
  }
  // A busy day in the emergency department: every level of urgency, some not seen yet.
  for (const [index, patient] of others.slice(68, 89).entries()) {
    const edStatus = ['arrived', 'triaged', 'observation', 'triaged'][index % 4];
    const priority = `level_${1 + (index % 5)}`;
    const came = soFar(sample.time(0, 9 + (index % 6), dice.int(0, 59)));
    const reasonForVisit = EMERGENCIES[index % EMERGENCIES.length];
    add(patient, 'ED', came, { edStatus, reasonForVisit, ...(edStatus !== 'arrived' && { priority }) });
  }
  // The newborn unit's cots from the first on, without those in which nobody can lie.
  const cots = bedPlaces.filter(({ ward, index }) => ward.type === 'nicu' && index % 6 !== 5);
  for (const [index, baby] of known.filter(isNewborn).entries()) {
    const { _id: bedId, bedNumber, ward } = cots[index]!;
    const { _id: departmentId, name: department } = departmentNamed('Paediatrics');
    // A birthday begins at midnight where the hospital is.
    const midnight = Date.parse(`${baby.dateOfBirth.slice(0, 10)}T00:00:00`);
    const came = new Date(Math.max(Date.parse(baby.dateOfBirth), midnight) + 5 * 3_600_000).toISOString();
    add(baby, 'IPD', came, {
      wardId: ward._id,
      ward: ward.name,
      bedId,
      bedNumber,
      departmentId,
      department,
      admissionDate: came,
      condition: baby.condition,
      reasonForVisit: 'Care of a newborn',
      ...(index % 2 === 0
        ? { diagnosis: 'Prematurity', icdCode: 'P07.3' }
        : { diagnosis: 'Neonatal jaundice', icdCode: 'P59.9' }),
    });
  }
  // Some wait for a bed in a ward, one of them since yesterday.
  for (const [index, patient] of others.slice(89, 99).entries()) {
    const came = index === 0 ? sample.time(-2, 15, 40) : soFar(sample.time(0, index, 12));
    const edStatus = index % 3 === 0 ? 'admitted' : 'triaged';
    const reasonForVisit = EMERGENCIES[(index + 3) % EMERGENCIES.length];
    add(patient, 'ED', came, { edStatus, reasonForVisit, priority: `level_${2 + (index % 4)}` });
  }
  // Two years, so that every quarter has its figures.
  // Those who are here now are known for their present visit alone.
  const away = [...others.slice(38, 68), ...others.slice(99)].filter(each => yearsOf(each) > 3);
  for (let index = 0; index < 240 && away.length > 0; index++) {
    const day = -12 - index * 3;
    const patient = away[(index * 11) % away.length]!;
    const times = emergencyVisit(sample, day, index);
    if (index % 3 < 2) add(patient, 'ED', times.startedAt, { status: 'completed', ...times });
    else
      add(patient, 'IPD', sample.time(day - 2 - (index % 5), 15), {
        status: 'discharged',
        endedAt: sample.time(day, 11),
      });
  }
  // The days before: visits that are over, and people who went home.
  for (let day = -11; day <= -2 && away.length > 0; day++) {
    for (let index = 0; index < 14; index++) {
      const patient = away[(index * 9 - day * 5) % away.length]!;
      const [leaves, stayed] = [sample.time(day, 11, index * 3), 2 + ((index - day) % 6)];
      const times = emergencyVisit(sample, day, index * 3 - day);
      if (index < 6) add(patient, 'ED', times.startedAt, { status: 'completed', ...times });
      else if (index < 12)
        add(patient, 'OPD', sample.time(day, 8 + (index % 6)), {
          status: 'completed',
          endedAt: sample.time(day, 16, index),
        });
      else add(patient, 'IPD', sample.time(day - stayed, 15), { status: 'discharged', endedAt: leaves });
    }
  }
  // Whoever died here had come before: with what ended in a ward, or in the emergency department.
  for (const [index, patient] of known.filter(isSampleDead).entries()) {
    const endedAt = String(patient.deceasedDate);
    const hoursBefore = (hours: number) => new Date(Date.parse(endedAt) - hours * 3_600_000).toISOString();
    const ward = wards.find(({ name }) => name === patient.diedIn);
    if (ward)
      add(patient, 'IPD', String(patient.bornAt ?? hoursBefore(30 + (index % 5) * 21)), {
        status: 'discharged',
        dischargeOutcome: 'died',
        endedAt,
        wardId: ward._id,
        ward: ward.name,
      });
    else
      add(patient, 'ED', hoursBefore(4), {
        status: 'completed',
        edStatus: 'deceased',
        priority: 'level_1',
        treatmentStartedAt: hoursBefore(3.9),
        endedAt,
      });
  }
  return withFormerBeds(withoutDoubles(rows), known);
}
