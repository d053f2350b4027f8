/*
 * Makes the records that specialist clinics keep about their patients: pregnancies,
 * questionnaires, risk, screening, contraception, growth and eyes. Each exported function opens a
 * dice of its own, asks patientsIn for the living, actively enrolled patients of one department,
 * and drops some by age, chance or position. What remains is tied back to the enrolment through
 * of, except growth, which belongs to the patient. Pregnancies and growth also read the register
 * of births, so those rows have to be there first. Dates count in days from the sample's today,
 * negative for the past.
 */
import { TERM_DAYS } from '#core/clinical/pregnancy';
import { addDays, daysBetween } from '#core/kit/dates';
import { type Dice, type Sample, sampleId } from '../kit/sample';
import type { StoredEnrolment } from '../shared/enrolments';
import { ANC_WEEKS, type Pregnancy } from '../shared/maternity';
import type { PsychMeasure, RiskAssessment } from '../shared/mentalHealth';
import type { BirthEntry } from './births';
import { usualWeight } from './childDoses';
import { type Patient, yearsOf } from './patients';
import { departmentNamed } from './places';

/** The active patients of a department, with who they are. */
function patientsIn(sample: Sample, department: string) {
  // Enrolments point at the department's id, so the name is resolved first.
  const { _id } = departmentNamed(department);
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  return sample
    .rows<StoredEnrolment>('ehr/department-enrolments')
    .filter(each => each.departmentId === _id && each.status === 'active')
    .flatMap(enrolment => {
      // An enrolment is dropped if its patient has no row or has died. Callers use the position in
      // the resulting list for ids and for patterns such as every sixth, so a change to this
      // filter shifts their rows too.
      const patient = patients.get(enrolment.patientId);
      return patient && !patient.isDeceased ? [{ enrolment, patient }] : [];
    });
}

/**
 * Carries the enrolment's own _id over as enrolmentId, so spreading this into a row leaves the
 * row's _id alone.
 */
const of = ({ _id, patientId }: StoredEnrolment) => ({ enrolmentId: _id, patientId });

/**
 * Weeks is how far the pregnancy has come, and each contact is dated back from there. At 20 weeks,
 * the contact of week 12 lies 56 days back, less up to four days.
 */
function contacts(sample: Sample, dice: Dice, weeks: number) {
  // A contact planned for the present week has not taken place yet, hence strictly less. As whole
  // weeks are at least seven days apart, the four days of scatter cannot push a visit into the
  // future.
  const done = ANC_WEEKS.filter(week => week < weeks);
  // Some came once and stayed away.
  const kept = dice.chance(0.25) ? done.slice(0, 1) : done;
  return kept.map((week, at) => {
    // About one visit in twenty shows a raised pressure. The lower value follows the upper, so 150
    // gives 93.
    const systolic = dice.chance(0.05) ? dice.int(140, 168) : dice.int(98, 132);
    // The random number in the id keeps visits of different women apart. Weeks and position alone
    // would repeat, since all who have delivered are put at 39 weeks.
    return {
      id: sampleId('anc visit', `${weeks} ${at} ${dice.int(0, 1e9)}`),
      visitDate: sample.day(-(weeks - week) * 7 + dice.int(0, 4)),
      bloodPressureSystolic: systolic,
      bloodPressureDiastolic: Math.round(systolic * 0.62),
      weightKg: 54 + at * 2 + dice.int(0, 6),
      fetalHeartRateBpm: week > 18 ? dice.int(124, 156) : undefined,
    };
  });
}

/** Of whom the register of births tells that her child is born, she expects none: the two are one pregnancy. */
function asRegistered(sample: Sample) {
  // Keeps the latest birth for each mother. The dates are compared as strings, and an entry with
  // no date becomes empty text, which is never later than anything and so is left out.
  const bornOf = new Map<string, string>();
  for (const { motherId, dateOfBirth, dateOfDelivery } of sample.rows<BirthEntry>('ehr/births')) {
    const at = dateOfBirth ?? dateOfDelivery ?? '';
    if (motherId && at > (bornOf.get(motherId) ?? '')) bornOf.set(motherId, at);
  }
  // The register is read once, and the function returned here is then applied to each pregnancy.
  return (pregnancy: Pregnancy): Pregnancy => {
    const bornAt = bornOf.get(pregnancy.patientId) ?? '';
    // A birth counts only for an active pregnancy, and only if it came after the last period; an
    // earlier one belongs to a previous child. A woman without a birth has empty text here, which
    // also leaves her pregnancy as it was.
    if (pregnancy.status !== 'active' || bornAt <= (pregnancy.lastMenstrualPeriod ?? '')) return pregnancy;
    const bornOn = bornAt.slice(0, 10);
    // The due date becomes the day of birth, so the visits are moved by the distance between the
    // two and keep their place in the pregnancy.
    const later = daysBetween(pregnancy.estimatedDeliveryDate, bornOn);
    return {
      ...pregnancy,
      status: 'delivered',
      inLabour: undefined,
      estimatedDeliveryDate: bornOn,
      lastMenstrualPeriod: addDays(bornOn, -TERM_DAYS),
      ancVisits: pregnancy.ancVisits.map(visit => ({
        ...visit,
        visitDate: addDays(visit.visitDate, later),
      })),
      delivery: { deliveredAt: bornAt, mode: 'vaginal', pph: 'none' },
      closedAt: bornAt,
    };
  };
}

/** Women in every week, and some who have given birth lately. */
export function pregnancies(sample: Sample): Pregnancy[] {
  const dice = sample.dice('pregnancies');
  // Both bounds are on age in years, so a woman of 45 is in and one of 46 is out.
  const women = patientsIn(sample, 'Obstetrics & Gynaecology').filter(
    ({ patient }) => patient.gender === 'female' && yearsOf(patient) >= 15 && yearsOf(patient) < 46,
  );
  const registered = asRegistered(sample);
  // At most 56 women, fewer if the department has fewer. Ids go by position in this list.
  const made = women.slice(0, 56).map(({ enrolment }, index): Pregnancy => {
    // Earlier births. Gravida adds one for this pregnancy and sometimes another for one that did
    // not end in a birth: para 2 gives gravida 3 or 4. An earlier caesarean is possible only with
    // para above 0.
    const para = dice.pick([0, 0, 1, 1, 2, 2, 3, 4, 5]);
    const common = {
      _id: sampleId('pregnancy', index),
      ...of(enrolment),
      gravida: para + 1 + dice.int(0, 1),
      para,
      isTwins: dice.chance(0.04),
      hadCaesarean: para > 0 && dice.chance(0.12),
    };
    // Positions 5, 11, 17 and so on have given birth; the others are still expecting, unless the
    // register says otherwise.
    const delivered = index % 6 === 5;
    // Steps of 7 modulo 37 reach each week from 6 to 42 once in 37 women, because the two numbers
    // share no factor. Position 0 is in week 6, position 1 in week 13, position 6 in week 11.
    const weeks = delivered ? 39 : 6 + ((index * 7) % 37);
    const since = delivered ? dice.int(1, 40) : 0;
    // Days until week 40, negative once it has passed. Someone who gave birth 10 days ago at 39
    // weeks was due 7 - 10 = -3, three days ago. Her last period is then 283 days back, which puts
    // the birth 273 days, or 39 weeks, after it.
    const dueIn = (40 - weeks) * 7 - since;
    const visits = contacts(sample, dice, weeks);
    // The two ranges leave a gap around 500, the limit for pph below, so a heavy draw is always
    // primary and an ordinary one none. It is drawn for every woman but written only for those who
    // delivered.
    const loss = dice.chance(0.15) ? dice.int(550, 1300) : dice.int(150, 450);
    return {
      ...common,
      status: delivered ? 'delivered' : 'active',
      estimatedDeliveryDate: sample.day(dueIn),
      lastMenstrualPeriod: sample.day(dueIn - 280),
      ancVisits: visits,
      ...(!delivered && weeks >= 38 && dice.chance(0.3) && { inLabour: true }),
      ...(delivered && {
        delivery: {
          deliveredAt: sample.time(-since, dice.int(1, 22), 20),
          mode: dice.pick(['vaginal', 'vaginal', 'vaginal', 'caesarean', 'vacuum']),
          pph: loss >= 500 ? 'primary' : 'none',
          estimatedBloodLoss: loss,
        },
        babies: common.isTwins ? 2 : 1,
        postnatalObservations: dice.int(1, 5),
        closedAt: sample.time(-since, 23),
      }),
    };
  });
  // Comes last because it compares a finished pregnancy, with its dates and visits, against the
  // register.
  return made.map(registered);
}

/**
 * Answers scatter evenly about the level and are held between 0 and 3. A draw of 0.5 cancels out
 * and gives the level itself, so 1.2 becomes 1; level 3.2 with a draw of 0.9 comes to 3.76, rounds
 * to 4 and is cut to 3.
 */
const scale = (dice: Dice, items: number, level: number) =>
  Array.from({ length: items }, () => Math.min(3, Math.max(0, Math.round(level + dice.next() * 1.4 - 0.7))));

/** Most were asked twice; a few have thoughts of harming themselves. */
export function psychMeasures(sample: Sample): PsychMeasure[] {
  const dice = sample.dice('psych measures');
  return patientsIn(sample, 'Mental Health').flatMap(({ enrolment }, index) => {
    // Positions 6, 13, 20 and so on have never been asked, so the board also has patients without
    // any measure.
    if (index % 7 === 6) return [];
    // One level for both questionnaires, so that a patient who scores high on one tends to score
    // high on the other.
    const level = dice.next() * 2.8;
    const hurts = index % 8 === 1;
    return ['phq9', 'gad7'].flatMap(instrument =>
      Array.from({ length: dice.int(1, 3) }, (_, at) => {
        // Position 0 is the latest round. Each earlier one is 0.4 higher in level and 45 days
        // further back, so scores tend to fall towards today.
        const answers = scale(dice, instrument === 'phq9' ? 9 : 7, level + at * 0.4 - 0.3);
        // The ninth answer is the one about self-harm and is overwritten on every phq9. It is
        // above 0 only in the latest round of positions such as 1, 9 and 17; a high level alone
        // must not set it.
        if (instrument === 'phq9') answers[8] = hurts && at === 0 ? dice.int(1, 3) : 0;
        return {
          _id: sampleId('psych measure', `${index} ${instrument} ${at}`),
          ...of(enrolment),
          instrument,
          answers,
          administeredOn: sample.day(-dice.int(1, 12) - at * 45),
        };
      }),
    );
  });
}

export function riskAssessments(sample: Sample): RiskAssessment[] {
  const dice = sample.dice('psych risk');
  return patientsIn(sample, 'Mental Health').flatMap(({ enrolment }, index) => {
    if (dice.chance(0.5)) return [];
    const riskToSelf = dice.pick(['none', 'low', 'low', 'medium', 'high']);
    // Drawn once, because the assessment and its creation have to fall on the same day.
    const days = dice.int(20, 70);
    // Overall repeats the risk to self, as the other risks are none. Only a high risk brings a
    // safety plan, and a review date can lie up to nine days back, which makes it overdue.
    return {
      _id: sampleId('risk assessment', index),
      ...of(enrolment),
      assessedOn: sample.day(-days),
      createdAt: sample.time(-days, 11),
      riskToSelf,
      overall: riskToSelf,
      riskToOthers: 'none',
      selfNeglect: 'none',
      safetyPlan: riskToSelf === 'high',
      nextReviewOn: riskToSelf === 'none' ? undefined : sample.day(dice.int(-9, 40)),
    };
  });
}

export interface CervicalScreen {
  _id: string;
  enrolmentId: string;
  method: string;
  cytology?: string;
  result: string;
  screenedOn: string;
  /**
   * Set only for some positive results.
   */
  treatedOn?: string;
  [more: string]: unknown;
}

export function cervicalScreens(sample: Sample): CervicalScreen[] {
  const dice = sample.dice('cervical screens');
  return patientsIn(sample, "Women's Clinic").flatMap(({ enrolment }, index) => {
    if (dice.chance(0.3)) return [];
    const method = dice.pick(['hpv', 'via', 'pap']);
    const isPositive = dice.chance(0.2);
    // A positive screen is at least 10 days old and its treatment 5, so treatment comes after the
    // finding. Negative ones reach back 1,900 days, over five years.
    return {
      _id: sampleId('cervical screen', index),
      ...of(enrolment),
      method,
      cytology: method === 'pap' && isPositive ? dice.pick(['lsil', 'hsil']) : undefined,
      result: isPositive ? 'positive' : 'negative',
      screenedOn: sample.day(-dice.int(10, isPositive ? 90 : 1900)),
      treatedOn: isPositive && dice.chance(0.3) ? sample.day(-5) : undefined,
    };
  });
}

export interface FamilyPlanning {
  _id: string;
  enrolmentId: string;
  method: string;
  nextDueOn: string;
  [more: string]: unknown;
}

export function familyPlanning(sample: Sample): FamilyPlanning[] {
  const dice = sample.dice('family planning');
  // Women over 48 are left out before chance is asked, so they use up no draw. A next date up to
  // 20 days back stands for someone who is late.
  return patientsIn(sample, "Women's Clinic").flatMap(({ enrolment, patient }, index) =>
    yearsOf(patient) > 48 || dice.chance(0.35)
      ? []
      : {
          _id: sampleId('family planning', index),
          ...of(enrolment),
          method: dice.pick(['injection', 'injection', 'implant', 'pill', 'coil']),
          nextDueOn: sample.day(dice.int(-20, 60)),
        },
  );
}

/** As the growth log of every child holds it. */
export interface ChildMeasurement {
  _id: string;
  patientId: string;
  recordedAt: string;
  /** In centimetres. */
  muac?: number;
  /** In kilograms. */
  weight?: number;
  [more: string]: unknown;
}

export function childMeasurements(sample: Sample): ChildMeasurement[] {
  const dice = sample.dice('child measurements');
  // Whoever was born here is weighed since then.
  const bornHere = new Set(
    sample.rows<{ childPatientId?: string }>('ehr/births').map(each => each.childPatientId),
  );
  return patientsIn(sample, 'Paediatrics').flatMap(({ enrolment, patient }, index) => {
    // A child under about four months has no log here, since the earlier of two measurements could
    // fall before the birth.
    if (dice.chance(0.2) || yearsOf(patient) < 0.3) return [];
    const weight = usualWeight(yearsOf(patient));
    // Position 0 is the recent measurement and 1 the earlier. With 70 days added, the earlier is
    // 72 to 130 days old and cannot overtake the recent one. For a usual 12 kg most children had
    // 11.5 before, and every sixth had 12.7 and has lost weight. The arm is drawn in millimetres
    // and divided, so 118 gives 11.8 cm.
    return [0, 1].map(at => ({
      _id: sampleId('child measurement', `${index} ${at}`),
      patientId: enrolment.patientId,
      facilityId: enrolment.facilityId,
      recordedAt: sample.time(-dice.int(2, 60) - at * 70, 10),
      muac:
        yearsOf(patient) < 5
          ? Math.round(dice.chance(0.18) ? dice.int(108, 124) : dice.int(128, 165)) / 10
          : undefined,
      // Some have lost weight since the last time.
      weight: bornHere.has(patient._id)
        ? undefined
        : Math.round((weight - at * (index % 6 === 0 ? -0.7 : 0.5)) * 10) / 10,
    }));
  });
}

export interface EyeExam {
  _id: string;
  enrolmentId: string;
  examinedOn: string;
  /**
   * Missing when the pressure of that eye was not measured.
   */
  iopRight?: number;
  iopLeft?: number;
  /** WHO category on presenting acuity in the better eye. */
  impairment: string;
  [more: string]: unknown;
}

export function eyeExams(sample: Sample): EyeExam[] {
  const dice = sample.dice('eye exams');
  return patientsIn(sample, 'Eye Clinic').flatMap(({ enrolment, patient }, index) => {
    if (yearsOf(patient) < 6 || dice.chance(0.2)) return [];
    // Called once for each eye, so the two differ and one may be missing. A tenth are not
    // measured; of the rest 15 in a hundred are raised, at 22 or more.
    const pressure = () =>
      dice.chance(0.1) ? undefined : dice.chance(0.15) ? dice.int(22, 38) : dice.int(11, 20);
    return {
      _id: sampleId('eye exam', index),
      ...of(enrolment),
      examinedOn: sample.day(-dice.int(1, 300)),
      iopRight: pressure(),
      iopLeft: pressure(),
      impairment: dice.pick(['none', 'none', 'none', 'mild', 'moderate', 'severe', 'blindness']),
    };
  });
}

export interface EyeSurgery {
  _id: string;
  enrolmentId: string;
  procedure: string;
  eye: string;
  priority: string;
  status: string;
  listedOn: string;
  scheduledFor?: string;
  doneOn?: string;
  preOpVa?: string;
  postOpVa?: string;
  [more: string]: unknown;
}

export function eyeSurgery(sample: Sample): EyeSurgery[] {
  const dice = sample.dice('eye surgery');
  return patientsIn(sample, 'Eye Clinic').flatMap(({ enrolment, patient }, index) => {
    if (yearsOf(patient) < 30) return [];
    // Drawn first because the other fields depend on it: only a scheduled operation has a date
    // ahead, and only a done one has doneOn and perhaps an acuity afterwards.
    const status = dice.pick(['waiting', 'waiting', 'scheduled', 'done', 'done']);
    return {
      _id: sampleId('eye surgery', index),
      ...of(enrolment),
      procedure: dice.pick(['Cataract surgery', 'Cataract surgery', 'Pterygium excision', 'Trabeculectomy']),
      eye: dice.pick(['Right eye', 'Left eye']),
      priority: dice.chance(0.15) ? 'urgent' : 'routine',
      status,
      listedOn: sample.day(-dice.int(1, 240)),
      scheduledFor: status === 'scheduled' ? sample.day(dice.int(1, 40)) : undefined,
      doneOn: status === 'done' ? sample.day(-dice.int(1, 300)) : undefined,
      preOpVa: dice.chance(0.8) ? dice.pick(['6/60', '3/60', '6/36', 'CF']) : undefined,
      postOpVa: status === 'done' && dice.chance(0.7) ? dice.pick(['6/6', '6/9', '6/18', '6/60']) : undefined,
    };
  });
}
