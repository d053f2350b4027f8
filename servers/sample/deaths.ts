/*
 * Fills the register of deaths and the bays of the morgue. The register is written from the newest
 * entry to the oldest: first the recent dead of the sample, then the other deceased patients of
 * harbour, then invented people without a record until 400 is reached. One inner function writes
 * the entries with defaults for a body long released, and the callers override what differs. The
 * place among the newest also picks the bay and the autopsy state, so the order of the patients
 * matters.
 */
import { twoDigits } from '#core/kit/words';
import { type Sample, sampleId } from '../kit/sample';
import { AUTOPSY_STATES, caseNumberOf } from './autopsyStates';
import { isSampleDead } from './diedHere';
import { harbour } from './facilities';
import type { Patient } from './patients';
import { hoursAfter } from './soFar';
import { doctorsOf, type StaffMember } from './staff';
import { FAMILY, FEMALE, MALE } from './words';

const DEATHS = 400;
const BAYS = 20;
/** So many of the newest have died and stand in no register yet. */
const UNREGISTERED = 2;

/** An entry in the register of deaths. */
export interface DeathEntry {
  _id: string;
  facilityId: string;
  registrationNumber: string;
  /**
   * Entries made from a patient's record set this; the invented ones set person instead.
   */
  deceasedId?: string;
  /** Of whom no patient's record is left. */
  person?: object;
  dateOfDeath: string;
  placeOfDeath: string;
  causeOfDeath: string;
  causeOfDeathIcdCode?: string;
  mannerOfDeath?: string;
  certifiedBy?: string;
  bodyStatus: string;
  morgueBayId?: string;
  releasedTo?: string;
  releasedAt?: string;
  certificateStatus?: string;
  deathCertificateNumber?: string;
  certificateWithheld?: boolean;
  certificateWithheldReason?: string;
  nextOfKin?: { name: string; relation: string; phone: string }[];
  createdAt: string;
  [more: string]: unknown;
}

const CAUSES: readonly [text: string, code: string, manner: string][] = [
  ['Septic shock → Pneumonia → Heart failure | Contributing: Type 2 diabetes mellitus', 'A41.9', 'Natural'],
  ['Cardiac arrest → Acute myocardial infarction', 'I46.9', 'Natural'],
  ['Respiratory failure → Tuberculosis of lung', 'J96.0', 'Natural'],
  ['Intracerebral haemorrhage → Essential hypertension', 'I61.9', 'Natural'],
  ['Head injury → Road traffic accident', 'S09.9', 'Accident'],
  ['Cerebral malaria', 'B50.0', 'Natural'],
  ['Kidney failure → Type 2 diabetes mellitus', 'N17.9', 'Natural'],
  ['Liver failure → Hepatitis B', 'K72.9', 'Natural'],
];
const WARDS = ['Medical Ward', 'Surgical Ward', 'Emergency', 'Intensive Care Unit'];
const RELATIONS = ['child', 'spouse', 'sibling', 'parent'];

const bayId = (index: number): string => sampleId('morgue bay', index);
/** The last two are out of order. */
const USABLE = BAYS - 2;

/**
 * The last two bays, 18 and 19 counted from zero, are in maintenance. That a body lies in a bay is
 * not written here but in the morgueBayId of the death, and those reach no further than index 15.
 */
export function morgueBays(): object[] {
  return Array.from({ length: BAYS }, (_, index) => ({
    _id: bayId(index),
    id: bayId(index),
    bayNumber: `Bay ${twoDigits(index + 1)}`,
    label: index < 16 ? 'Cold room 1' : 'Cold room 2',
    status: index < USABLE ? 'available' : 'maintenance',
    facilityId: harbour._id,
    createdAt: '2023-02-01T00:00:00.000Z',
  }));
}

/** What the autopsies keep back until they are finalized or cancelled. */
const holdOf = (index: number, died: string): Partial<DeathEntry> =>
  ['', 'finalized', 'cancelled'].includes(AUTOPSY_STATES[index] ?? '')
    ? {}
    : {
        certificateWithheld: true,
        certificateWithheldReason: `Pending autopsy ${caseNumberOf(index, died)}`,
      };

/** Of one of them the family has told somebody else than the record names. */
const kinOf = (patient: Patient, index: number) =>
  patient.emergencyContactName
    ? [
        {
          name: index === 1 ? `Sione ${patient.lastName}` : String(patient.emergencyContactName),
          relation: String(patient.emergencyContactRelationship),
          phone: String(patient.emergencyContactPhone),
        },
      ]
    : [];

/** The register of several years: of the newest the hospital has a record, and most of them still lie in the morgue. */
export function deaths(sample: Sample): DeathEntry[] {
  const everybody = sample.rows<Patient>('ehr/patients');
  // Without patients there is no register at all, not one made of invented people only.
  if (everybody.length === 0) return [];
  const dice = sample.dice('deaths');
  const doctors = doctorsOf(sample, harbour._id);
  const known = everybody.filter(each => each.isDeceased && each.facilityId === harbour._id);
  // Relies on the patients standing newest first: the first two of the recent dead are dropped and
  // get no entry.
  const newest = known.filter(isSampleDead).slice(UNREGISTERED);
  const others = known.filter(each => !isSampleDead(each));
  const rows: DeathEntry[] = [];
  // Writes one entry. The fields are spread last, so they win over the defaults, and a key given
  // as undefined wipes its default out. The number of rows so far gives the id, the cause and the
  // registration number, so the order of the calls decides all three.
  const add = (dateOfDeath: string, fields: Partial<DeathEntry>) => {
    const _id = sampleId('death', rows.length);
    const [causeOfDeath, causeOfDeathIcdCode, mannerOfDeath] = CAUSES[rows.length % CAUSES.length]!;
    const doctor = dice.pick(doctors) as StaffMember;
    // Counts down, since the newest are written first: the first entry gets 0400 and the four
    // hundredth 0001.
    const number = String(DEATHS - rows.length).padStart(4, '0');
    // The same invented name serves as next of kin and as the one the body was released to.
    const kin = `${dice.pick(dice.chance(0.5) ? FEMALE : MALE)} ${dice.pick(FAMILY)}`;
    // Four days after the death.
    const releasedAt = hoursAfter(dateOfDeath, 96);
    rows.push({
      _id,
      id: _id,
      facilityId: harbour._id,
      dateOfDeath,
      causeOfDeath,
      causeOfDeathIcdCode,
      mannerOfDeath,
      registrationNumber: `DR-${dateOfDeath.slice(0, 4)}-${number}`,
      placeOfDeath: dice.pick(WARDS),
      certifiedBy: doctor.userId,
      nextOfKin: [
        {
          name: kin,
          relation: dice.pick(RELATIONS),
          phone: `+675 7${dice.int(100, 999)} ${dice.int(1000, 9999)}`,
        },
      ],
      bodyStatus: 'Released',
      releasedTo: kin,
      releasedAt,
      certificateStatus: 'issued',
      deathCertificateNumber: `DC-${number}`,
      createdAt: new Date(Math.min(Date.now(), Date.parse(dateOfDeath) + 3_600_000)).toISOString(),
      ...fields,
    });
  };
  // Takes back the default of an issued certificate for the newest dead. What holdOf returns comes
  // after it and may add that the certificate is withheld.
  const waiting = { certificateStatus: undefined, deathCertificateNumber: undefined };
  for (const [index, patient] of newest.entries()) {
    // Indexes 0 to 15 still lie in the morgue, so the release is wiped out for them. Of these, 4
    // and 10 have no bay, while the others take the one with their own index. From 16 on the
    // default stays: released after four days.
    const isHere = index < 16;
    add(String(patient.deceasedDate), {
      deceasedId: patient._id,
      placeOfDeath: String(patient.diedIn),
      ...waiting,
      ...holdOf(index, String(patient.deceasedDate)),
      nextOfKin: kinOf(patient, index),
      ...(isHere && {
        bodyStatus: 'In Morgue',
        releasedTo: undefined,
        releasedAt: undefined,
        // Three of them have no place yet.
        morgueBayId: index % 6 === 4 ? undefined : bayId(index),
      }),
    });
  }
  // These keep the defaults for everything but the link to the patient: invented kin, an issued
  // certificate and a released body.
  for (const patient of others) add(String(patient.deceasedDate), { deceasedId: patient._id });
  while (rows.length < DEATHS) {
    const gender = dice.pick(['female', 'male']);
    const [firstName, lastName] = [dice.pick(gender === 'female' ? FEMALE : MALE), dice.pick(FAMILY)];
    // Each further row lies 3.5 days further back, rounded down: row 100 is 135 + 350 = 485 days
    // ago, and row 399 is 1531, a little over four years.
    const days = 135 + Math.floor((rows.length * 1400) / DEATHS);
    // The arguments are worked out before add pushes its row, so the mrn carries the same number
    // as the entry's id. The age at death lies between 20 and 88 years of 365 days.
    add(sample.time(-days, dice.int(0, 23), dice.int(0, 59)), {
      person: {
        firstName,
        lastName,
        gender,
        name: `${firstName} ${lastName}`,
        mrn: `MRN${String(800_000 + rows.length)}`,
        dateOfBirth: `${sample.day(-days - dice.int(20, 88) * 365)}T00:00:00.000Z`,
      },
    });
  }
  return rows;
}

/** The newest of the register, of whom the hospital has a record. */
export function deathsWithRecord(sample: Sample): readonly DeathEntry[] {
  // Reads the finished register, not the patients alone, so the two without an entry do not
  // appear. The filter keeps the order of the table.
  const dead = new Set(
    sample
      .rows<Patient>('ehr/patients')
      .filter(isSampleDead)
      .map(each => each._id),
  );
  return sample.rows<DeathEntry>('ehr/deaths').filter(({ deceasedId }) => dead.has(deceasedId ?? ''));
}
