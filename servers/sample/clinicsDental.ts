/*
 * Builds the dental charts, the films that belong to them and the measurements of the gums.
 * Patients come from the dental enrolments with their age, which decides which teeth they have and
 * what can be found. A chart is filled by taking teeth one after another out of a list, so later
 * findings fall on teeth still free. Films are made from the stored chart entries, so those must
 * exist first; gum charts need only the patients.
 */
import { type Dice, type Sample, sampleId } from '../kit/sample';
import type { StoredEnrolment } from '../shared/enrolments';
import type { SampleFile } from './files';
import { type Patient, yearsOf } from './patients';
import { departmentNamed } from './places';

/** A finding on a tooth, or a procedure that is planned or done. */
export interface DentalEntry {
  _id: string;
  enrolmentId: string;
  kind: 'finding' | 'procedure';
  code: string;
  /** Missing for what is done to all teeth. */
  toothNumber?: number;
  surfaces: string[];
  recordedAt: string;
  /** Procedures: planned, in_progress, done. */
  status?: string;
  estimatedCost?: number;
  visitNumber?: number;
  completedAt?: string;
  voidedAt?: string;
  voidReason?: string;
  xrayStudyId?: string;
  [more: string]: unknown;
}

export interface PeriodontalRow {
  _id: string;
  enrolmentId: string;
  recordedAt: string;
  notes?: string;
  measurements: Readonly<Record<string, ToothGums>>;
  [more: string]: unknown;
}

export interface ToothGums {
  /** At DB, B, MB, DL, L, ML. */
  pd?: (number | null)[];
  /**
   * Here and in bop the positions are the same six as in pd.
   */
  recession?: (number | null)[];
  bop?: boolean[];
  mobility?: number;
  furcation?: number;
  debris?: number;
  calculus?: number;
}

/**
 * Numbers teeth by quadrant and place: quadrant 1 with eight teeth gives 11 to 18. The last digit
 * is thus the place counted from the middle, and the rules below test it with % 10.
 */
const inQuadrants = (quadrants: readonly number[], most: number) =>
  quadrants.flatMap(quadrant => Array.from({ length: most }, (_, at) => quadrant * 10 + at + 1));
export const PERMANENT = inQuadrants([1, 2, 3, 4], 8);
const PRIMARY = inQuadrants([5, 6, 7, 8], 5);
/**
 * Debris and calculus are scored on these six teeth only.
 */
export const OHIS_TEETH = [16, 11, 26, 36, 31, 46];

/**
 * Ended enrolments are included, as their charts remain. The position is fixed before any patient
 * is skipped, so ids do not depend on who has a chart.
 */
const patientsOf = (sample: Sample) => {
  const { _id } = departmentNamed('Dental');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  return sample
    .rows<StoredEnrolment>('ehr/department-enrolments')
    .filter(each => each.departmentId === _id)
    .map((enrolment, index) => ({ enrolment, index, years: yearsOf(patients.get(enrolment.patientId)!) }));
};

const PRICES: Readonly<Record<string, number>> = {
  filling: 70,
  root_canal: 210,
  extraction: 45,
  scaling: 60,
};

function chart(sample: Sample, dice: Dice, enrolment: StoredEnrolment, index: number, years: number) {
  // A fresh array, because take removes teeth from it and must not eat into the shared lists. From
  // 6 to 12 years the mouth is mixed: 12 first teeth with places 3 to 5, and 12 permanent ones
  // with places 1, 2 and 6.
  const teeth = [
    ...(years < 6
      ? PRIMARY
      : years < 13
        ? [
            ...PRIMARY.filter(each => each % 10 > 2),
            ...PERMANENT.filter(each => [1, 2, 6].includes(each % 10)),
          ]
        : PERMANENT),
  ];
  const rows: DentalEntry[] = [];
  const day = () => -dice.int(1, 700);
  // The default date is drawn anew at each call that gives none. The id counts the rows so far, so
  // it is unique within the chart, and the entry is spread last so that its surfaces replace the
  // empty list.
  const add = (entry: Partial<DentalEntry> & Pick<DentalEntry, 'kind' | 'code'>, at = day()) => {
    const _id = sampleId('dental entry', `${index} ${rows.length}`);
    rows.push({
      _id,
      id: _id,
      enrolmentId: enrolment._id,
      surfaces: [],
      recordedAt: sample.time(at, 9, dice.int(0, 59)),
      ...entry,
    });
  };
  // Removes the tooth it returns, so a missing tooth cannot also be filled or decayed. An adult
  // loses at most 4 + 4 + 1 + 3 = 12 of 32 and a small child 8 of 20, so the list does not run
  // out.
  const take = () => teeth.splice(dice.int(0, teeth.length - 1), 1)[0]!;
  // Places 1 to 3 are front teeth and get I, those behind get O. Four in ten have a second
  // surface.
  const surfacesOf = (tooth: number) => [
    tooth % 10 <= 3 ? 'I' : 'O',
    ...(dice.chance(0.4) ? [dice.pick(['M', 'D', 'B'])] : []),
  ];
  for (let n = dice.int(0, years > 30 ? 4 : 1); n > 0; n--)
    add({ kind: 'finding', code: 'missing', toothNumber: take() });
  for (let n = dice.int(0, 4); n > 0; n--) {
    const toothNumber = take();
    add({
      kind: 'finding',
      code: dice.pick(['filling', 'filling', 'sealant']),
      toothNumber,
      surfaces: surfacesOf(toothNumber),
    });
  }
  if (years > 25 && dice.chance(0.3))
    add({ kind: 'finding', code: dice.pick(['crown', 'root_filled']), toothNumber: take() });
  for (let n = dice.int(0, 3); n > 0; n--) {
    const toothNumber = take();
    const surfaces = surfacesOf(toothNumber);
    // Kept in a variable because the plan is dated one day after the finding. The latest finding
    // is two days old, so the plan still lies in the past.
    const found = -dice.int(2, 120);
    const film = dice.chance(0.4)
      ? `dental/${sampleId('dental film', `${index} ${toothNumber}`)}.png`
      : undefined;
    add({ kind: 'finding', code: 'caries', toothNumber, surfaces, xrayStudyId: film }, found);
    // The decay stays on the chart, but nothing is planned for a patient whose enrolment is not
    // active, nor for three in ten of the others.
    if (enrolment.status !== 'active' || dice.chance(0.3)) continue;
    const code = dice.pick(['filling', 'filling', 'root_canal', 'extraction']);
    const status = dice.chance(0.2) ? 'in_progress' : 'planned';
    const visitNumber = dice.chance(0.8) ? dice.int(1, 2) : undefined;
    add(
      { kind: 'procedure', code, toothNumber, surfaces, status, estimatedCost: PRICES[code], visitNumber },
      found + 1,
    );
  }
  if (dice.chance(0.5)) {
    // One date for both fields, so that the scaling is recorded on the day it was done. It names
    // no tooth, as it is for all of them.
    const at = -dice.int(1, 60);
    add(
      {
        kind: 'procedure',
        code: 'scaling',
        status: 'done',
        estimatedCost: 60,
        completedAt: sample.time(at, 10),
      },
      at,
    );
  }
  return rows;
}

/** A tenth of the patients have not been charted yet, and no small child. */
export function dentalEntries(sample: Sample): DentalEntry[] {
  const dice = sample.dice('dental entries');
  return patientsOf(sample).flatMap(({ enrolment, index, years }) =>
    dice.chance(0.1) || years < 3 ? [] : chart(sample, dice, enrolment, index, years),
  );
}

/**
 * Makes one film for each entry that names one, with the same text as its key, so the entry leads
 * to its picture. The position among all entries tells the drawings apart.
 */
export const dentalFilms = (sample: Sample): object[] =>
  sample.rows<DentalEntry>('ehr/dental-entries').flatMap(({ xrayStudyId }, index) =>
    xrayStudyId
      ? {
          _id: sampleId('film', xrayStudyId),
          key: xrayStudyId,
          facilityId: departmentNamed('Dental').facilityId,
          drawing: { film: index } satisfies SampleFile['drawing'],
        }
      : [],
  );

/**
 * Illness is the chance that this tooth is bad. A healthy one has depths of 1 to 3 and no other
 * sign of disease; a bad one 3 to 7, with bleeding possible only where the depth is above 3.
 * Looseness is limited to places 1 and 2, and furcation to places from 6 on.
 */
function gumsOf(dice: Dice, tooth: number, illness: number): ToothGums {
  const isBad = dice.chance(illness);
  const pd = Array.from({ length: 6 }, () => (isBad ? dice.int(3, 7) : dice.int(1, 3)));
  return {
    pd,
    ...(isBad && {
      recession: pd.map(() => dice.int(0, 2)),
      bop: pd.map(depth => depth > 3 && dice.chance(0.7)),
    }),
    ...(isBad && tooth % 10 < 3 && dice.chance(0.3) && { mobility: 1 }),
    ...(isBad && tooth % 10 > 5 && dice.chance(0.3) && { furcation: 1 }),
    ...(OHIS_TEETH.includes(tooth) && { debris: dice.int(0, 2), calculus: dice.int(0, 2) }),
  };
}

/** Every third adult, some of them twice. */
export function periodontalCharts(sample: Sample): PeriodontalRow[] {
  const dice = sample.dice('periodontal charts');
  return patientsOf(sample).flatMap(({ enrolment, index, years }) => {
    if (years < 16 || dice.chance(0.6)) return [];
    // Drawn once for each patient, so both charts tell of the same mouth. At 0.4 about 11 of the
    // 28 teeth are bad, at 0 none.
    const illness = dice.pick([0, 0.1, 0.4]);
    // The second chart is 180 days older, so it is 190 to 330 days back against 10 to 150 for the
    // first, and the two cannot change places. Teeth with place 8 are not measured, which leaves
    // 28.
    return Array.from({ length: dice.int(1, 2) }, (_, at) => ({
      _id: sampleId('periodontal chart', `${index} ${at}`),
      enrolmentId: enrolment._id,
      recordedAt: sample.time(-dice.int(10, 150) - at * 180, 9, 30),
      notes: at === 0 && illness > 0.3 ? 'Shown how to clean between the teeth.' : undefined,
      measurements: Object.fromEntries(
        PERMANENT.filter(tooth => tooth % 10 < 8).map(tooth => [tooth, gumsOf(dice, tooth, illness)]),
      ),
    }));
  });
}
