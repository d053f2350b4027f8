/*
 * Makes up the records of the ART clinic for a sample: visits, lab results, followed infants,
 * partners and due appointments. Every generator starts from waysOf, which joins the clinic's
 * enrolments with the treatment that artTreatments draws for each client number. As waysOf runs
 * afresh for each of them, the rows of one client agree only while the dice named 'art clinic'
 * repeat the same sequence.
 */
import { type Dice, type Sample, sampleId } from '../kit/sample';
import { pregnancies } from './clinicsBoards';
import { clientsOf } from './clinicsSti';
import type { Patient } from './patients';
import { departmentNamed } from './places';

export interface HivVisitRow {
  _id: string;
  enrolmentId: string;
  visitDate: string;
  visitType: string;
  regimenCode?: string | null;
  daysDispensed?: number | null;
  nextAppointment?: string | null;
  tbSymptoms?: readonly string[];
  weightKg?: number | null;
  eacSession?: number | null;
  signedAt?: string;
  voided?: boolean;
  prescriptionIds?: string[];
  updatedAt: string;
  /**
   * Lets hivVisits add fields that are not typed here, such as whoStage and adherence.
   */
  [more: string]: unknown;
}

export interface HivLabRow {
  _id: string;
  enrolmentId: string;
  test: string;
  sampleDate: string;
  valueNum?: number;
  belowLimit?: boolean;
  result?: string;
  serviceRequestId?: string;
  lisTestCode?: string;
  lisValue?: string;
  observationId?: string;
  needsReview?: boolean;
  resultSource?: string;
  voided?: boolean;
  [more: string]: unknown;
}

export interface ExposedInfantRow {
  _id: string;
  enrolmentId: string;
  name: string;
  dob: string;
  tests: { kind: string; sampleDate: string; result?: string | null }[];
  outcome?: string | null;
  voided?: boolean;
  [more: string]: unknown;
}

export interface IndexContactRow {
  _id: string;
  enrolmentId: string;
  name: string;
  relationship: string;
  phone?: string | null;
  voided?: boolean;
  [more: string]: unknown;
}

/** The way of one client: since when, what was measured, and how long ago an appointment was missed. */
interface Way extends Treatment {
  enrolmentId: string;
  index: number;
  patient: Patient;
  isActive: boolean;
}

interface Treatment {
  /** Months on treatment; 0 for not yet. */
  months: number;
  /** The next appointment, in days from today. */
  due: number;
  /** The latest viral load: how many days ago, and copies. */
  load?: { days: number; copies: number };
}

/** How the treatment of the clinic's clients has gone, in the order of their numbers. */
export function artTreatments(sample: Sample, clients: number): Treatment[] {
  // How many draws a client uses depends on the outcome of earlier ones, so an added or moved draw
  // can change every client after it.
  const dice = sample.dice('art clinic');
  return Array.from({ length: clients }, () => {
    const months = dice.chance(0.05) ? 0 : dice.chance(0.1) ? dice.int(1, 5) : dice.int(8, 70);
    // Below zero is a missed appointment: 9 percent are 30 to 95 days late, 8 percent of the
    // others up to 20 days. The bound put on it below keeps a miss at least 30 days after the
    // start: with 3 months and a draw of -95, due becomes -60, as treatment began 90 days ago.
    const drawn = dice.chance(0.09)
      ? -dice.int(30, 95)
      : dice.chance(0.08)
        ? -dice.int(1, 20)
        : dice.int(1, 85);
    const isTested = months > 5 && dice.chance(0.87);
    // Drawn for untested clients as well, whose number is then dropped. hivLabs writes 0 as a load
    // below the limit.
    const copies = dice.chance(0.07) ? dice.int(1200, 48_000) : dice.chance(0.1) ? dice.int(60, 900) : 0;
    return {
      months,
      // Nobody has missed an appointment before the first visit.
      due: Math.max(drawn, Math.min(0, 30 - 30 * months)),
      ...(isTested && { load: { days: dice.int(20, 330), copies } }),
    };
  });
}

/**
 * The number from clientsOf is a position in the same list whose length artTreatments gets, so
 * each lookup finds its treatment.
 */
function waysOf(sample: Sample): Way[] {
  const clients = clientsOf(sample, 'ART Clinic');
  const treatments = artTreatments(sample, clients.length);
  return clients.map(({ enrolment, index, patient }) => ({
    enrolmentId: enrolment._id,
    index,
    patient,
    isActive: enrolment.status === 'active',
    ...treatments[index]!,
  }));
}

const weightOf = (dice: Dice) => dice.int(48, 82);

export function hivVisits(sample: Sample): HivVisitRow[] {
  const dice = sample.dice('art visits');
  return waysOf(sample).flatMap(({ enrolmentId, patient, months, due }) => {
    const weight = weightOf(dice);
    const isWoman = patient.gender === 'female';
    const visit = (
      name: string,
      day: number,
      next: number | null,
      more: { visitType: string; [more: string]: unknown },
    ) => ({
      _id: sampleId('hiv visit', `${enrolmentId} ${name}`),
      enrolmentId,
      visitDate: sample.day(day),
      nextAppointment: next === null ? null : sample.day(next),
      tbSymptoms: [],
      sideEffects: [],
      whoStage: dice.int(1, 2),
      adherence: dice.chance(0.8) ? 'good' : 'fair',
      ctxDispensed: false,
      tptDispensed: false,
      ...(isWoman && { pregnant: false, breastfeeding: false }),
      signedAt: sample.time(day, 11, dice.int(0, 59)),
      updatedAt: sample.time(day, 11),
      ...more,
    });
    // A client not yet on treatment has had one visit, without a regimen. Here due is never below
    // 0, so the appointment lies after the visit.
    if (months === 0)
      return [visit('first', -dice.int(2, 9), due, { visitType: 'clinical', weightKg: weight })];
    const regimenCode = dice.chance(0.9) ? 'TLD' : 'ABC3TCDTG';
    const start = -months * 30;
    const dispensed = { regimenCode, daysDispensed: 90, prescriptionIds: [] };
    // The last visit was three months before the appointment, but never after today.
    const last = Math.min(due - 90, -1);
    // Going back in steps of 91 days may pass the start, so whatever is not after it is dropped.
    // With 5 months and due 30, start is -150 and last -60; -242 and -151 fall away and two visits
    // are left. With 2 months and due 10, last would be -80, so only the start at -60 stays.
    const days = [start, last - 182, last - 91, last].filter(
      (day, at, all) => at === 0 || (day > start && day > all[at - 1]!),
    );
    // Each visit names the following one as its appointment and the latest names due, the day that
    // withArtAppointments uses too.
    return days.map((day, at) =>
      visit(String(at), day, at === days.length - 1 ? due : days[at + 1]!, {
        ...dispensed,
        visitType: at % 2 === 0 ? 'clinical' : 'refill',
        weightKg: weight + at,
        ...(at === 0 && { heightCm: dice.int(152, 180) }),
      }),
    );
  });
}

export function hivLabs(sample: Sample): HivLabRow[] {
  return waysOf(sample).flatMap(({ enrolmentId, index, months, load }) => {
    const row = (name: string, test: string, day: number, more: object) => ({
      _id: sampleId('hiv lab', `${enrolmentId} ${name}`),
      enrolmentId,
      test,
      sampleDate: sample.day(day),
      resultSource: 'lis',
      ...more,
    });
    // A count of 0 is stored as 20 with belowLimit set, so the number has to be read together with
    // that flag.
    const value = (copies: number) =>
      copies === 0 ? { valueNum: 20, belowLimit: true } : { valueNum: copies, belowLimit: false };
    const start = -months * 30;
    // The CD4 count follows from the client's number and lies between 180 and 679: number 14 gives
    // 518, 18 after the remainder, so 198. The earlier load is at most 695 days old, which is
    // still within treatment, since it takes at least 25 months, or 750 days.
    return [
      ...(months > 0 ? [row('cd4', 'cd4', start, { valueNum: 180 + ((index * 37) % 500) })] : []),
      ...(load ? [row('load', 'viral_load', -load.days, value(load.copies))] : []),
      ...(load && months > 24
        ? [row('load before', 'viral_load', -load.days - 365, value(index % 5 === 0 ? 15_400 : 0))]
        : []),
    ];
  });
}

/** Whose pregnancy or birth the maternity clinic knows has no other child of these weeks. */
function mothers(sample: Sample) {
  const known = new Set(pregnancies(sample).map(({ patientId }) => patientId));
  return waysOf(sample).filter(
    ({ patient, isActive, months }) =>
      patient.gender === 'female' && isActive && months > 8 && !known.has(patient._id),
  );
}

/** Some mothers of the clinic have a child who is followed; one of them has twins. */
export function exposedInfants(sample: Sample): ExposedInfantRow[] {
  const dice = sample.dice('exposed infants');
  return mothers(sample)
    .filter((_, at) => at % 4 === 0)
    .flatMap(({ enrolmentId, patient }, at) => {
      // The position counts the chosen mothers only, so the ages take turns and the second one,
      // with 9 weeks, has the twins.
      const weeks = [3, 9, 20, 44, 70][at % 5]!;
      const names = at === 1 ? ['Baby one', 'Baby two'] : ['Baby'];
      // Sex and weight are drawn for each twin. The test is 43 days after birth, hence the limit
      // of 7 weeks: at 9 weeks it was 20 days ago, at 3 weeks it would lie 22 days ahead.
      return names.map(name => ({
        _id: sampleId('infant', `${enrolmentId} ${name}`),
        enrolmentId,
        dob: sample.day(-weeks * 7),
        name: `${name} ${patient.lastName}`,
        sex: dice.pick(['F', 'M']),
        birthWeightKg: dice.int(26, 36) / 10,
        feeding: 'breast',
        prophylaxis: 'nvp',
        prophylaxisStart: sample.day(-weeks * 7),
        tests:
          weeks > 7 ? [{ kind: 'pcr', sampleDate: sample.day(-weeks * 7 + 43), result: 'negative' }] : [],
      }));
    });
}

export function indexContacts(sample: Sample): IndexContactRow[] {
  const dice = sample.dice('index contacts');
  return waysOf(sample)
    .filter(({ index }) => index % 3 === 0)
    .map(({ enrolmentId, patient }) => {
      const isTold = dice.chance(0.6);
      const days = dice.int(10, 200);
      const day = sample.day(-days);
      return {
        _id: sampleId('index contact', enrolmentId),
        enrolmentId,
        createdAt: sample.time(-days, 10),
        relationship: 'partner',
        name: `${patient.gender === 'female' ? 'Simon' : 'Ruth'} ${patient.lastName}`,
        phone: dice.chance(0.6) ? `+675 7${dice.int(100, 999)} ${dice.int(1000, 9999)}` : null,
        ...(isTold
          ? {
              notified: true,
              notifiedDate: day,
              tested: true,
              testedDate: day,
              result: dice.pick(['negative', 'negative', 'positive']),
            }
          : { notified: false, tested: false }),
      };
    });
}

/**
 * Rows of this department among the others are dropped before the clinic's own are added, so the
 * two sources never mix.
 */
const artClinic = () => departmentNamed('ART Clinic')._id;

/** The clinic's appointments are its follow-ups: whoever missed one is late in every list of the department. */
export const withArtAppointments = (sample: Sample, others: object[]): object[] => [
  ...others.filter(each => (each as { departmentId?: string }).departmentId !== artClinic()),
  ...waysOf(sample)
    .filter(({ isActive }) => isActive)
    .map(({ enrolmentId, due }) => ({
      _id: sampleId('art appointment', enrolmentId),
      enrolmentId,
      departmentId: artClinic(),
      dueAt: sample.time(due, 9),
      type: 'visit',
      notes: 'ART appointment',
      status: 'due',
    })),
];
