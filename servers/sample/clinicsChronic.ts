/*
 * Builds the register of chronic conditions, then the quarterly reviews and yearly checks that
 * hang on it. Conditions are derived from the free text in the patient's record, or drawn where
 * the text gives none. Reviews and checks read the conditions back from the stored rows and not
 * from the first function, so those rows must exist before either is called. All three join on the
 * enrolment, which can hold several conditions.
 */
import { type Dice, type Sample, sampleId } from '../kit/sample';
import type { StoredEnrolment } from '../shared/enrolments';
import { type Patient, yearsOf } from './patients';
import { departmentNamed } from './places';

/** A condition on the register of a patient. */
export interface ChronicCondition {
  _id: string;
  enrolmentId: string;
  condition: string;
  /** active, resolved */
  status: string;
  diagnosedOn?: string;
  medications?: string;
  targets?: Readonly<Record<string, number>>;
  voidedAt?: string;
  createdAt: string;
  [more: string]: unknown;
}

export interface ChronicReview {
  _id: string;
  enrolmentId: string;
  reviewedAt: string;
  [more: string]: unknown;
}

/**
 * Every pattern that matches counts, so a text with both hypertension and kidney disease gives two
 * conditions. Text that matches none is treated like an empty record.
 */
const KNOWN: readonly [text: RegExp, condition: string][] = [
  [/hypertension/i, 'hypertension'],
  [/diabetes/i, 'diabetes_type2'],
  [/asthma/i, 'asthma'],
  [/heart failure/i, 'heart_failure'],
  [/kidney/i, 'ckd'],
];

/**
 * The limit holds for each department, not for both together.
 */
const MOST = 60;

/** Whoever has a chronic condition in their record, and some who learnt of it at the clinic. */
export function chronicConditions(sample: Sample): ChronicCondition[] {
  const dice = sample.dice('chronic conditions');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  const enrolments = sample
    .rows<StoredEnrolment>('ehr/department-enrolments')
    .filter(each => each.status === 'active' && !patients.get(each.patientId)?.isDeceased);
  return ['Internal Medicine', 'Outpatients'].flatMap(name => {
    const { _id } = departmentNamed(name);
    const own = enrolments.filter(each => each.departmentId === _id);
    // Splits the department by whether the record has any text on chronic conditions, those with
    // text first.
    const [ill, well] = [true, false].map(isIll =>
      own.filter(({ patientId }) => Boolean(patients.get(patientId)?.chronicConditions) === isIll),
    );
    // Somebody without a known condition is taken only from the age of 40.
    const found = well!.filter(({ patientId }) => yearsOf(patients.get(patientId)!) >= 40);
    // The ill stand in front, so the limit cuts off the newly found before it touches them.
    return [...ill!, ...found].slice(0, MOST).flatMap((enrolment, index) => {
      const text = String(patients.get(enrolment.patientId)?.chronicConditions ?? '');
      const known = KNOWN.flatMap(([pattern, condition]) => (pattern.test(text) ? condition : []));
      // Without a match one condition is drawn, hypertension two times in three.
      const own = known.length > 0 ? known : [dice.pick(['hypertension', 'hypertension', 'diabetes_type2'])];
      // About a third get the other of the two commonest conditions as well. It may be there
      // already: with hypertension and diabetes both known, diabetes is added again, and the set
      // below removes the repeat so that no id occurs twice.
      if (dice.chance(0.35)) own.push(own.includes('hypertension') ? 'diabetes_type2' : 'hypertension');
      return [...new Set(own)].map(condition => ({
        _id: sampleId('chronic condition', `${name} ${index} ${condition}`),
        enrolmentId: enrolment._id,
        condition,
        status: 'active',
        diagnosedOn: dice.chance(0.85) ? sample.day(-dice.int(200, 3000)) : undefined,
        createdAt: enrolment.enrolledAt,
      }));
    });
  });
}

/** One of them was typed in mmol/L. */
const glucose = (dice: Dice, level: number) =>
  dice.chance(0.05) ? Math.round((level / 18) * 10) / 10 : Math.round(level);

/** Two years of reviews, each quarter; some patients have stayed away for long. */
export function chronicReviews(sample: Sample): ChronicReview[] {
  const dice = sample.dice('chronic reviews');
  // Gathers the conditions under their enrolment, because a review covers the whole patient and
  // not one condition.
  const byEnrolment = new Map<string, string[]>();
  for (const { enrolmentId, condition } of sample.rows<ChronicCondition>('ehr/ncd-conditions'))
    byEnrolment.set(enrolmentId, [...(byEnrolment.get(enrolmentId) ?? []), condition]);
  return [...byEnrolment].flatMap(([enrolmentId, conditions]) => {
    // A tenth have conditions but have never been reviewed.
    if (dice.chance(0.1)) return [];
    const isDiabetic = conditions.includes('diabetes_type2');
    // Drawn once for each patient, so that the reviews move around the same person's values and
    // the height stays the same.
    const [systolic, hba1c, weight, height] = [
      dice.int(128, 172),
      dice.int(60, 95) / 10,
      dice.int(52, 98),
      dice.int(150, 182),
    ];
    const smoking = dice.pick(['never', 'never', 'former', 'current']);
    // Days since the latest review. A visit is expected every 91 days, so 95 is just overdue and
    // 230 is someone who stayed away.
    const last = dice.pick([4, 20, 45, 60, 75, 95, 230]);
    return Array.from({ length: dice.int(2, 8) }, (_, index) => {
      // Position 0 is the latest review and each further one lies a quarter earlier: with 20 days
      // since the last, position 2 is 202 days back.
      const days = last + index * 91;
      // Raises the older pressures by up to 3 for each quarter, so values tend to improve towards
      // today. At position 4 that is 0, 4, 8 or 12; the latest review gets nothing added.
      const better = index * dice.int(0, 3);
      const sys = systolic + better + dice.int(-6, 6);
      // Fields appear only where they apply: sugar for diabetics, with hba1c at every second
      // review, peak flow for asthma, and habits at the latest review alone. Fasting glucose
      // follows hba1c, so 8.0 gives 95 + 3 × 28 = 179, or 9.9 when it is written in mmol/L. The
      // next date is 91 days after the review, so one of 95 days ago was due four days ago.
      return {
        _id: sampleId('chronic review', `${enrolmentId} ${index}`),
        enrolmentId,
        reviewedAt: sample.time(-days, 10, dice.int(0, 59)),
        reviewedByName: 'Daniel Temu',
        reviewedByEmail: 'doctor@velto.example',
        systolicBP: sys,
        diastolicBP: Math.round(sys * 0.61),
        heartRate: dice.int(62, 92),
        weightKg: weight + index,
        heightCm: height,
        ...(isDiabetic && { fastingGlucose: glucose(dice, 95 + (hba1c - 5) * 28) }),
        ...(isDiabetic && index % 2 === 0 && { hba1c: Math.round((hba1c + index * 0.15) * 10) / 10 }),
        ...(conditions.includes('asthma') && {
          asthmaControl: dice.pick(['well', 'partly', 'uncontrolled']),
          peakFlow: dice.int(280, 520),
        }),
        ...(index === 0 && {
          smoking,
          alcohol: dice.pick(['none', 'occasional', 'heavy']),
          physicalActivity: dice.pick(['active', 'some', 'inactive']),
        }),
        ...(index === 0 &&
          dice.chance(0.6) && {
            waistCircumference: dice.int(74, 112),
            totalCholesterol: dice.int(34, 72) / 10,
          }),
        adherence: dice.pick(['good', 'good', 'partial', 'poor']),
        conditionControl: Object.fromEntries(
          conditions
            .filter(each => each === 'heart_failure' || each === 'ckd')
            .map(each => [each, dice.pick(['controlled', 'uncontrolled'])]),
        ),
        counselling: { diet: dice.chance(0.6), salt: dice.chance(0.5), exercise: dice.chance(0.4) },
        notes: index === 0 && dice.chance(0.3) ? 'Forgets the evening tablets.' : undefined,
        nextReviewDate: sample.day(-days + 91),
      };
    });
  });
}

/** The yearly checks for complications; one was ordered and has no result yet. */
export function chronicChecks(sample: Sample): object[] {
  const dice = sample.dice('chronic checks');
  // A patient with three conditions has three rows but is checked once, hence the set.
  const enrolments = [
    ...new Set(sample.rows<ChronicCondition>('ehr/ncd-conditions').map(each => each.enrolmentId)),
  ];
  return enrolments.flatMap(enrolmentId =>
    ['eyes', 'feet', 'urine_acr', 'egfr', 'ecg'].flatMap(check => {
      // A check left out here has no row at all, which differs from one that is ordered and
      // waiting.
      if (dice.chance(0.35)) return [];
      const isWaiting = check === 'urine_acr' && dice.chance(0.3);
      // Only these two checks yield a number; eyes, feet and ecg have just a result.
      const value =
        check === 'egfr' ? dice.int(28, 110) : check === 'urine_acr' ? dice.int(5, 340) / 10 : undefined;
      const isFine = dice.chance(0.8);
      // The numbers decide where there is one: an egfr of 58 is abnormal and 60 normal, a
      // urine_acr of 2.9 normal and 3 abnormal. The other checks are normal four times in five.
      const isNormal = check === 'egfr' ? value! >= 60 : check === 'urine_acr' ? value! < 3 : isFine;
      // A waiting check carries the order's id and nothing else of the outcome; a finished one has
      // a result and date but no order.
      return {
        _id: sampleId('chronic check', `${enrolmentId} ${check}`),
        enrolmentId,
        check,
        value: isWaiting ? undefined : value,
        result: isWaiting ? undefined : isNormal ? 'normal' : 'abnormal',
        assessedAt: isWaiting ? undefined : sample.day(-dice.int(10, 520)),
        serviceRequestId: isWaiting ? sampleId('check order', enrolmentId) : undefined,
        createdAt: sample.time(-12, 11),
      };
    }),
  );
}
